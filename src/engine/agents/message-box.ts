// Whether the person has begun a message in an agent's terminal: what is pasted there would be joined to it, and sent with it.
import type { Look } from '../sessions/pane.ts';

/** The message begins behind such a sign, and its other lines are as far in. */
const SIGN = /^\s?[❯›]\s/;
/** Behind this one the person types a command: whatever is sent there runs in a shell. */
const SHELL = /^\s?!(\s|$)/;
const OTHER_LINE = /^(\s\s|$)/;

export function isBegun({ rows, x, y }: Look): boolean {
  let first = y;
  while (first > 0 && OTHER_LINE.test(rows[first] ?? '')) first--;
  const row = rows[first] ?? '';
  const sign = SIGN.exec(row);
  return sign ? first < y || x > sign[0].length : SHELL.test(row);
}
