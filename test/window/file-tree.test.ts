/*
 * Follows file trees from the terminal shortcut, through changes on disk and a restart of the
 * window, to a second tree on a server. The setup commits four files, so every difference the tree
 * reports later comes from the first test. The tests depend on their order: the second looks for a
 * file written in the first and starts the server that the third connects to. State is read
 * through __kest, while clicks and keys go through the page.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { settingsOf, SSHServer, trustServer } from '../ssh-server.ts';
import { WholeApp } from './whole-app.ts';

// File trees in the real window, on a real folder with a repository.

let app: WholeApp;
/**
 * Started only in the second test, so the cleanup must cope with there being none.
 */
let server: SSHServer;
let project: string;
let shell: string;

const write = (name: string, text = '') => {
  mkdirSync(join(project, name, '..'), { recursive: true });
  writeFileSync(join(project, name), text);
};
const git = (...args: string[]) =>
  execFileSync('git', ['-c', 'user.name=Ana', '-c', 'user.email=ana@example.org', ...args], { cwd: project });

beforeAll(async () => {
  app = await WholeApp.start();
  project = join(app.folder, 'loja');
  for (const name of ['src/login.ts', 'src/conta/saldo.ts', 'leia.md', 'velho.txt']) write(name, 'um\n');
  git('init', '-qb', 'main');
  git('add', '.');
  git('commit', '-qm', 'início');
  const workspace = await app.firstWorkspace('Loja');
  shell = await app.terminal(workspace, 'Terminal', { x: 0, y: 0, w: 600, h: 460 });
});
afterAll(async () => {
  await app?.stop();
  await server?.dispose();
});

const trees = async () =>
  (await app.run<{ id: string; kind: string }[]>('__kest.cards()')).filter(({ kind }) => kind === 'fileTree');
const row = (name: string) => app.page.locator('.ft-row', { hasText: name }).first();

test('Ctrl+Shift+E shows the folder in which the terminal is, and the tree follows the disk', async () => {
  await app.type(shell, `cd ${project} && echo pronto`);
  await app.until(`__kest.terminal('${shell}').lines.includes('pronto')`);
  await app.page.keyboard.press('Control+Shift+KeyE');
  await app.until(`__kest.cards().some((card) => card.kind === 'fileTree')`);
  // The default makes a missing tree an empty id, so the failure shows in the wait below and not
  // in the unpacking.
  const [{ id } = { id: '' }] = await trees();
  // The folder stands before the files, and what is in it is not listed until it is opened.
  await app.until(`__kest.tree('${id}')?.names.join() === 'src,leia.md,velho.txt'`);
  await app.until(`__kest.tree('${id}').gitChip === 'main'`);
  assert.equal(await app.run(`__kest.view().connections.length`), 1);

  await row('src').click();
  await app.until(`__kest.tree('${id}').names.includes('login.ts')`);
  write('src/login.ts', 'dois\n');
  write('src/novo.ts');
  rmSync(join(project, 'velho.txt'));
  // The three are login.ts changed, novo.ts added and velho.txt deleted.
  await app.until(`__kest.tree('${id}').gitChip === 'main 3'`);
  const changes = () =>
    app.run(`Object.fromEntries(__kest.tree('${id}').rows.map(({ name, change }) => [name, change]))`);
  // A folder takes on the change of a file within it, which is why src counts as modified and
  // conta does not. A deleted file keeps its row.
  await expect.poll(changes).toEqual({
    src: 'modified',
    conta: null,
    'login.ts': 'modified',
    'novo.ts': 'untracked',
    'leia.md': null,
    'velho.txt': 'deleted',
  });
});

test('a tree is as it was after the window opens again', async () => {
  const [{ id } = { id: '' }] = await trees();
  server = await new SSHServer().start();
  await trustServer(app, settingsOf(server)); // the window reads the servers when it begins
  // The click gives the list the keyboard, which it must have again after the restart.
  await row('leia.md').click();
  await app.quit();
  await app.again();
  // novo.ts lies inside src, so its row also shows that the folder came back open.
  await app.until(`__kest.tree('${id}')?.names.includes('novo.ts')`);
  await app.until(`document.activeElement.matches('.ft-list')`); // its keyboard too
});

test('the tree tool makes a tree of a folder on a server', async () => {
  await app.run(`(__kest.select([]), __kest.setCam({ x: 300, y: 500, zoom: 0.5 }))`);
  const { keyboard, mouse } = app.page;
  // The letter below is a shortcut of the canvas, so the canvas needs the keyboard first.
  await app.page.locator('#viewport').focus();
  await keyboard.press('f');
  await mouse.click(900, 200);
  await app.page.locator('.sheet [name=where]').click();
  await app.page.getByRole('menuitem', { name: 'Areia' }).click();
  await app.page.locator('.sheet [name=folder]').fill(project);
  await keyboard.press('Enter');
  await app.until(`__kest.cards().filter((card) => card.kind === 'fileTree').length === 2`);
  // Cards are listed with the new tree last.
  const id = (await trees()).at(-1)!.id;
  // The server shows the same folder, and src is closed here although it is open in the first
  // tree. The deleted velho.txt is still listed.
  await app.until(`__kest.tree('${id}')?.names.join() === 'src,leia.md,velho.txt'`);
  assert.equal(await app.run(`__kest.footer('${id}')`), `Areia:${project}`);
  assert.match(await app.run(`__kest.tree('${id}').gitChip`), /^main 3/);
});

test('a tree that finds room only far from its terminal has the keyboard: nobody types into what they do not see', async () => {
  const workspace = await app.run<string>('__kest.current().id');
  const terminal = await app.terminal(workspace, 'Cercado', { x: 0, y: 9000, w: 600, h: 400 });
  // The note starts 40 to the right of the terminal and is 5000 wide, so there is no room for a
  // tree close by on that side.
  await app.send(workspace, [{ kind: 'createNote', frame: { x: 640, y: 9000, w: 5000, h: 400 }, text: '' }]);
  await app.run(`(__kest.setCam({ x: 300, y: -8900, zoom: 1 }), __kest.focusCard('${terminal}'))`);
  // The shortcut acts on the terminal that has the keyboard, so this must be settled before it is
  // pressed.
  await app.until(`__kest.terminal('${terminal}').focused`);
  await app.page.keyboard.press('Control+Shift+KeyE');
  await app.until(`document.activeElement.matches('.ft-list')`);
});
