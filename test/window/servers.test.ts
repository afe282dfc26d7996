/*
 * One SSH server, one account with a password and one window serve all the tests, which tell a
 * single story. The first adds the server and opens a terminal on it, the second drops a file on
 * that terminal, the third shows the password in the editor, and the last changes the server's key
 * under the open terminal. Each needs the card, the saved server or the open sheet left by the
 * ones before, so none can run alone.
 */
import assert from 'node:assert/strict';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, test } from 'vitest';
import { PasswordUser, SSHServer } from '../ssh-server.ts';
import { WholeApp } from './whole-app.ts';

// A server from the editor to a terminal on it, in the real window, with the real engine and a real SSH server.

let server: SSHServer;
let account: PasswordUser;
let app: WholeApp;

beforeAll(async () => {
  server = await new SSHServer().start();
  // The account shares the server's home folder, which is why the tests can read from disk what a
  // shell left in it.
  account = new PasswordUser(server.home);
  app = await WholeApp.start();
  await app.firstWorkspace('Loja');
});

afterAll(async () => {
  await app?.stop();
  account?.dispose();
  await server?.dispose();
});

const row = () => app.page.locator('aside.sidebar').getByText('Areia', { exact: true });
const editor = () => app.page.locator('[data-sheet=server-editor]');

async function shot(name: string): Promise<void> {
  // Pictures are taken only when KEST_SHOTS names a folder; without it this does nothing, and no
  // test depends on it.
  if (process.env.KEST_SHOTS) await app.page.screenshot({ path: join(process.env.KEST_SHOTS, `${name}.png`) });
}

test('a server is added, its key trusted, and a terminal opened on it', async () => {
  const { page } = app;
  await page.getByRole('button', { name: 'Novo servidor', exact: true }).first().click();
  await page.locator('[name=new-server]').click();
  // The keys are the names of the editor's fields, since the loop below builds its selectors from
  // them. A field renamed there has to be renamed here.
  const typed = {
    name: 'Areia',
    host: server.host,
    port: String(server.port),
    user: account.name,
    password: account.password,
  };
  for (const [field, text] of Object.entries(typed)) await editor().locator(`[name=${field}]`).fill(text);
  await editor().locator('[name=test]').click();
  await page.locator('[data-sheet=host-key]').getByRole('button', { name: 'Confiar e conectar' }).click();
  await editor().getByText('Conectado', { exact: true }).waitFor();
  await shot('ssh-editor');
  await editor().locator('[name=save]').click();

  await row().first().click();
  await shot('ssh-new-terminal');
  // Waits until the title has the focus, or the keys that follow would go elsewhere.
  await page.locator('[data-sheet=new-terminal] [name=title]:focus').waitFor();
  await page.keyboard.press('Shift+Enter'); // a plain shell
  await app.until(`__kest.cards().length === 1 && __kest.terminal(__kest.cards()[0].id)?.state === 'live'`);
  // The shell replaces $(whoami), so the line as typed cannot match the one awaited. The answer
  // shows which account was really logged in.
  await page.keyboard.type('echo "eu:$(whoami)"');
  await page.keyboard.press('Enter');
  await app.until(`__kest.terminal(__kest.cards()[0].id).lines.includes('eu:${account.name}')`);
});

test('a file dropped on the terminal lies on the server', async () => {
  const folder = join(server.folder, 'local');
  // The apostrophe, the spaces and the dollar sign each mean something to a shell. The copy works
  // only if the path arrives at the prompt properly quoted.
  const file = join(folder, "d'água $x.txt");
  mkdirSync(folder);
  writeFileSync(file, 'olá\n');
  const [card] = await app.cards();
  // The middle of the card on the screen: with x 100 and w 600 it is 400.
  const at = { x: card!.screen.x + card!.screen.w / 2, y: card!.screen.y + card!.screen.h / 2 };
  // The drag is sent through the browser's own protocol, because it has to carry a file from the
  // disk, which plain mouse moves cannot.
  const session = await app.page.context().newCDPSession(app.page);
  const data = { items: [], files: [file], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver'] as const)
    await session.send('Input.dispatchDragEvent', { type, ...at, data });
  await shot('ssh-drop');
  await app.page.keyboard.type('cp ');
  await session.send('Input.dispatchDragEvent', { type: 'drop', ...at, data });
  // The lines are joined without a separator because a long path may wrap, even in the middle of
  // “txt”. That is the end of the name, so the target is typed only after the whole path is there.
  await app.until(`__kest.terminal('${card!.id}').lines.join('').includes('txt')`);
  // With a semicolon “pronto” comes even if cp fails, so a failure shows at once in the comparison
  // of the files and not as a long wait.
  await app.page.keyboard.type('~/copia; echo pronto');
  await app.page.keyboard.press('Enter');
  await app.until(`__kest.terminal('${card!.id}').lines.includes('pronto')`);
  assert.equal(readFileSync(join(server.home, 'copia'), 'utf8'), 'olá\n');
});

test('the password shows after the confirmation, and goes when the window loses the focus', async () => {
  const { page } = app;
  await row().first().click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Editar…' }).click();
  await editor().locator('[name=show-password]').click();
  await page.locator('[data-sheet=secret-confirm] [name=confirm], [name=secret-confirm] [name=confirm]').click();
  const shown = page.getByText(account.password, { exact: true });
  await shown.waitFor();
  await shot('ssh-password');
  // The event is sent by hand; the real focus does not move.
  await page.evaluate(`dispatchEvent(new Event('blur'))`);
  await shown.waitFor({ state: 'detached' });
});

test('after the server has another key, the card asks about it, and whoever only types on there trusts nothing', async () => {
  // The editor is still open from the test before and would lie in the way.
  await editor().locator('[name=cancel]').click();
  const [card] = await app.cards();
  // The key changes while the server is down, so the terminal loses its connection and meets the
  // new key when it tries again.
  await server.stop();
  server.newHostKey();
  await server.start();
  await app.until(`__kest.terminal('${card!.id}').overlay?.phase === 'failed'`);
  const { text } = await app.run<{ text: string }>(`__kest.terminal('${card!.id}').overlay`);
  assert.match(text, /^A chave de Areia mudou/);
  await app.run(`__kest.focusCard('${card!.id}')`);
  const sheet = app.page.locator('[data-sheet=host-key]');
  // The first line is typed at the card and brings up the question. The second is typed once the
  // focus is inside the sheet, so its Enter lands there and must not count as consent.
  await app.page.keyboard.type('ls\n');
  await app.until(`document.activeElement.closest('[data-sheet=host-key]')`);
  await app.page.keyboard.type('ls\n');
  await shot('ssh-changed');
  // This press needs the sheet to be still open. Had the typing confirmed it, there would be no
  // button left to press.
  await sheet.locator('[name=confirm]').click();
  await app.until(`__kest.terminal('${card!.id}').state === 'live'`);
});
