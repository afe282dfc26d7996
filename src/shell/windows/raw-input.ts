// What the system tells of keys and buttons, wherever they are pressed. It is told to one window of this process.
import { hearOfInput } from './functions.ts';

export const [MOUSE, KEYBOARD] = [2, 6] as const;
const [ALSO_ELSEWHERE, NO_MORE] = [0x100, 1] as const;

/** As the system lays it out: RAWINPUTDEVICE. */
function set(device: number, how: number, window: number): boolean {
  const bytes = Buffer.alloc(16);
  bytes.writeUInt16LE(1, 0);
  bytes.writeUInt16LE(device, 2);
  bytes.writeUInt32LE(how, 4);
  bytes.writeBigInt64LE(BigInt(window), 8);
  return hearOfInput(bytes, 1, bytes.length) !== 0;
}

export const hear = (device: number, window: number): boolean => set(device, ALSO_ELSEWHERE, window);
export const hearNoMore = (device: number): boolean => set(device, NO_MORE, 0);
