// Text files as the window edits them, and as they stand on the disk.
import { isUtf8 } from 'node:buffer';
import type { TextFormat } from '../../shared/files.ts';
import { told } from '../method.ts';

const MARK = Buffer.of(0xef, 0xbb, 0xbf);

export interface ReadText extends Required<TextFormat> {
  readonly text: string;
}

/** null for bytes that are no text. */
export function readText(bytes: Buffer): ReadText | null {
  if (bytes.includes(0)) return null;
  const bom = bytes.subarray(0, 3).equals(MARK);
  const encoding = isUtf8(bytes) ? 'utf8' : 'latin1';
  const hasMark = bom && encoding === 'utf8';
  const text = (hasMark ? bytes.subarray(3) : bytes).toString(encoding);
  // one other line end, and a save would not give back the same bytes
  const isWindows = text.includes('\r\n') && !/(^|[^\r])\n|\r(?!\n)/.test(text);
  return {
    text: isWindows ? text.replaceAll('\r\n', '\n') : text,
    encoding,
    bom: hasMark,
    eol: isWindows ? 'crlf' : 'lf',
  };
}

export function writeText(text: string, { encoding = 'utf8', bom = false, eol = 'lf' }: TextFormat): Buffer {
  const lines = eol === 'crlf' ? text.replace(/(?<!\r)\n/g, '\r\n') : text;
  const stranger = encoding === 'latin1' ? /[^\0-\xff]/u.exec(lines) : /\p{Cs}/u.exec(lines);
  if (stranger) {
    throw told('failed', 'O caractere “%@” não existe na codificação deste arquivo.', stranger[0]);
  }
  return Buffer.concat([bom && encoding === 'utf8' ? MARK : Buffer.alloc(0), Buffer.from(lines, encoding)]);
}
