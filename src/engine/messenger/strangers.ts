// What comes from the messenger was written by people whom nobody here knows: names too. It is shown as text and nothing
// else. Signs that would steer a terminal or turn the direction of writing go, and no line can pass for one of ours.
import { STEERING } from '../../shared/steering.ts';

/** With its own lines. */
export const plainPage = (text: string): string => text.replaceAll(STEERING, '');

/** Lines after the first are set in. */
export const plainText = (text: string): string =>
  plainPage(text.replaceAll(/\r\n?|[\u2028\u2029]/g, '\n')).replaceAll('\n', '\n    ');

/** On one line. */
export const plainLine = (text: string): string => plainPage(text.replaceAll(/\s+/g, ' ')).trim();
