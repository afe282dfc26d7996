/*
 * Checks that the formatting edits give the right text and the right selection. Each row of the
 * table holds an edit and a note before and after it, with the selection drawn into the string.
 * The helper reads that selection, runs the edit on the bare text and draws the new selection into
 * the result, so one comparison covers both.
 */
import { expect, test } from 'vitest';
import { codeBlock, toggleInline, toggleLines, type NoteEdit } from './markdown-edits.ts';

/** The selection stands between brackets; a single `|` is a cursor. */
function applied(edit: NoteEdit, shown: string): string {
  const cursor = shown.indexOf('|');
  const from = cursor < 0 ? shown.indexOf('⟦') : cursor;
  // The opening bracket is still counted in the place of the closing one: in "um ⟦dois⟧ três" they
  // stand at 3 and 8, which gives 3 to 7 in the bare text.
  const to = cursor < 0 ? shown.indexOf('⟧') - 1 : cursor;
  const { text, selection } = edit(shown.replace(/[|⟦⟧]/g, ''), { from, to });
  const [before, chosen, after] = [
    text.slice(0, selection.from),
    text.slice(selection.from, selection.to),
    text.slice(selection.to),
  ];
  return selection.from === selection.to ? `${before}|${after}` : `${before}⟦${chosen}⟧${after}`;
}

const bold = toggleInline('**');
const italic = toggleInline('*');
const heading = toggleLines('heading');
const bullet = toggleLines('bullet');
const tasks = toggleLines('checklist');

const cases: [edit: NoteEdit, before: string, after: string][] = [
  [bold, 'um ⟦dois⟧ três', 'um **⟦dois⟧** três'],
  [bold, 'um **⟦dois⟧** três', 'um ⟦dois⟧ três'],
  [bold, '⟦**dois**⟧', '⟦dois⟧'],
  [bold, 'um⟦ dois ⟧três', 'um **⟦dois⟧** três'],
  [bold, 'um |', 'um **|**'],
  [bold, 'um **|**', 'um |'],
  [italic, '**⟦dois⟧**', '***⟦dois⟧***'],
  [italic, '***⟦dois⟧***', '**⟦dois⟧**'],
  [bold, '***⟦dois⟧***', '*⟦dois⟧*'],
  [toggleInline('~~'), '~~⟦a⟧~~', '⟦a⟧'],
  [toggleInline('`'), '⟦a⟧', '`⟦a⟧`'],

  [heading, 'um\ndo|is', 'um\n# do|is'],
  [heading, '# do|is', '## do|is'],
  [heading, '### do|is', 'do|is'],
  [heading, '|', '# |'],
  [bullet, 'u⟦m\n\n  doi⟧s\ntrês', '- u⟦m\n\n  - doi⟧s\ntrês'],
  [bullet, '- u⟦m\n- doi⟧s', 'u⟦m\ndoi⟧s'],
  [bullet, '- [ ] u|m', '- u|m'],
  [tasks, '- u⟦m\n1. doi⟧s', '- [ ] u⟦m\n- [ ] doi⟧s'],
  [tasks, '- [x] u⟦m\n- [ ] doi⟧s', 'u⟦m\ndoi⟧s'],
  [tasks, '-| um', '- [ ] |um'],
  [codeBlock, 'a\nb⟦c\nd⟧e\nf', 'a\n```\n⟦bc\nde⟧\n```\nf'],
];

test.each(cases)('%# %s', (edit, before, after) => {
  expect(applied(edit, before)).toBe(after);
});
