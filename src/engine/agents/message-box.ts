// The box for messages in an agent's terminal. The screen tells whether the person has begun one: what is pasted there would be
// joined to it, and sent with it. What it says, the keys tell better (`terminals/unsent.ts`), as long as they were plain ones:
// agents break long lines, and show a long paste as one word.
import type { Look, Pane } from '../sessions/pane.ts';

/** The message begins behind such a sign, and its other lines are as far in. */
const SIGN = /^\s?[❯›]\s/;
/** Behind this one the person types a command: whatever is sent there runs in a shell. */
const SHELL = /^\s?!(\s|$)/;
const OTHER_LINE = /^(\s\s|$)/;
/** Below the box. */
const EDGE = /^\s*─{3}/;

/** What a box shows of a message before the first paste. */
const BEGINNING = /^[^[]{0,20}/;

const letters = (text: string): string => text.replace(/\s+/g, '');

/** The text in the box; empty when none is begun, and null when there is no box. */
function textIn({ rows, written, x, y }: Look): string | null {
  let first = y;
  while (first > 0 && OTHER_LINE.test(rows[first] ?? '')) first--;
  const row = rows[first] ?? '';
  const sign = SIGN.exec(row);
  if (!sign && !SHELL.test(row)) return null;
  // the cursor lights up the first letter of a hint
  if (sign && first === y && x <= sign[0].length && !written[y]!.slice(x + 1).trim()) return '';
  const below = rows.slice(y + 1);
  const edge = below.findIndex((one) => EDGE.test(one));
  const rest = below.slice(0, edge < 0 ? below.findIndex((one) => one.trim() === '') : edge);
  const lines = [row.slice(sign?.[0].length), ...rows.slice(first + 1, y + 1), ...rest];
  return lines.map((line) => line.trim()).join(' ');
}

export const isBegun = (look: Look): boolean => Boolean(textIn(look));

/** The message in the box. Keys before it went elsewhere, such as the answer to a question. */
export function messageIn(look: Look, typed: string): string | null {
  const box = textIn(look);
  if (!box) return box;
  const [beginning] = BEGINNING.exec(letters(box))!;
  const before = letters(typed).indexOf(beginning);
  return (before >= 0 && typed.replace(new RegExp(`^(\\s*\\S){${before}}`), '').trim()) || box;
}

/** What the person has begun to write to the agent. `typed`: the keys since the last message. */
export async function begunIn(pane: Pane, typed: string): Promise<string> {
  const look = await pane.look();
  const message = look && messageIn(look, typed);
  if (message !== null) return message;
  const all = letters(typed);
  return all.length > 1 && letters(await pane.text()).includes(all) ? typed.trim() : ''; // a single key answers a question
}
