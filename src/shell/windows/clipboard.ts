// Windows' clipboard under the names of formats that the rest of the program uses.
import { fileURLToPath, pathToFileURL } from 'node:url';
import type { ClipboardFormats, SystemClipboard } from '../clipboard-formats.ts';
import { pngOfBitmap } from './bitmap.ts';
import type { Format } from './system-clipboard.ts';

/** Text, a picture without its file's head, and a list of files have numbers; other formats have names. */
const [TEXT, BITMAP, FILES] = [13, 8, 15] as const;
const FORMATS: Readonly<Record<string, readonly Format[]>> = {
  'text/plain': [TEXT],
  'text/uri-list': [FILES],
  'image/png': ['PNG', BITMAP],
};

/** Before the paths stand where they begin, a place that does not matter, and that they are Unicode. */
const FILES_HEAD = 20;

const inUnicode = (text: string): Buffer => Buffer.from(`${text}\0`, 'utf16le');
const fromUnicode = (bytes: Uint8Array): string => Buffer.from(bytes).toString('utf16le');

export function toSystem(format: string, content: string | Uint8Array): [Format, Uint8Array] {
  const bytes = Buffer.from(content);
  const [number = format] = FORMATS[format] ?? [];
  if (number === TEXT) return [number, inUnicode(bytes.toString().replace(/\r?\n/g, '\r\n'))];
  if (number !== FILES) return [number, bytes];
  const head = Buffer.alloc(FILES_HEAD);
  head.writeUInt32LE(FILES_HEAD, 0);
  head.writeUInt32LE(1, 16);
  const paths = bytes.toString().split('\r\n');
  const names = paths.map((address) => inUnicode(fileURLToPath(address, { windows: true })));
  return [number, Buffer.concat([head, ...names, inUnicode('')])];
}

export async function fromSystem(format: Format, bytes: Uint8Array): Promise<Uint8Array> {
  if (format === BITMAP) return pngOfBitmap(Buffer.from(bytes));
  if (format === TEXT)
    return Buffer.from(
      fromUnicode(bytes)
        .replace(/\0[^]*/, '')
        .replaceAll('\r\n', '\n'),
    );
  if (format !== FILES) return bytes;
  const paths = fromUnicode(bytes.subarray(FILES_HEAD)).split('\0').filter(Boolean);
  return Buffer.from(paths.map((path) => pathToFileURL(path, { windows: true }).href).join('\r\n'));
}

/** The thread that has the system's functions. */
export interface ClipboardThread {
  read(formats: readonly Format[]): Promise<{ format: Format; bytes: Uint8Array } | null>;
  write(parts: readonly [Format, Uint8Array][]): Promise<void>;
}

export class WindowsClipboard implements SystemClipboard {
  private readonly thread: ClipboardThread;

  constructor(thread: ClipboardThread) {
    this.thread = thread;
  }

  async readText(): Promise<string> {
    return Buffer.from((await this.read('text/plain')) ?? '').toString();
  }

  readSelectionText(): Promise<string> {
    return Promise.resolve('');
  }

  async read(format: string): Promise<Uint8Array | null> {
    const found = await this.thread.read(FORMATS[format] ?? [format]);
    return found && fromSystem(found.format, found.bytes);
  }

  write(formats: ClipboardFormats): Promise<void> {
    return this.thread.write(Object.entries(formats).map(([name, content]) => toSystem(name, content)));
  }

  clear(): Promise<void> {
    return this.thread.write([]);
  }

  /** The system keeps a copy of its own. */
  handOver(): Promise<void> {
    return Promise.resolve();
  }
}
