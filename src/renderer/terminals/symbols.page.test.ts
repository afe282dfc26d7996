/*
 * Checks that prompt signs are drawn by the bundled font and do not push the letters after them
 * out of their cells, even when the font arrives late.
 */
import '../styles/fonts.css';
import { expect, test } from 'vitest';
import { liveCard, show } from '../../../test/pages/terminal-bench.ts';
import { TERM_FAMILY } from './look.ts';

// The signs that prompts put between letters. The first test comes before the page has read their font.

test('letters keep their columns behind a sign whose font was still on its way', async () => {
  const card = await liveCard();
  await show(card, '\u{f0a1e} a\u{f0a1e} b');
  const rows = card.el.querySelector('.xterm-rows')!;
  // Measures where a letter is really drawn, in cell widths from the left edge of the rows;
  // undefined while it is not there.
  const column = (letter: string) => {
    const texts = document.createTreeWalker(rows, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) {
      const text = texts.currentNode as Text;
      const range = document.createRange();
      const at = text.data.indexOf(letter);
      if (at < 0) continue;
      range.setStart(text, at);
      range.setEnd(text, at + 1);
      return (range.getBoundingClientRect().x - rows.getBoundingClientRect().x) / card.lens.cell.w;
    }
    return undefined;
  };
  // Sign, space, a, sign, space, b fill cells 0 to 5, so the letters belong at 2 and 5, give or
  // take 0.05 of a cell.
  await expect.poll(() => [column('a'), column('b')]).toEqual([expect.closeTo(2, 1), expect.closeTo(5, 1)]);
});

test.each([
  ['a folder', '\uf115'],
  ['an arrow between two parts', '\ue0b0'],
  ['the sign before what a command of an agent has printed', '⎿'],
])('%s is drawn by a font that comes along', async (_, sign) => {
  // Resolves to the faces of the family list that cover the sign, so exactly one may match.
  const faces = await document.fonts.load(`13px ${TERM_FAMILY}`, sign);
  expect(faces.map(({ family, status }) => [family.replaceAll('"', ''), status])).toEqual([
    ['Terminal Symbols', 'loaded'],
  ]);
});
