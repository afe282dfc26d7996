// Names on a disk are bytes, and not all of them are UTF-8. A byte that is none stands in our texts as a lone half of a
// surrogate pair (0xE9 as U+DCE9): that passes through JSON, and becomes the same byte again.
import { isUtf8 } from 'node:buffer';

const STRAY = /[\udc80-\udcff]/u;
const STRAYS = /([\udc80-\udcff])/u;

export const hasStrayBytes = (text: string): boolean => STRAY.test(text);

export function toBytes(text: string): Buffer {
  if (!hasStrayBytes(text)) return Buffer.from(text);
  const pieces = text.split(STRAYS);
  return Buffer.concat(
    pieces.map((piece, at) => (at % 2 ? Buffer.of(piece.charCodeAt(0) & 0xff) : Buffer.from(piece))),
  );
}

export function fromBytes(bytes: Buffer): string {
  if (isUtf8(bytes)) return bytes.toString();
  let text = '';
  for (let at = 0; at < bytes.length;) {
    const lead = bytes[at]!;
    const length = lead < 0x80 ? 1 : lead < 0xe0 ? 2 : lead < 0xf0 ? 3 : 4;
    const character = bytes.subarray(at, at + length);
    if (character.length === length && isUtf8(character)) {
      text += character.toString();
      at += length;
    } else {
      text += String.fromCharCode(0xdc00 + lead);
      at++;
    }
  }
  return text;
}

/** Texts that end in a zero byte each; what comes behind the last of them counts as one too. */
export function zeroSeparated(bytes: Buffer): string[] {
  if (isUtf8(bytes)) return bytes.toString().split('\0');
  const texts: string[] = [];
  for (let at = 0, end = 0; end >= 0; at = end + 1) {
    end = bytes.indexOf(0, at);
    texts.push(fromBytes(bytes.subarray(at, end < 0 ? bytes.length : end)));
  }
  return texts;
}

/** As git reads lists. */
export const zeroEnded = (texts: Iterable<string>): Buffer =>
  Buffer.concat([...texts].flatMap((text) => [toBytes(text), Buffer.of(0)]));

/** The path as the functions of the file system take it. */
export const onDisk = (path: string): string | Buffer => (hasStrayBytes(path) ? toBytes(path) : path);
