/*
 * Runs one palette session in a real page: open, search, choose, and check where the focus ends.
 * The keys go through the browser, so Tab would really move the focus if the palette let it.
 */
import { userEvent } from '@vitest/browser/context';
import { afterEach, expect, test, vi } from 'vitest';
import { h } from './element.ts';
import { Palette } from './palette.ts';

afterEach(() => document.body.replaceChildren());

test('the keyboard stays in the palette until a command runs, and then goes back', async () => {
  const before = document.body.appendChild(h('button', '', 'antes'));
  before.focus();
  const run = vi.fn();
  const palette = new Palette(document.body);
  // Stands after the palette in the document, so an unhandled Tab would have somewhere to go.
  document.body.append(h('button', '', 'Fechar a janela'));
  palette.toggle(['Agrupar', 'Organizar'].map((label) => ({ id: label, label, keys: '', run: () => run(label) })));
  // `org` reaches the field only if both Tab presses left the focus there.
  await userEvent.keyboard('{Tab}{Shift>}{Tab}{/Shift}org');
  const composed = new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true });
  document.activeElement!.dispatchEvent(composed); // it chooses a word of the input method
  expect(run).not.toHaveBeenCalled();
  await userEvent.keyboard('{Enter}');
  expect(run.mock.calls).toEqual([['Organizar']]);
  expect([palette.open, document.activeElement]).toEqual([false, before]);
});
