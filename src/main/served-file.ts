// A file on this machine as the answer to a page's request, with byte ranges so that video can seek.
import { constants } from 'node:fs';
import { open, type FileHandle } from 'node:fs/promises';
import { extname } from 'node:path';

export interface ServedFile {
  status: number;
  headers: Readonly<Record<string, string>>;
  body: Uint8Array;
}

export function refusal(status: number, text: string): ServedFile {
  return { status, headers: { 'Content-Type': 'text/plain; charset=utf-8' }, body: Buffer.from(text) };
}

/** Opening a pipe would otherwise wait for its writer, and a few such waits hold up every file of this process. */
const WITHOUT_WAITING = constants.O_RDONLY | constants.O_NONBLOCK;

/** Answers leave as a whole, so a long range is answered in part and the page asks for the rest. */
const MAX_SPAN = 1024 * 1024;

/** The browser takes no answer of more than some 100 MB, and they are longer on their way. */
const MOST_WHOLE = 64 * 1024 * 1024;

const MIME: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.jpe': 'image/jpeg',
  '.jfif': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.bmp': 'image/bmp',
  '.svg': 'image/svg+xml',
  '.ico': 'image/x-icon',
  '.avif': 'image/avif',
  '.tif': 'image/tiff',
  '.tiff': 'image/tiff',
  '.heic': 'image/heic',
  '.heif': 'image/heif',
  '.pdf': 'application/pdf',
  '.mp4': 'video/mp4',
  '.m4v': 'video/mp4',
  '.mov': 'video/quicktime',
  '.qt': 'video/quicktime',
  '.webm': 'video/webm',
  '.mkv': 'video/x-matroska',
  '.ogv': 'video/ogg',
  '.avi': 'video/x-msvideo',
  '.mpg': 'video/mpeg',
  '.mpeg': 'video/mpeg',
  '.3gp': 'video/3gpp',
  '.ts': 'video/mp2t',
};

export function mimeType(path: string): string {
  const extension = extname(path).toLowerCase();
  return Object.hasOwn(MIME, extension) ? MIME[extension]! : 'application/octet-stream';
}

export interface ByteRange {
  start: number;
  /** The last byte, itself included. */
  end: number;
}

/** Null: the whole file, also for several ranges or another unit. "bad": a range that this file cannot meet. */
export function parseRange(header: string | null | undefined, size: number): ByteRange | null | 'bad' {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header?.trim() ?? '') ?? [];
  if (first === undefined || last === undefined) return null;
  if (first === '') {
    const tail = Number(last);
    return tail > 0 && size > 0 ? { start: Math.max(0, size - tail), end: size - 1 } : 'bad';
  }
  const start = Number(first);
  const end = last === '' ? size - 1 : Math.min(Number(last), size - 1);
  return start <= end ? { start, end } : 'bad';
}

export async function serveFile(path: string, range: string | null | undefined): Promise<ServedFile> {
  let file: FileHandle | undefined;
  try {
    file = await open(path, WITHOUT_WAITING);
    const status = await file.stat();
    return status.isFile()
      ? await serveSpan(file, status.size, mimeType(path), range)
      : refusal(404, 'não é um arquivo');
  } catch {
    return refusal(404, 'não encontrado');
  } finally {
    await file?.close();
  }
}

async function serveSpan(
  file: FileHandle,
  size: number,
  type: string,
  header: string | null | undefined,
): Promise<ServedFile> {
  const range = parseRange(header, size);
  if (range === 'bad') return { status: 416, headers: { 'Content-Range': `bytes */${size}` }, body: new Uint8Array(0) };
  if (!range && size > MOST_WHOLE) return refusal(413, 'grande demais para ir inteiro');
  const start = range?.start ?? 0;
  const length = range ? Math.min(range.end - start + 1, MAX_SPAN) : size;
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, start);
  const body = buffer.subarray(0, bytesRead);
  const headers = {
    'Content-Type': type,
    'Accept-Ranges': 'bytes',
    'Content-Length': String(body.length),
    'Cache-Control': 'no-cache',
  };
  if (!range) return { status: 200, headers, body };
  const part = `bytes ${start}-${start + body.length - 1}/${size}`;
  return { status: 206, headers: { ...headers, 'Content-Range': part }, body };
}
