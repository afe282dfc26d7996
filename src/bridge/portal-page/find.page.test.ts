/*
 * Runs FindInPage against real pages to fix when it searches again and what counts as one piece of
 * text. The first test follows a page whose content is replaced between presses; the second reads
 * the marked ranges back from the highlight registry.
 */
import { expect, test } from 'vitest';
import { FindInPage } from './find.ts';

test('what has come since the person typed is found with the next press', () => {
  const page = new FindInPage();
  document.body.innerHTML = '<p>Carregando…</p>';
  expect(page.run('pão', true, true)).toEqual({ index: 0, count: 0 });
  document.body.innerHTML = '<p>Pão de forma</p><p>Pão de queijo</p>';
  expect(page.run('pão', true, false)).toEqual({ index: 1, count: 2 });
  expect(page.run('pão', true, false)).toEqual({ index: 2, count: 2 });
  // Removing the old paragraphs collapses the ranges in them, which makes run() search again
  // although fresh is false.
  document.body.innerHTML = '<p>Pão francês</p>';
  expect(page.run('pão', true, false)).toEqual({ index: 1, count: 1 });
});

test('words are found as they are read, across colours and broken lines, but not across paragraphs', () => {
  const page = new FindInPage();
  document.body.innerHTML = `<pre><b>const</b> <i>pão</i> = 1</pre><p>um
    pão <a>de queijo</a></p><p>de<br>forma <s style="display: none">x</s> boa</p>`;
  const found = (text: string) => [
    page.run(text, true, true).count,
    ...[...(CSS.highlights.get('kest-found') ?? [])].map(String),
  ];
  expect(found('const pão =')).toEqual([1, 'const pão =']);
  expect(found('um pão de')).toEqual([1, 'um\n    pão de']);
  expect(found('forma boa')).toEqual([1, expect.stringMatching(/^forma .* boa$/)]);
  // Each of these would match only if text were joined across a paragraph or a line break.
  for (const text of ['queijode', 'deforma', '1um', 'queijo de']) expect(found(text)[0]).toBe(0);
});
