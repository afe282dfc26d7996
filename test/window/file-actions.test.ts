/*
 * Works a file tree card with clicks, keys and menus, and checks most outcomes twice: in the
 * window, by waiting on what `__kest` reports, and on disk or in git. App, repository and card are
 * shared, and the tests run in order, each starting from the files and commits that the one before
 * has left. Changes made behind the app's back, with `write` and `git`, also have to show up in
 * the tree.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, test } from 'vitest';
import { settingsOf, SSHServer, trustServer } from '../ssh-server.ts';
import { WholeApp } from './whole-app.ts';

// What a person does in a file tree, in the real window, with a real repository and a real server.

let app: WholeApp;
let server: SSHServer;
let project: string;
let tree: string;

const write = (name: string, text = 'um\n') => {
  // Joining '..' to the name gives its parent, so 'src/login.ts' makes `src` first.
  mkdirSync(join(project, name, '..'), { recursive: true });
  writeFileSync(join(project, name), text);
};
const read = (name: string) => readFileSync(join(project, name), 'utf8');
/**
 * Trimming also takes the leading blank of the first line, so a status of ' M velho.txt' reads 'M
 * velho.txt'.
 */
const git = (...args: string[]) => execFileSync('git', args, { cwd: project, encoding: 'utf8' }).trim();

beforeAll(async () => {
  app = await WholeApp.start({
    // Gives the git that runs with the app's home a name to commit under. The commands of this
    // file run with the home of the test run, which is why the repository gets the same name
    // below.
    prepare: (folder) =>
      writeFileSync(join(folder, 'home/.gitconfig'), '[user]\nname = Ana\nemail = ana@example.org\n'),
  });
  project = join(app.folder, 'home/loja');
  for (const name of ['src/login.ts', 'leia.md', 'nota.txt', 'velho.txt']) write(name);
  git('init', '-qb', 'main');
  for (const [key, value] of [
    ['user.name', 'Ana'],
    ['user.email', 'ana@example.org'],
  ] as const)
    git('config', key, value);
  git('add', '.');
  git('commit', '-qm', 'início');
  server = await new SSHServer().start();
  const workspace = await app.firstWorkspace('Loja');
  const frame = { x: 0, y: 0, w: 380, h: 560 };
  await app.send(workspace, [{ kind: 'createFileTree', frame, target: { kind: 'local' }, root: '~/loja' }]);
  await trustServer(app, settingsOf(server)); // the window reads the servers when it begins
  await app.end();
  await app.again();
  await app.until(`__kest.cards().some(({ kind }) => kind === 'fileTree')`);
  // The tree is the only card. Its id has to be set before `chip` is called, which reads it.
  tree = (await app.cards())[0]!.id;
  await chip('main');
  await app.run('__kest.setCam({ x: 300, y: 160, zoom: 1 })');
});
afterAll(async () => {
  await app?.stop();
  await server?.dispose();
});

/**
 * With `there` false it waits until the name has gone.
 */
const shows = (name: string, there = true) =>
  app.until(`__kest.tree('${tree}').names.includes('${name}') === ${there}`, 60);
const chip = (text: string) => app.until(`__kest.tree('${tree}')?.gitChip === '${text}'`);
const told = (text: string) => app.until(`__kest.toast()?.includes('${text}')`);
/**
 * Matches a part of the text and takes the first hit, so files of the same name in two folders
 * need their full path instead.
 */
const row = (name: string) => app.page.locator('.ft-row', { hasText: name }).first();
const key = (name: string) => app.page.keyboard.press(name);
const press = (name: string) => app.page.locator(`.sheet [name=${name}]`).click();
const entry = (menu: string, label: string) =>
  app.page.locator(`[data-menu=${menu}] .kest-menu-item`, { hasText: label }).click();

async function fromMenu(name: string, label: string): Promise<void> {
  await row(name).click({ button: 'right' });
  await entry('tree', label);
}

async function fromGit(label: string): Promise<void> {
  await app.page.locator('.ft-chip[name=git]').click();
  await entry('tree-git', label);
}

test('a file gets a new name, a copy and a place in the trash from the keyboard', async () => {
  await row('nota.txt').click();
  await key('Enter');
  await app.page.keyboard.type('recado'); // the extension stays
  await key('Enter');
  await shows('recado.txt');
  await key('Control+KeyD');
  // The copy gets its number before the extension.
  await shows('recado 2.txt');
  await row('recado 2.txt').click();
  await app.page.locator('.ft-bar [data-tip="Atualizar"]').click(); // the next key is for the file, not for the card
  await key('Delete');
  await shows('recado 2.txt', false);
  // The whole list is compared, so the renaming before must not have put anything in the trash.
  assert.deepEqual(readdirSync(join(app.folder, 'home/.local/share/Trash/files')), ['recado 2.txt']);
});

test('a new file is there at once, and its name waits to be written', async () => {
  await fromMenu('src', 'Novo arquivo…');
  await app.page.locator('.ft-rename').waitFor();
  await app.page.keyboard.type('pix');
  await key('Enter');
  // Only 'pix' was typed: the new file came with an extension, and that stays.
  await shows('pix.txt');
  assert.ok(existsSync(join(project, 'src/pix.txt')));
});

test('pasting over a file asks first, and moving never replaces one', async () => {
  write('src/leia.md', 'outro\n');
  // Both files of this name must be listed before one is copied onto the other.
  await app.until(`__kest.tree('${tree}').names.filter((name) => name === 'leia.md').length === 2`);
  await app.page.locator('.ft-row[data-path="~/loja/leia.md"]').click();
  await key('Control+KeyC');
  await row('src').click({ button: 'right' });
  await entry('tree', 'Colar');
  await press('keep-both');
  await shows('leia 2.md');
  // The file that was there keeps its text, and the pasted one comes in beside it under a new
  // name.
  assert.deepEqual([read('src/leia.md'), read('src/leia 2.md')], ['outro\n', 'um\n']);

  await app.page.locator('.ft-row[data-path="~/loja/leia.md"]').click({ button: 'right' });
  await entry('tree', 'Mover para…');
  await app.page.locator('.sheet [name=folder]').fill('~/loja/src');
  await press('confirm');
  await told('Não consegui mover leia.md: Já existe um item com esse nome.');
  const alert = app.page.locator('[data-sheet=error]'); // a notice instead, while the person types
  if (await alert.isVisible()) await alert.getByRole('button', { name: 'OK' }).click(); // it takes no key so soon
  assert.deepEqual([read('leia.md'), read('src/leia.md')], ['um\n', 'outro\n']);
});

test('a commit takes what is checked, a stash the rest', async () => {
  write('velho.txt', 'novo\n');
  await app.until(`__kest.tree('${tree}').git.status.changes['velho.txt'] === 'modified'`);
  await fromGit('Commit…');
  await app.page.locator('.sheet [name=message]').fill('Arruma a loja');
  // Everything else that has changed since the first commit stays checked and goes into this one.
  await app.page.locator('.commit-row', { hasText: 'velho.txt' }).locator('input').uncheck();
  await press('commit');
  await told('Commit feito em main: “Arruma a loja”.');
  // The number counts the changes left: the one file that was unchecked.
  await chip('main 1');
  assert.equal(git('status', '--short'), 'M velho.txt');

  await fromGit('Stash…');
  await press('save');
  await told('Mudanças guardadas no stash.');
  // The stash takes the change away, so the committed text is back until the stash is popped.
  assert.equal(read('velho.txt'), 'um\n');
  await fromGit('Stash…');
  await press('stashPop');
  await chip('main 1');
  assert.equal(read('velho.txt'), 'novo\n');
  await fromMenu('velho.txt', 'Descartar mudanças…');
  await press('confirm');
  await chip('main');
});

test('branches that disagree: the conflict shows, and is settled', async () => {
  await fromGit('Nova branch…');
  await app.page.locator('.sheet [name=branch-name]').fill('pix');
  await key('Enter');
  await chip('pix');
  write('leia.md', 'pix\n');
  git('commit', '-qam', 'pix');
  await fromGit('Trocar de branch…');
  await app.page.locator('.branch-row', { hasText: 'main' }).click();
  await press('primary');
  await chip('main');
  // Both branches now have their own text in the same line, which git cannot merge by itself.
  write('leia.md', 'loja\n');
  git('commit', '-qam', 'loja');

  await fromGit('Merge…');
  await app.page.locator('.sheet [name=merge-branch]').click();
  await app.page.getByRole('menuitem', { name: 'pix' }).click();
  await press('primary');
  await told('Merge com conflito em 1 arquivo');
  const conclude = app.page.locator('.ft-banner button', { hasText: 'Concluir merge' });
  assert.ok(await conclude.isDisabled());
  write('leia.md', 'pix e loja\n');
  // The click waits for the button to become enabled, which happens once the app has noticed the
  // file without conflict marks.
  await conclude.click();
  await told('Merge concluído em main.');
  await chip('main');
  // The format prints the parents of the last commit, and only a merge has two.
  assert.equal(git('log', '-1', '--format=%p').split(' ').length, 2);
});

test('without a remote nothing is offered that needs one, and what git refuses is told in its own words', async () => {
  await app.page.locator('.ft-chip[name=git]').click();
  const off = app.page.locator('[data-menu=tree-git] .kest-menu-item:disabled[title]');
  assert.deepEqual(await off.locator('.label').allTextContents(), ['Pull', 'Push', 'Fetch']);
  await key('Escape');
  // A path with no repository behind it: it is enough to offer the entries, and the push then
  // fails in git itself.
  git('remote', 'add', 'origin', '/nada');
  await app.until(`__kest.tree('${tree}').git.hasRemote`);
  await fromGit('Push');
  await app.until('__kest.gitError() !== null');
  const notice = await app.run<{ title: string; output: string }>('__kest.gitError()');
  assert.equal(notice.title, 'Push recusado · Este computador');
  assert.match(notice.output, /^fatal: '\/nada'/);
  await app.page.locator('.git-error [name=close]').click();
});

test('a refused push leaves the commit made; a pull that stops at conflicts is a merge to conclude', async () => {
  const [remote, other] = [join(app.folder, 'remoto.git'), join(app.folder, 'outro')];
  // This clone has no name of its own to commit under, so git is pointed at the app's home, where
  // one is set.
  const elsewhere = (...args: string[]) =>
    execFileSync('git', args, { cwd: other, env: { ...process.env, HOME: join(app.folder, 'home') } });
  git('clone', '-q', '--bare', '.', remote);
  git('remote', 'set-url', 'origin', remote);
  git('fetch', '-q');
  git('branch', '-q', '--set-upstream-to=origin/main');
  git('clone', '-q', remote, other);
  writeFileSync(join(other, 'leia.md'), 'de lá\n');
  elsewhere('commit', '-qam', 'lá');
  // The remote is now one commit ahead, and the project has not fetched since, so its push will be
  // refused.
  elsewhere('push', '-q');
  write('leia.md', 'daqui\n');
  await app.until(`__kest.tree('${tree}').git.status.changes['leia.md'] === 'modified'`);
  await fromGit('Commit…');
  await app.page.locator('.sheet [name=message]').fill('Aqui');
  await press('commit-push');
  await app.page.getByText('O remoto tem commits que você não tem. Faça Pull antes do Push.').waitFor();
  assert.equal(await app.page.locator('.sheet').count(), 0);
  // The commit was made before the push was tried, and the refusal does not take it back.
  assert.equal(git('log', '-1', '--format=%s'), 'Aqui');
  await app.page.locator('.git-error [name=close]').click();
  await fromGit('Pull');
  await told('Merge com conflito em 1 arquivo');
  // Drops the unfinished merge, so the next test does not begin amid conflicts.
  git('reset', '-q', '--hard', 'HEAD');
});

test('a file goes to a server, and the window shows how far it is', async () => {
  // 160 MiB, large enough for the transfer to be seen halfway.
  writeFileSync(join(project, 'filme.bin'), Buffer.alloc(160 * 1024 * 1024, 'kest'));
  await shows('filme.bin');
  await fromMenu('filme.bin', 'Mover para…');
  await app.page.locator('.sheet [name=where]').click();
  await app.page.getByRole('menuitem', { name: 'Areia' }).click();
  await press('browse');
  await app.page.locator('.fb [name=new-folder]').click();
  await app.page.keyboard.type('filmes');
  await key('Enter');
  await app.page.locator('.fb-notice', { hasText: 'Nenhuma pasta aqui' }).waitFor();
  // The first Enter made the folder and went into it; this one chooses it, and its path lands in
  // the sheet.
  await key('Enter');
  assert.equal(await app.page.locator('.sheet [name=folder]').inputValue(), '~/filmes');
  await press('confirm');
  await app.until('__kest.transfers().some(({ bytes, total }) => bytes > 0 && bytes < total)');
  // While bytes are still on their way the original must be in place; it goes only afterwards.
  assert.ok(existsSync(join(project, 'filme.bin')));
  await shows('filme.bin', false);
  assert.deepEqual(readdirSync(join(server.home, 'filmes')), ['filme.bin']);
  await app.until('__kest.transfers().length === 0');
});
