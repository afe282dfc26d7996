// Whether the person has begun a message in an agent's terminal: what is pasted there would be joined to it, and sent with it.
import type { Look } from '../sessions/pane.ts';

/** In a box between two lines, the message begins behind such a sign. */
const SIGN = /^\s*[❯›]\s/;
const EDGE = /^\s*─{3}/;

export function isBegun({ rows, x, y }: Look): boolean {
  let first = y;
  while (first > 0 && !SIGN.test(rows[first] ?? '') && !EDGE.test(rows[first] ?? '')) first--;
  const sign = SIGN.exec(rows[first] ?? '');
  return sign !== null && (first < y || x > sign[0].length);
}
