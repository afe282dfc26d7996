// Keys in whatever program has the keyboard: whether the person holds them, and pressing them in their place.
import { keyPlace, keyState, sendInput } from './functions.ts';
import { KEYS } from './key-codes.ts';

const [ALT, LEFT_ALT, WINDOWS] = [0x12, 0xa4, [0x5b, 0x5c]] as const;
/** No keyboard has it, and no program acts on it. */
export const BLANK = 0xe8;
/** Else it is that of the number pad. */
const EXTENDED = new Set<number>([KEYS.Insert]);
const [IS_EXTENDED, IS_RELEASE] = [1, 2] as const;
const [SIZE, KEYBOARD] = [40, 1] as const;

export const isDown = (key: number): boolean => (keyState(key) & 0x8000) !== 0;

/** The person holds nothing that would change what a pressed key means. */
export const areFree = (): boolean =>
  ![KEYS.Shift, KEYS.Control, ALT, ...WINDOWS, KEYS.Return, KEYS.Escape].some(isDown);

/** Beside the right Alt key. Layouts that write letters with that one hold Ctrl with it by themselves. */
export const holdsOthers = (): boolean => [KEYS.Shift, LEFT_ALT, ...WINDOWS].some(isDown);

/** All at once, as a person holds them. */
export function press(...keys: number[]): void {
  const events = [...keys.map((key) => event(key, 0)), ...keys.reverse().map((key) => event(key, IS_RELEASE))];
  sendInput(events.length, Buffer.concat(events), SIZE);
}

/** As the system lays it out: INPUT. */
function event(key: number, how: number): Buffer {
  const bytes = Buffer.alloc(SIZE);
  bytes.writeUInt32LE(KEYBOARD, 0);
  bytes.writeUInt16LE(key, 8);
  bytes.writeUInt16LE(keyPlace(key, 0), 10);
  bytes.writeUInt32LE(how | (EXTENDED.has(key) ? IS_EXTENDED : 0), 12);
  return bytes;
}
