// How a phrase becomes part of a text. What the speech service sends is text and nothing else: wherever it lands, a control
// character could press a key there.
import { trim } from './text.ts';

/** In code points: what is put into another program at once. */
const LONGEST_INSERT = 20_000;
/** These stand right behind a word. */
const NO_BLANK = /^[\s.,;:!?…)\]}%]/u;

/** Letters, tabs and line breaks are left. */
export const plainText = (text: string): string =>
  text
    .normalize('NFC')
    .replace(/\r\n?|[\v\f\u0085\u2028\u2029]/g, '\n')
    .replace(/[^\P{Cc}\n\t]/gu, ' ');

/** For a terminal, where a line break would send the text and a tab would complete it. */
export const oneLine = (text: string): string =>
  trim(
    plainText(text)
      .replace(/\p{Cf}/gu, '') // no letter of its own, and no program agrees with another on how to delete it
      .replace(/\s*[\n\t]\s*/g, ' '),
  );

/** With a blank in front where it needs one behind a word. */
export const joining = (text: string, afterWord: boolean): string =>
  afterWord && text !== '' && !NO_BLANK.test(text) ? ` ${text}` : text;

/** A phrase as it goes on behind the text that stands there. */
export const goingOn = (before: string, phrase: string): string => joining(trim(phrase), /\S$/.test(before));

/** A text as it is put into another program. */
export function prepareInsert(text: string, terminal: boolean): string {
  const line = terminal ? oneLine(text) : plainText(text);
  const whole = terminal && line !== '' && text.startsWith(' ') ? ` ${line}` : line;
  return [...whole.trimEnd()].slice(0, LONGEST_INSERT).join('');
}
