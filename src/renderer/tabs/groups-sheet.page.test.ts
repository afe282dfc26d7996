/*
 * Runs the sheet in a real page, with keys and clicks, from opening to the call of `create`.
 */
import { userEvent } from '@vitest/browser/context';
import { expect, test, vi } from 'vitest';
import '../styles/app.css';
import { newTabsGroupSheet } from './groups-sheet.ts';

test('a group needs a name and a tab, and takes the ticked ones in the order of the list', async () => {
  const create = vi.fn();
  // The title equals the id because the row's test name is made from the title.
  const card = (id: string) => ({ id, title: id, icon: '<svg></svg>', group: 'Sem grupo' });
  const sheet = newTabsGroupSheet({ workspace: 'Loja', cards: ['a', 'b', 'c'].map(card), chosen: ['c'], create });
  const done = sheet.el.querySelector<HTMLButtonElement>('[name=create]')!;
  const count = () => sheet.footerLeft.textContent;
  expect([done.disabled, count()]).toEqual([true, '1 aba']);
  // Typed without a click first: the sheet must have put the keyboard in the name. Blanks alone
  // are no name.
  await userEvent.keyboard('  ');
  expect(done.disabled).toBe(true);
  await userEvent.keyboard('Deploys ');
  await userEvent.click(sheet.el.querySelector('[data-test="new-group-card:a"]')!);
  expect([done.disabled, count()]).toEqual([false, '2 abas']);
  await userEvent.keyboard('{Enter}');
  // "c" was ticked before "a", yet "a" comes first, and the blanks around the name are gone.
  expect(create.mock.calls).toEqual([['Deploys', ['a', 'c']]]);
  expect(sheet.el.isConnected).toBe(false);
});
