/*
 * Drives the workspace editor in a real page, by keyboard and mouse, with a `save` that the test
 * controls. The first test follows one sheet from an empty name through a refusal to a save that
 * closes it; the second edits a workspace whose symbol is not among those offered.
 */
import '../styles/tokens.css';
import '../styles/kit.css';
import '../styles/sheets.css';
import '../styles/sidebar.css';
import { userEvent } from '@vitest/browser/context';
import { afterEach, expect, test, vi } from 'vitest';
import { currentSheet } from '../ui/sheet.ts';
import { editWorkspace, type WorkspaceFields } from './editor.ts';

afterEach(() => currentSheet()?.close());

const name = () => document.querySelector<HTMLInputElement>('[name=name]')!;
const error = () => document.querySelector<HTMLElement>('[role=alert]')!;
const symbol = (value: string) => document.querySelector(`.we-icon[data-value="${value}"]`)!;

test('a save is sent once; what the engine refuses shows until the name changes', async () => {
  // Each call of `save` puts its own resolver here, so `answer` settles the latest one.
  let answer: (problem: string | null) => void = () => {};
  const save = vi.fn((_fields: WorkspaceFields) => new Promise<string | null>((settle) => (answer = settle)));
  editWorkspace(null, save);
  await userEvent.fill(name(), '   ');
  await userEvent.keyboard('{Enter}');
  expect(save).not.toHaveBeenCalled();
  await userEvent.fill(name(), ' Loja  um ');
  // The second Enter comes while the first save is still open and must not send again.
  await userEvent.keyboard('{Enter}{Enter}');
  // Spaces are cut at the ends but kept inside the name.
  expect(save.mock.calls).toEqual([[{ name: 'Loja  um', icon: 'building.2', color: 'gray' }]]);
  answer('não hoje');
  await vi.waitFor(() => expect(error().textContent).toBe('não hoje'));
  await userEvent.keyboard('!');
  expect(error().hidden).toBe(true);
  await userEvent.keyboard('{Enter}');
  answer(null);
  await vi.waitFor(() => expect(currentSheet()).toBeUndefined());
});

test('a symbol that is not offered stays, until another is chosen', async () => {
  // An answer with a problem keeps the sheet open, so the same sheet can save twice.
  const save = vi.fn(async () => 'fica aberto');
  editWorkspace({ id: 'w', name: 'Livros', icon: 'book', color: 'teal' }, save);
  expect(document.querySelector('.we-icon.chosen')).toBeNull();
  await userEvent.keyboard('{Enter}');
  await userEvent.click(symbol('leaf'));
  await userEvent.click(document.querySelector('[name=confirm]')!);
  expect(save.mock.calls).toEqual([
    [{ name: 'Livros', icon: 'book', color: 'teal' }],
    [{ name: 'Livros', icon: 'leaf', color: 'teal' }],
  ]);
});
