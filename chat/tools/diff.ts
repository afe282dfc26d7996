/*
 * Draws patches as lines with a number, a sign and a text, and counts what they add and remove.
 * Both rest on the first character of each line being its sign. An edit without a patch is turned
 * into one made-up hunk and takes the same path.
 */
import type { ChatHunk } from '../../src/shared/chat.ts';
import { el, wrap } from '../element.ts';

export interface LineCounts {
  readonly added: number;
  readonly removed: number;
}

type Hunks = readonly Pick<ChatHunk, 'lines' | 'oldStart' | 'newStart'>[];

/**
 * Missing hunks count as none, giving zero for both.
 */
export function patchCounts(hunks: Hunks | undefined): LineCounts {
  const lines = (hunks ?? []).flatMap((hunk) => hunk.lines);
  const count = (sign: string): number => lines.filter((line) => line.startsWith(sign)).length;
  return { added: count('+'), removed: count('-') };
}

export const lineCounts = ({ added, removed }: LineCounts): HTMLElement =>
  wrap('span', 'line-counts', el('span', 'added', `+${added}`), ' ', el('span', 'removed', `−${removed}`));

export function diffView(hunks: Hunks): HTMLElement {
  const table = el('div', 'diff-lines');
  hunks.forEach(({ oldStart = 0, newStart = 0, lines }, index) => {
    if (index > 0) table.append(el('div', 'diff-gap', '⋯'));
    let before = oldStart;
    let after = newStart;
    for (const line of lines) {
      const sign = line.charAt(0);
      const look = sign === '+' ? 'add' : sign === '-' ? 'del' : '';
      // A removed line shows its old number, others their new one. From 5 and 5, the lines " a",
      // "-b", "+c" show 5, 6, 6: a kept line moves both counters, a changed one only its own side.
      const number = look === 'del' ? before : after;
      if (look !== 'add') before++;
      if (look !== 'del') after++;
      table.append(
        wrap(
          'div',
          `diff-line ${look}`,
          el('span', 'diff-number', String(number)),
          el('span', 'diff-sign', sign.trim()),
          el('span', 'diff-text', line.slice(1)),
        ),
      );
    }
  });
  return wrap('div', 'diff scrolls', table);
}

/** For an edit whose patch has not come yet: all old lines out, all new lines in. */
export function naiveDiff(before: string, after: string): HTMLElement {
  // Splitting an empty text still gives one empty string, so an empty side shows as one blank
  // signed line.
  const signed = (text: string, sign: string): string[] => text.split('\n').map((line) => sign + line);
  return diffView([{ oldStart: 1, newStart: 1, lines: [...signed(before, '-'), ...signed(after, '+')] }]);
}
