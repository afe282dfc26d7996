// A page that has the pointer has it on the whole desktop: the person's mouse then moves in no other program either.
import { say } from './say.ts';

export function tellLocks(): void {
  document.addEventListener('pointerlockchange', () => document.pointerLockElement && say({ kind: 'locked' }));
}

export const unlock = (): void => document.exitPointerLock();
