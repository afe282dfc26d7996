// The contents of Windows' clipboard as bytes, under the system's numbers and names.
import {
  allocate,
  clipboardData,
  closeClipboard,
  emptyClipboard,
  formatNamed,
  lock,
  nextFormat,
  openClipboard,
  read,
  setClipboardData,
  sizeOf,
  unlock,
  write,
} from './functions.ts';

export type Format = number | string;
/** Null: the window that writes is asked for the bytes once somebody wants them. */
export type Part = readonly [format: Format, bytes: Uint8Array | null];

const MOVEABLE = 2;
/** Another program may be using it: that takes milliseconds. */
const TRIES = 20;
const PAUSE = 10;

/** Not bytes but things of the system, which makes them again out of other formats. */
const THINGS = [2, 3, 9, 14] as const;
/** They mean nothing without the program that offers them, and some take it long to make. */
const LIVING = [
  'DataObject',
  'Ole Private Data',
  'Embed Source',
  'Embedded Object',
  'Link Source',
  'Link Source Descriptor',
  'Object Descriptor',
  'ObjectLink',
  'OwnerLink',
  'Native',
] as const;
const OWN = { first: 0x80, last: 0x3ff } as const;

export const numberOf = (format: Format): number => (typeof format === 'number' ? format : formatNamed(format));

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

function bytesOf(format: number): Uint8Array | null {
  const memory = clipboardData(format);
  if (!memory) return null;
  const bytes = new Uint8Array(sizeOf(memory));
  read(lock(memory), bytes);
  unlock(memory);
  return bytes;
}

/** The first of these formats that the clipboard has. */
export function readClipboard(
  window: number,
  formats: readonly Format[],
): { format: Format; bytes: Uint8Array } | null {
  return inClipboard(window, () => {
    for (const format of formats) {
      const bytes = bytesOf(numberOf(format));
      if (bytes) return { format, bytes };
    }
    return null;
  });
}

/** All that can be put back later. */
export function readWhole(window: number): Part[] {
  const passed = new Set<number>([...THINGS, ...LIVING.map(numberOf)]);
  return inClipboard(window, () => {
    const parts: Part[] = [];
    for (let format = nextFormat(0); format; format = nextFormat(format)) {
      if (passed.has(format) || (format >= OWN.first && format <= OWN.last)) continue;
      const bytes = bytesOf(format);
      if (bytes) parts.push([format, bytes]);
    }
    return parts;
  });
}

/** For a program that has the clipboard open. */
export function supply(format: Format, bytes: Uint8Array): void {
  const memory = allocate(MOVEABLE, Math.max(bytes.length, 1));
  write(lock(memory), bytes);
  unlock(memory);
  if (!setClipboardData(numberOf(format), memory)) throw new Error(`the clipboard refuses ${format}`);
}

export function writeClipboard(window: number, parts: readonly Part[]): void {
  inClipboard(window, () => {
    emptyClipboard();
    for (const [format, bytes] of parts) {
      if (bytes) supply(format, bytes);
      else setClipboardData(numberOf(format), 0);
    }
  });
}
