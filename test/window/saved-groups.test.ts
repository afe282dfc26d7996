/*
 * The test takes one group of two terminals through its whole life in a real window: saved and
 * closed in the first workspace, opened in the second, undone, then opened in the first and undone
 * again. It acts through clicks and keys, and reads the outcome with expressions run in the page.
 * The steps form one chain, so each relies on the cards, the panel and the current workspace that
 * the step before it left behind.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WholeApp } from './whole-app.ts';

// A group of terminals that is put aside and taken up again elsewhere, in the real window with real shells.

let app: WholeApp;
let home: string;
let away: string;

beforeAll(async () => {
  // The window is found by its Portuguese texts below, such as “Grupos salvos” and “Desfazer”, so
  // the language has to be settled here.
  app = await WholeApp.start({ env: { KEST_LANG: '', LANG: 'pt_BR.UTF-8' } });
  home = await app.firstWorkspace('Loja');
  away = await app.workspace('Site');
});
afterAll(() => app?.stop());

/**
 * Sorted, so that the order in which the cards are listed does not matter to the comparison.
 */
const titles = async () => (await app.cards()).map((card) => card.title).sort();
const leader = async (key: string) => {
  await app.page.keyboard.press('Control+Shift+Space');
  await app.page.keyboard.press(key);
};

test('a group is saved and closed, opened in another workspace in its folders, and taken back', async () => {
  const { page } = app;
  const ids = [
    await app.terminal(home, 'Servidor', { x: 0, y: 0, w: 500, h: 320 }),
    await app.terminal(home, 'Testes', { x: 540, y: 0, w: 500, h: 320 }),
  ];
  // The shell is moved into a folder of its own, which the pwd further down looks for in the
  // reopened terminal. The wait wants a line that is exactly “pronto”, so the typed command, which
  // also holds that word, does not end it too early.
  await app.type(ids[0]!, 'mkdir -p ~/loja && cd ~/loja && echo pronto');
  await app.until(`__kest.terminal('${ids[0]}').lines.includes('pronto')`);
  await app.send(home, [{ kind: 'groupNodes', nodes: ids, name: 'API' }]);

  await page.locator('.group-badges').getByText('API').click();
  await page.locator('[data-action=save-group]').click();
  const sheet = page.locator('[data-sheet=save-group]');
  await sheet.locator('[name=details]').fill('O servidor e os testes dele');
  await sheet.locator('[name=save-close]').click();
  await app.until('__kest.cards().length === 0');
  await page.locator(`.side-row[data-key=saved]`).waitFor();

  await leader('KeyY');
  const panel = page.getByRole('dialog', { name: 'Grupos salvos' });
  await panel.getByText('O servidor e os testes dele').click();
  await panel.locator('[name=more]').click();
  await page.getByRole('menuitem', { name: 'Abrir em' }).click();
  await page.getByRole('menuitem', { name: 'Site' }).click();
  await app.until(`__kest.current()?.id === '${away}' && __kest.cards().length === 2`);
  expect(await titles()).toEqual(['Servidor', 'Testes']);
  // Looked up by title and not taken from ids, so the test does not depend on a reopened card
  // keeping its old id.
  const { id } = await app.card('Servidor');
  await app.until(`__kest.terminal('${id}')?.state === 'live'`);
  await app.type(id, 'pwd');
  await app.until(`__kest.terminal('${id}').lines.some((line) => line.endsWith('/home/loja'))`);

  // a press on the sidebar closes the panel, and does what it is for
  await leader('KeyY');
  // The panel has to be open before the press, or the check that the press closes it would prove
  // nothing.
  await panel.waitFor();
  await page.locator(`.side-row[data-key="${home}"]`).click();
  await app.until(`__kest.current()?.id === '${home}' && !__kest.saved().panel`);
  // The cards were opened in the other workspace, so the undo is watched there, where two of them
  // have to go.
  await app.run(`__kest.open('${away}')`);

  await page.locator('#cards-toast').getByRole('button', { name: 'Desfazer' }).click();
  await app.until('__kest.cards().length === 0');
  // Undoing the opening takes the cards away but leaves the saved group in the list.
  expect(await app.run('__kest.saved().list.groups.length')).toBe(1);

  // taken back by the key, it is offered no longer
  await app.run(`__kest.open('${home}')`);
  await leader('KeyY');
  await panel.getByText('O servidor e os testes dele').click();
  await panel.getByRole('button', { name: 'Abrir aqui' }).click();
  await app.until('__kest.cards().length === 2 && __kest.cardsToast().shown');
  await page.keyboard.press('Control+z');
  await app.until('__kest.cards().length === 0 && !__kest.cardsToast().shown', 5); // by itself it goes after 10 s
});
