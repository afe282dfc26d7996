import { expect, test } from 'vitest';
import { FindInPage } from './find.ts';

test('what has come since the person typed is found with the next press', () => {
  const page = new FindInPage();
  document.body.innerHTML = '<p>Carregando…</p>';
  expect(page.run('pão', true, true)).toEqual({ index: 0, count: 0 });
  document.body.innerHTML = '<p>Pão de forma</p><p>Pão de queijo</p>';
  expect(page.run('pão', true, false)).toEqual({ index: 1, count: 2 });
  expect(page.run('pão', true, false)).toEqual({ index: 2, count: 2 });
  document.body.innerHTML = '<p>Pão francês</p>';
  expect(page.run('pão', true, false)).toEqual({ index: 1, count: 1 });
});
