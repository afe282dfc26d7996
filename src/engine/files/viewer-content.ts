// A file as the window shows it: as text, as a picture, or only by what it is.
import type { ViewerContent } from '../../shared/files.ts';
import { readText } from './text-format.ts';
import { versionOf } from './version.ts';

const MOST_TEXT = 2 * 1024 * 1024;
/** In base64 it still fits into one frame. */
const MOST_PICTURE = 11 * 1024 * 1024;

/** How pictures begin. */
const PICTURES: readonly (readonly [type: string, beginning: RegExp])[] = [
  ['png', /^\x89PNG\r\n/],
  ['jpeg', /^\xff\xd8\xff/],
  ['gif', /^GIF8/],
  ['webp', /^RIFF[^]{4}WEBP/],
  ['bmp', /^BM[^]{4}\0{4}/],
  ['avif', /^[^]{4}ftypavi[fs]/],
  ['x-icon', /^\0\0\x01\0/],
];

const PICTURE_NAME = /\.(png|jpe?g|jpe|jfif|gif|webp|bmp|avif|ico)$/i;

/** How much of a file is worth fetching. */
export const mostBytes = (path: string): number => (PICTURE_NAME.test(path) ? MOST_PICTURE : MOST_TEXT);

export interface FileFacts {
  readonly size: number;
  readonly writable: boolean;
  readonly link?: string;
}

/** `bytes` are left out for a file that is larger than `mostBytes`. */
export function viewerContent({ size, writable, link }: FileFacts, bytes: Buffer | null): ViewerContent {
  const facts = { size: bytes?.length ?? size, ...(link !== undefined && { link }) };
  if (!bytes) return { kind: 'toobig', ...facts };
  const version = versionOf(bytes);
  const beginning = bytes.toString('latin1', 0, 16);
  const picture = PICTURES.find(([, pattern]) => pattern.test(beginning));
  if (picture) {
    return { kind: 'image', ...facts, version, image: `data:image/${picture[0]};base64,${bytes.toString('base64')}` };
  }
  if (bytes.length > MOST_TEXT) return { kind: 'toobig', ...facts };
  const read = readText(bytes);
  return read ? { kind: 'text', ...facts, version, writable, ...read } : { kind: 'binary', ...facts, version };
}
