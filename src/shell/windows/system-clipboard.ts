// The contents of Windows' clipboard as bytes, under the system's numbers and names.
import {
  allocate,
  clipboardData,
  closeClipboard,
  emptyClipboard,
  formatNamed,
  lock,
  openClipboard,
  read,
  setClipboardData,
  sizeOf,
  unlock,
  write,
} from './functions.ts';

export type Format = number | string;

const MOVEABLE = 2;
/** Another program may be using it: that takes milliseconds. */
const TRIES = 20;
const PAUSE = 10;

const numberOf = (format: Format): number => (typeof format === 'number' ? format : formatNamed(format));

function inClipboard<T>(window: number, use: () => T): T {
  const clock = new Int32Array(new SharedArrayBuffer(4));
  for (let tries = 1; !openClipboard(window); tries++) {
    if (tries === TRIES) throw new Error('another program holds the clipboard');
    Atomics.wait(clock, 0, 0, PAUSE);
  }
  try {
    return use();
  } finally {
    closeClipboard();
  }
}

/** The first of these formats that the clipboard has. */
export function readClipboard(
  window: number,
  formats: readonly Format[],
): { format: Format; bytes: Uint8Array } | null {
  return inClipboard(window, () => {
    for (const format of formats) {
      const memory = clipboardData(numberOf(format));
      if (!memory) continue;
      const bytes = new Uint8Array(sizeOf(memory));
      read(lock(memory), bytes);
      unlock(memory);
      return { format, bytes };
    }
    return null;
  });
}

export function writeClipboard(window: number, parts: readonly [format: Format, bytes: Uint8Array][]): void {
  inClipboard(window, () => {
    emptyClipboard();
    for (const [format, bytes] of parts) {
      const memory = allocate(MOVEABLE, Math.max(bytes.length, 1));
      write(lock(memory), bytes);
      unlock(memory);
      if (!setClipboardData(numberOf(format), memory)) throw new Error(`the clipboard refuses ${format}`);
    }
  });
}
