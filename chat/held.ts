// What the person has begun in this page and nobody else keeps: pictures, half-written answers. The window lets go of a page only
// when it holds none.
import { tell } from '../src/framed/window-link.ts';

/** With its words, if it has some. */
const held = new Map<string, string>();

export function hold(what: string, isHeld: boolean, words = ''): void {
  const { size } = held;
  if (isHeld) held.set(what, words);
  else held.delete(what);
  if (size > 0 !== held.size > 0) tell({ kestHolds: held.size > 0 });
}

export const heldWords = (): string[] => [...held.values()].filter((words) => words !== '');
