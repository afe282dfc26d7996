/*
 * Works through one local tree and the file pane beside it, where an editor runs in a framed page.
 * Helpers open a file, type at its start and answer the question about unsaved edits; they read
 * the pane through __kest, the text from the frame and the result from the disk. The tests share
 * one window and one folder, and several need the text that earlier ones left: conta.ts and
 * notas.md gather lines as the tests go on. Tests that only try out the keyboard therefore take
 * their typing back. The last two restart the app and then move on to a tree on a host.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Frame } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { AgentHome } from '../agent-home.ts';
import { settingsOf, trustServer } from '../ssh-server.ts';
import { WholeApp } from './whole-app.ts';

// Reading and editing files beside their tree, on a real folder with a repository.

const agentHome = new AgentHome();
let app: WholeApp;
let alias: string;
let project: string;
/**
 * Points at the local tree until the last test puts the tree of the server here, which turns pane
 * to that one.
 */
let tree: string;
let workspace: string;

const write = (name: string, text: string | Buffer) => {
  // Going up from the file's own path gives its folder, so a name such as a/b.txt has a made
  // first.
  mkdirSync(join(project, name, '..'), { recursive: true });
  writeFileSync(join(project, name), text);
};
/**
 * Node keeps a byte order mark when it reads UTF-8, so comparisons with this text notice when the
 * mark is lost.
 */
const disk = (name: string) => readFileSync(join(project, name), 'utf8');
/**
 * The name and address are given with each call, so a commit works on a machine where git has none
 * set.
 */
const git = (...args: string[]) =>
  execFileSync('git', ['-c', 'user.name=Ana', '-c', 'user.email=ana@example.org', ...args], { cwd: project });

beforeAll(async () => {
  await agentHome.open();
  app = await WholeApp.start({ env: agentHome.env });
  // The project lies in the app's own folder, which is known only after the start.
  project = join(app.folder, 'loja');
  write('conta.ts', 'export const saldo = 1;\nexport const nome = "Ana";\n');
  // This file has a byte order mark and Windows line ends, both of which a save has to keep.
  write('janelas.txt', '\ufeffum\r\ndois\r\n');
  write('notas.md', '# Notas\n');
  git('init', '-qb', 'main');
  git('add', '.');
  git('commit', '-qm', 'início');
  workspace = await app.firstWorkspace('Loja');
  const frame = { x: 0, y: 0, w: 340, h: 560 };
  const made = await app.send(workspace, [{ kind: 'createFileTree', frame, target: { kind: 'local' }, root: project }]);
  tree = made[0]!;
  // The chip shows the branch without a number, so the tree has read the repository and found
  // nothing changed.
  await app.until(`__kest.tree('${tree}')?.gitChip === 'main'`);
  await app.run(`__kest.setCam({ x: 290, y: 110, zoom: 1 })`);
});
afterAll(async () => {
  await app?.stop();
  await agentHome.dispose();
});

/**
 * Matches part of a row's text and takes the first in the page, so with two trees that hold the
 * same name it finds a row of only one of them.
 */
const row = (name: string) => app.page.locator('.ft-row', { hasText: name }).first();
/**
 * Builds an expression for the window to evaluate and reads nothing itself. It gives undefined
 * while the tree has no pane, which is how a closed file is told.
 */
const pane = (field: string) => `__kest.filePane('${tree}')?.${field}`;
/**
 * The frame is looked up anew at each call, because closing a file or reloading the page can put
 * an end to the one found before. It takes the first viewer, which is enough while one tree has a
 * file open.
 */
const viewer = async (): Promise<Frame> => {
  await app.until(pane('ready'));
  return app.page.frames().find((frame) => frame.url().includes('//viewer.'))!;
};
/**
 * A text that ends with a line break gives an empty last line, hence the final empty string in the
 * comparisons.
 */
const lines = async () => (await viewer()).locator('.cm-editor:visible .cm-line').allTextContents();
/** Opens the file's text, when it does not show yet. */
async function open(name: string): Promise<void> {
  // A second double click on a file already shown is left out, so its unsaved edits and its view
  // stay as they are.
  if ((await app.run(pane('fileName'))) !== name) await row(name).dblclick();
  const page = await viewer();
  // The name alone may appear before the text has come, so the spinner of the title must be hidden
  // too.
  await page.locator(`.title:has(.spinner[hidden]) .name:text-is('${name}')`).waitFor();
  const text = page.getByRole('radio', { name: 'Arquivo' });
  if (await text.isVisible()) await text.click(); // a changed file opens on what changed
}
/** Types at the start of the file. */
async function type(text: string): Promise<void> {
  // The click gives the editor the keyboard but puts the cursor where it lands, so Control+Home
  // has to follow.
  await (await viewer()).locator('.cm-content:visible').click();
  await app.page.keyboard.press('Control+Home');
  await app.page.keyboard.type(text);
  // The window learns of an edit from the framed page a little later. Without this wait, a click
  // on another file could come before the window knows there is something to ask about.
  await app.until(pane('dirty'));
}
/**
 * The question is a sheet of the window, so it is looked for in the main page and not in the
 * frame.
 */
const answer = (button: string) => app.page.locator(`.sheet[data-sheet=unsaved] [name=${button}]`).click();

test('hints look the same in the window and in a framed page, and take no name from screen readers', async () => {
  await open('conta.ts');
  // One locator serves both cases: the bubble belongs to the window even when the control lies in
  // the frame.
  const hint = app.page.locator('.kest-tip.on');
  const close = (await viewer()).getByTitle('Fechar o arquivo');
  await close.hover();
  await hint.getByText('Fechar o arquivo').waitFor();
  await (await viewer()).getByRole('button', { name: 'Fechar o arquivo' }).waitFor();
  await row('notas.md').hover();
  // The text of notas.md is seven letters and signs and a line break, thus 8 bytes.
  await hint.getByText('8 bytes').waitFor();
  // The button is looked up by its title, so a count of 1 shows that the title is there once the
  // pointer has gone elsewhere.
  expect(await close.count()).toBe(1);
});

test('a hint tells what is cut and not what can be read, leaves the rows of a list free, and goes with its control', async () => {
  await open('conta.ts');
  const hint = app.page.locator('.kest-tip.on');
  // The name is too long for a row in a card 340 wide, so part of it is cut off.
  const long = 'tudo o que a loja ainda tem de comprar antes do natal.md';
  write(long, '');
  await row(long).hover();
  await hint.getByText(long).waitFor();
  const [bubble, around] = await Promise.all([hint.boundingBox(), row(long).boundingBox()]);
  // The bubble begins to the right of the row's end, so it covers neither this row nor those above
  // and below.
  expect(bubble!.x).toBeGreaterThan(around!.x + around!.width);
  // Deleting the file takes its row away under a pointer that does not move, and the hint has to
  // go without a mouse event.
  rmSync(join(project, long));
  await hint.waitFor({ state: 'detached' });

  const page = await viewer();
  const name = page.locator('.name');
  await name.hover();
  // This name fits in its place, so it gets no hint.
  expect(await name.getAttribute('data-tip')).toBeNull();
  const close = page.getByRole('button', { name: 'Fechar o arquivo' });
  await close.hover();
  await hint.getByText('Fechar o arquivo').waitFor();
  await close.evaluate((el) => (el.style.display = 'none'));
  await hint.waitFor({ state: 'detached' });
  // A lookup by role passes over hidden elements, so the button is found by its attribute to be
  // shown again for the tests that follow.
  await page.locator('button[aria-label="Fechar o arquivo"]').evaluate((el) => (el.style.display = ''));
});

test('a double click opens the file in a wider card, and closing gives the room back', async () => {
  await open('conta.ts');
  expect(await lines()).toEqual(['export const saldo = 1;', 'export const nome = "Ana";', '']);
  assert.equal((await app.card('loja')).frame.w, 1100);
  await (await viewer()).getByRole('button', { name: 'Fechar o arquivo' }).click();
  // The width is compared only after the pane has gone.
  await app.until(`${pane('path')} === undefined`);
  assert.equal((await app.card('loja')).frame.w, 340);
});

test('a file that would open out of sight takes the view along, and back when it closes', async () => {
  // From x 900 a card of 1100 would reach to 2000, far past the 1440 checked below. Closed, it
  // must end at 1240 again, where it was before.
  await app.run(`__kest.setCam({ x: 900, y: 110, zoom: 1 })`);
  await open('conta.ts');
  const right = () => app.page.locator('.card:has(.ft-row)').evaluate((card) => card.getBoundingClientRect().right);
  await expect.poll(right).toBeLessThan(1440);
  await (await viewer()).getByRole('button', { name: 'Fechar o arquivo' }).click();
  await expect.poll(right).toBe(900 + 340);
  await app.run(`__kest.setCam({ x: 290, y: 110, zoom: 1 })`);
});

test('an edit is saved as the file is written, and what changed shows as a diff', async () => {
  await open('janelas.txt');
  await type('zero\n');
  // Typing alone leaves the disk as it was.
  assert.equal(disk('janelas.txt'), '\ufeffum\r\ndois\r\n');
  await app.page.keyboard.press('Control+KeyS');
  await app.until(`${pane('dirty')} === false`);
  // The typed line break is written as the file's own kind, and the new text goes behind the byte
  // order mark, not before it.
  assert.equal(disk('janelas.txt'), '\ufeffzero\r\num\r\ndois\r\n');
  const page = await viewer();
  await page.getByRole('radio', { name: 'Diff' }).click();
  await page.locator('.diff-added', { hasText: 'zero' }).waitFor();
  await page.getByRole('radio', { name: 'Arquivo' }).click();
});

test('one click on the text of a resting card puts the cursor there', async () => {
  await open('notas.md');
  await app.run(`__kest.select([])`);
  // The click below must meet a card at rest, so the window has to finish dropping the selection
  // first.
  await app.until(`!document.querySelector('.card.active')`);
  const line = (await viewer()).locator('.cm-line').first();
  const { x, y, width } = (await line.boundingBox())!;
  await app.page.mouse.click(x + width - 5, y + 5);
  await app.until(pane('editing.focused'));
  await app.page.keyboard.type('!');
  await expect.poll(lines).toEqual(['# Notas!', '']);
  // The sign is taken out and the file saved, so that notas.md is as it was for the next tests.
  await app.page.keyboard.press('Backspace');
  await app.page.keyboard.press('Control+KeyS');
  await app.until(`${pane('dirty')} === false`);
});

test('the Tab key leads from a file to the bars of the window, past all other cards', async () => {
  const frame = { x: 0, y: 900, w: 340, h: 300 };
  const other = await app.send(workspace, [
    { kind: 'createFileTree', frame, target: { kind: 'local' }, root: project },
  ]);
  // The other tree must have rows that could take the focus, or passing it by would prove nothing.
  await app.page.locator(`.card[data-id="${other[0]}"] .ft-row`).first().waitFor();
  await open('conta.ts');
  await (await viewer()).locator('.cm-content:visible').click();
  await app.page.keyboard.press('Escape'); // the next Tab is no indentation
  await app.page.keyboard.press('Tab');
  await app.until(`document.activeElement.id === 'tool-select'`);
  await app.page.keyboard.press('Shift+Tab');
  await app.until(`document.activeElement.matches('iframe')`);
  // With the second tree left in place, later lookups of a row by name could find two.
  await app.send(workspace, [{ kind: 'deleteNodes', nodes: other }]);
});

test('whoever writes in a file goes on there in tabs, and back on the canvas', async () => {
  await open('notas.md');
  await type('1');
  for (const [view, key] of [
    ['tabs', '2'],
    ['canvas', '3'],
  ] as const) {
    await app.page.locator(`[data-test="view-switch:${view}"]:visible`).click();
    await app.until(`__kest.tabs().active === ${view === 'tabs'}`);
    // Two animation frames let the new view be drawn. Nothing is clicked in the file, so the key
    // goes wherever the switch left the keyboard.
    await app.run('new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))');
    await app.page.keyboard.type(key);
  }
  // The digits stand in the order typed, so the cursor kept its place through both switches: 1
  // before them, 2 in tabs and 3 on the canvas.
  await expect.poll(lines).toEqual(['123# Notas', '']);
  for (let typed = 0; typed < 3; typed++) await app.page.keyboard.press('Backspace');
  await app.page.keyboard.press('Control+KeyS');
  await app.until(`${pane('dirty')} === false`);
});

test('whoever comes back to a file, from another tab or workspace, goes on writing there', async () => {
  const other = await app.workspace('Outra');
  const frame = { x: 0, y: 900, w: 300, h: 200 };
  const [note] = await app.send(workspace, [{ kind: 'createNote', frame, text: '', group: null }]);
  await open('notas.md');
  await app.run(`__kest.setView('tabs')`);
  await type('1');
  await app.page.keyboard.press('Control+Tab');
  await app.until(`__kest.note('${note}').focused`);
  await app.page.keyboard.press('Control+Tab');
  // Nothing waits for the focus here, so a key pressed right after the switch must reach the file
  // as well.
  await app.page.keyboard.type('2');
  await expect.poll(lines).toEqual(['12# Notas', '']);
  await app.page.keyboard.press('Control+Shift+PageDown');
  await app.until(`__kest.current().id === '${other}'`);
  await app.page.keyboard.press('Control+Shift+PageUp');
  await app.page.keyboard.type('345');
  await expect.poll(lines).toEqual(['12345# Notas', '']);
  // Takes out 1, 2, 3, 4 and 5, so the text equals the saved one before the search begins.
  for (let typed = 0; typed < 5; typed++) await app.page.keyboard.press('Backspace');
  await app.page.keyboard.press('Control+KeyF');
  const search = (await viewer()).locator('input[main-field]');
  await expect.poll(() => search.evaluate((field) => field.matches(':focus'))).toBe(true);
  await app.page.keyboard.press('Control+Shift+PageDown');
  await app.until(`__kest.current().id === '${other}'`);
  await app.page.keyboard.press('Control+Shift+PageUp');
  await app.page.keyboard.type('tt');
  // The keyboard returns to the search field and not to the text, which stays without the two
  // letters.
  await expect.poll(() => search.inputValue()).toBe('tt');
  expect(await lines()).toEqual(['# Notas', '']);
  await app.page.keyboard.press('Escape');
  await app.page.keyboard.press('Control+KeyS');
  await app.until(`${pane('dirty')} === false`);
  await app.run(`__kest.setView('canvas')`);
  await app.send(workspace, [{ kind: 'deleteNodes', nodes: [note!] }]);
});

test('a clean text follows the disk; an edited one is never written over a change unseen', async () => {
  await open('conta.ts');
  write('conta.ts', 'export const saldo = 2;\n');
  await expect.poll(lines).toEqual(['export const saldo = 2;', '']);

  await type('// minha\n');
  write('conta.ts', 'export const saldo = 3;\n');
  // Nothing visible happens when an edited text is left alone, so there is no state to wait for.
  // The pause gives the change on disk time to be noticed.
  await app.page.waitForTimeout(500);
  expect((await lines())[0]).toBe('// minha');
  await app.page.keyboard.press('Control+KeyS');
  const page = await viewer();
  await page.getByText('O arquivo mudou no disco.').waitFor();
  // The save was held back: the disk still has the 3 that was written from outside.
  assert.equal(disk('conta.ts'), 'export const saldo = 3;\n');
  await page.getByRole('button', { name: 'Ver o do disco' }).click();
  await expect.poll(lines).toEqual(['export const saldo = 3;', '']);
  await app.until(`${pane('dirty')} === false`);
  // Taking the disk's text is one step in the editor's history, so undo brings back the edit on
  // top of the old line with 2.
  await app.page.keyboard.press('Control+KeyZ');
  await expect.poll(lines).toEqual(['// minha', 'export const saldo = 2;', '']);
  // The text that undo brought back does not match the disk, so saving asks again.
  await app.page.keyboard.press('Control+KeyS');
  await page.getByRole('button', { name: 'Ver o do disco' }).click();
  await app.until(`${pane('dirty')} === false`);
  await expect.poll(lines).toEqual(['export const saldo = 3;', '']);

  await type('// outra\n');
  write('conta.ts', 'x\n');
  await app.page.keyboard.press('Control+KeyS');
  await page.getByRole('button', { name: 'Salvar por cima' }).click();
  await app.until(`${pane('dirty')} === false`);
  // Saving over the change puts the whole text of the editor on disk, and the x written from
  // outside is gone.
  assert.equal(disk('conta.ts'), '// outra\nexport const saldo = 3;\n');
});

test('another file waits for the answer about an unsaved edit', async () => {
  await open('conta.ts');
  await type('a');
  // While a file is open, a single click on another row is enough to ask for that file.
  await row('notas.md').click();
  await answer('cancel');
  assert.equal(await app.run(pane('fileName')), 'conta.ts');
  await row('notas.md').click();
  await answer('save');
  await app.until(`${pane('fileName')} === 'notas.md'`);
  // The a was typed in front of the comment line saved by the test before.
  assert.match(disk('conta.ts'), /^a\/\/ outra/);
});

test('a page that is lost comes back with the unsaved edit', async () => {
  await open('notas.md');
  await type('rascunho ');
  // The reload may come only after the edit has been kept outside the page, or there would be
  // nothing to bring back.
  await expect.poll(() => app.keptEdits(join(project, 'notas.md'))).toContain('rascunho ');
  // The reload can destroy the page before the call returns, and that error is expected.
  await (await viewer()).evaluate('location.reload()').catch(() => {});
  // A count tells the second start from the first, where a plain flag could still be set from
  // before the reload.
  await app.until(`${pane('readies')} === 2`);
  await expect.poll(lines).toEqual(['rascunho # Notas', '']);
  await app.until(pane('dirty'));
  // The new page has to be given the keyboard before the save shortcut can reach it.
  await (await viewer()).locator('.cm-content:visible').click();
  await app.page.keyboard.press('Control+KeyS');
  await app.until(`${pane('dirty')} === false`);
  assert.equal(disk('notas.md'), 'rascunho # Notas\n');
});

test('the space bar shows the chosen files over the window', async () => {
  write(
    'foto.svg',
    '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40"><circle cx="20" cy="20" r="9"/></svg>',
  );
  // The picture was only just written, and its row appears once the tree has noticed it.
  await row('foto.svg').waitFor();
  await row('notas.md').click();
  await row('foto.svg').click({ modifiers: ['Control'] });
  await app.page.keyboard.press('Space');
  // The picture is shown first although notas.md was clicked before it, and the right arrow leads
  // on to the text.
  await app.until(`__kest.quickLook()?.name === 'foto.svg' && __kest.quickLook().kind === 'image'`);
  await app.page.keyboard.press('ArrowRight');
  await app.page.getByText('rascunho # Notas').waitFor();
  await app.page.keyboard.press('Space');
  await app.until('__kest.quickLook() === null');
  await app.page.keyboard.press('Space');
  await app.until('__kest.quickLook()');
  await app.page.keyboard.press('Control+Shift+KeyP'); // it would open behind them
  // The typed text has a space in it: it must go into the palette and not open the preview again.
  await app.page.keyboard.type('a b');
  assert.equal(await app.page.locator('.palette-input').first().inputValue(), 'a b');
  assert.equal(await app.run('__kest.quickLook()'), null);
  await app.page.keyboard.press('Escape');
});

// Each line takes 6 bytes. The first log has 1,500,003 and is shown to its last word; the second
// has 2,400,000, more than the 2 MB limit, and ends with a notice.
test.each([
  ['diário.log', `${'linha\n'.repeat(250_000)}fim`, 'text', /fim$/],
  ['enorme.log', 'linha\n'.repeat(400_000), 'text', /O arquivo continua: aqui estão os primeiros 2 MB\.$/],
  ['vazio.log', '', 'text', /^$/],
  ['foto.tif', 'II*', 'other', /Sem visualização\.$/],
])('looked at, %s shows as what it is', async (name, text, kind, end) => {
  write(name, text);
  await row(name).click();
  await app.page.keyboard.press('Space');
  await app.until(`__kest.quickLook()?.name === '${name}' && __kest.quickLook().kind === '${kind}'`);
  const shown = () => app.page.locator('.ql-body').evaluate((body) => (body.firstChild ? body.textContent : null));
  // An empty body counts as nada, so the empty file passes only once an element is really shown
  // for it. Only the last 100 characters are compared, as some texts are very long.
  await expect.poll(async () => ((await shown()) ?? 'nada')?.slice(-100)).toMatch(end);
  await app.page.keyboard.press('Escape');
});

test('a question about marked lines reaches the agent', async () => {
  const frame = { x: 1300, y: 0, w: 600, h: 400 };
  const target = { kind: 'local' } as const;
  const [agent] = await app.send(workspace, [
    { kind: 'createTerminal', frame, target, title: 'Ajuda', agent: 'claude' },
  ]);
  const heard = `__kest.terminal('${agent}')?.lines.join('')`;
  // The agent has to be up before the question is sent, and its first output shows that.
  await app.until(`${heard}?.includes('[claude new')`);
  await open('conta.ts');
  const page = await viewer();
  // A click on the line number marks the whole line, and the button then speaks of one line.
  await page.locator('.cm-lineNumbers .cm-gutterElement:text-is("2")').click();
  await page.getByRole('button', { name: 'Perguntar sobre 1 linha' }).click();
  await app.page.keyboard.type('por que isto?');
  await app.page.keyboard.press('Enter');
  await page.getByText('Enviado para Ajuda').waitFor();
  // The agent gets the path, the line number and the question in one piece, so the 2 is the number
  // clicked above.
  await app.until(`${heard}.includes('/loja/conta.ts:2: por que isto?')`);
});

test('leaving the app asks about unsaved edits', async () => {
  alias = await trustServer(app, settingsOf(agentHome.server)); // the window reads the servers when it begins
  await open('notas.md');
  await type('fim ');
  await app.page.keyboard.press('Control+Shift+KeyQ');
  await answer('cancel');
  assert.equal(await app.run(pane('dirty')), true);
  // Leaving cannot end before the question is answered, so awaiting it here would block the test
  // for good.
  const leaving = app.quit();
  await answer('save');
  await leaving;
  assert.equal(disk('notas.md'), 'fim rascunho # Notas\n');

  await app.again();
  // The window opens again with the same file in the pane, and its text has the edit saved on the
  // way out.
  await app.until(`${pane('fileName')} === 'notas.md'`);
  await expect.poll(lines).toContain('fim rascunho # Notas');
});

test('files of a server are edited and looked at as those of this computer', async () => {
  const frame = { x: 0, y: 700, w: 340, h: 500 };
  const target = { kind: 'host', alias } as const;
  const made = await app.send(workspace, [{ kind: 'createFileTree', frame, target, root: project }]);
  tree = made[0]!;
  await app.run(`__kest.setCam({ x: 290, y: -600, zoom: 1 })`);
  await app.until(`__kest.tree('${tree}')?.names.includes('conta.ts')`);
  // Both trees now list conta.ts, so the row is looked for inside the card of the server's tree.
  const far = app.page.locator(`.card[data-id="${tree}"] .ft-row`, { hasText: 'conta.ts' });
  await far.click();
  await app.page.keyboard.press('Space');
  await app.page.locator('.ql-body', { hasText: '// outra' }).waitFor();
  const copies = () => readdirSync(join(agentHome.path, '.cache/kestrun-desktop/previews'));
  // A file of a server is copied here to be looked at. There is one copy while the preview is open
  // and none once it is closed.
  expect(copies()).toHaveLength(1);
  await app.page.keyboard.press('Escape');
  await expect.poll(copies).toEqual([]);

  await far.dblclick();
  await app.until(`${pane('editing.version')} && ${pane('shows')} > 0`);
  // The local tree still has its own viewer, which the usual helper would find first. The frame of
  // the pane just opened is the last one.
  const page = app.page.frames().findLast((one) => one.url().includes('//viewer.'))!;
  await page.getByRole('radio', { name: 'Arquivo' }).click();
  await page.locator('.cm-content:visible').click();
  await app.page.keyboard.press('Control+Home');
  await app.page.keyboard.type('// longe\n');
  await app.page.keyboard.press('Control+KeyS');
  await app.until(`${pane('editing.saves')} === 1 && ${pane('dirty')} === false`);
  // The server reads the same folder as this computer, so the save can be checked directly on the
  // disk.
  assert.match(disk('conta.ts'), /^\/\/ longe\n/);
});
