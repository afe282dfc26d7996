/*
 * Drives one running app through its page and reads its state back through the __kest object of
 * the window. The setup puts three files in one folder and opens that folder in two trees, one
 * local and one through a host, next to a terminal with an agent. The tests share these cards and
 * build on each other in order: files dragged out in the second test are the cards that the third
 * and fourth find by title. What is saved is read from the disk by Node, not asked of the editor.
 */
import assert from 'node:assert/strict';
import { readFileSync, renameSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { AgentHome } from '../agent-home.ts';
import { settingsOf, trustServer } from '../ssh-server.ts';
import { WholeApp } from './whole-app.ts';

// Files go from trees to an agent's chat and onto the canvas, where PDFs show and texts are edited.

const agentHome = new AgentHome();
const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
/** Readers find the objects of a PDF without its table. */
const PDF = `%PDF-1.4
1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj
2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj
3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 420 1200] >> endobj
trailer << /Root 1 0 R >>
%%EOF`;

let app: WholeApp;
let workspace: string;
let here: string;
let there: string;
let agent: string;

// The files come first so that both trees can list them, and the app must run before a server can
// be trusted in it. The ids below are made after the restart.
beforeAll(async () => {
  await agentHome.open();
  const folder = join(agentHome.path, 'loja');
  writeFileSync(join(folder, 'ponto.png'), Buffer.from(PIXEL, 'base64'));
  writeFileSync(join(folder, 'lista da loja.md'), 'pão\nleite\n');
  writeFileSync(join(folder, 'contrato.pdf'), PDF);
  app = await WholeApp.start({ env: agentHome.env });
  workspace = await app.firstWorkspace('Loja');
  const host = { kind: 'host', alias: await trustServer(app, settingsOf(agentHome.server)) } as const;
  await app.quit(); // the window reads the servers when it begins
  await app.again();
  const target = { kind: 'local' } as const;
  // Ids come back in the order of the commands, so the names on the left must keep that order.
  // Both trees have the same root path, which the host reads as its own folder.
  [here = '', there = '', agent = ''] = await app.send(workspace, [
    { kind: 'createFileTree', frame: { x: 0, y: 0, w: 320, h: 340 }, target, root: folder },
    { kind: 'createFileTree', frame: { x: 0, y: 360, w: 320, h: 340 }, target: host, root: folder },
    {
      ...{ kind: 'createTerminal', frame: { x: 340, y: 0, w: 500, h: 400 }, target },
      ...{ title: 'Menu', agent: 'claude', directory: folder },
    },
  ]);
  await app.run(`__kest.setCam({ x: 270, y: 70, zoom: 1 })`);
  // Rows can be dragged only once they are listed, and the tree on the host may take longer than
  // the local one.
  for (const tree of [here, there]) await app.until(`__kest.tree('${tree}')?.names.length === 3`);
  await app.until(`__kest.terminal('${agent}')?.state === 'live'`);
});

afterAll(async () => {
  // The app is undefined when the setup failed before it started, and the home must still be
  // disposed of then.
  await app?.stop();
  await agentHome.dispose();
});

const card = (id: string): Locator => app.page.locator(`.card[data-id="${id}"]`);

/** Drags the rows out of a tree, to a point of the window. */
async function drag(tree: string, names: readonly string[], x: number, y: number): Promise<void> {
  const row = (name: string) => card(tree).locator('.ft-row', { hasText: name });
  // The plain click on the first row starts a new choice, and the Control clicks add the others to
  // it.
  for (const [index, name] of names.entries()) await row(name).click(index > 0 ? { modifiers: ['Control'] } : {});
  const { mouse } = app.page;
  // The pointer still rests on the row clicked last, so the press takes hold of the whole choice
  // there.
  await mouse.down();
  // Small steps make the page see a drag: four moves end 20 pixels left of the target, and four
  // more end on it.
  await mouse.move(x - 20, y, { steps: 4 });
  await mouse.move(x, y, { steps: 4 });
  await mouse.up();
}

test('a chat takes pictures from a tree, and the paths of other files; those of a server are copied first', async () => {
  await app.run(`__kest.focusCard('${agent}')`);
  await app.page.keyboard.press('Control+Shift+KeyJ');
  await app.until(`__kest.chat('${agent}')?.ready`);
  const { x, y, w, h } = (await app.card('Menu')).screen;
  const chat = app.page.frameLocator('iframe.chat-frame');
  const written = () => chat.locator('#input').inputValue();
  await drag(here, ['ponto.png', 'lista da loja.md'], x + w / 2, y + h / 2);
  // The picture becomes an attachment and leaves no path in the input. The other path is in quotes
  // because its name has spaces, and the space after it parts it from what comes next.
  await expect.poll(written).toBe(`"${agentHome.path}/loja/lista da loja.md" `);
  expect(await chat.locator('.attachment').count()).toBe(1);
  await drag(there, ['lista da loja.md'], x + w / 2, y + h / 2);
  // The pattern is tied to the end only, since the path of the first drop may still stand before
  // this one. Eight hex digits in front of the name show that it is a copy.
  await expect.poll(written).toMatch(/\/dropped\/[\da-f]{8}-lista da loja\.md" $/);
});

test('files of a server become cards; the first click on a resting PDF or text reaches it', async () => {
  await app.run(`__kest.setCam({ x: 270, y: 70, zoom: 0.6 })`);
  await drag(there, ['contrato.pdf', 'lista da loja.md'], 1100, 500);
  await app.until(`__kest.cards().some(({ title }) => title === 'lista da loja.md')`);
  await app.until(`document.activeElement.id === 'viewport'`); // Delete is for the new cards, not for their files
  const pdf = await app.card('contrato.pdf');
  const text = await app.card('lista da loja.md');
  // The cast lets these plain objects pass as commands of the type that send expects.
  const move = (node: string, frame: object) => ({ kind: 'moveNodes', moves: [{ node, frame }] }) as never;
  await app.send(workspace, [
    move(pdf.id, { x: 0, y: 1000, w: 400, h: 500 }),
    move(text.id, { x: 420, y: 1000, w: 640, h: 460 }),
    { kind: 'setFileView', node: text.id, editor: true },
  ]);
  // With nothing selected both cards are at rest, which the clicks below depend on. The camera
  // moves by -900, so cards at y 1000 come to about y 100 in the window.
  await app.run(`(__kest.select([]), __kest.setCam({ x: 290, y: -900, zoom: 1 }))`);
  await app.until(`__kest.boardInfo().files.some(({ pdf }) => pdf?.drawn === 1)`);
  await card(pdf.id).locator('.shield').click();
  await app.until(`document.activeElement.className === 'pdf-view'`);

  const line = card(text.id).frameLocator('iframe').locator('.cm-line', { hasText: 'leite' });
  const { x, y, width } = (await line.boundingBox())!;
  // The line is wider than its text, so a click 5 pixels from its right edge puts the cursor after
  // the last letter.
  await app.page.mouse.click(x + width - 5, y + 5);
  await app.until(`document.activeElement.matches('.viewer-frame')`);
  // A script has to run inside the framed page to read its selection, so the frame itself is
  // needed here and not just a locator.
  const viewer = await (await card(text.id).locator('iframe').elementHandle())!.contentFrame();
  // Gives false or undefined until the selection is in the text node of this line, then the
  // offset. The poll goes on until that is 5, the length of leite.
  const cursor = `getSelection().anchorNode?.data === 'leite' && getSelection().anchorOffset`;
  await expect.poll(() => viewer!.evaluate(cursor)).toBe(5); // the click itself comes after the press
  await app.page.keyboard.type(' e ovos');
  await expect.poll(() => line.textContent()).toBe('leite e ovos');
});

test('a text in its card is saved in the engine’s copy, and is asked about before its card goes', async () => {
  const { id } = await app.card('lista da loja.md');
  const copy = await app.ask<{ path: string }>('attachments.locate', { workspace, node: id });
  // No click comes first: the editor still has the keyboard from the test before.
  await app.page.keyboard.press('Control+KeyS');
  await expect.poll(() => readFileSync(copy.path, 'utf8')).toBe('pão\nleite e ovos\n');
  // The size is in bytes: pão and its line end take 5, as ã takes two in UTF-8, and leite e ovos
  // with its line end takes 13.
  await expect.poll(() => app.run(`__kest.fileNode('${id}').file.size`)).toBe(18);
  await app.page.keyboard.type(', 12');
  await card(id).getByLabel('Não salvo').waitFor();
  await app.cardMenu('lista da loja.md', 'Ver como arquivo');
  const answer = (button: string) => app.page.locator(`.sheet[data-sheet=unsaved] [name=${button}]`).click();
  await answer('cancel');
  // Cancelling keeps the editor and its unsaved text, so the same menu entry can ask again below.
  assert.equal(await app.run(`__kest.fileNode('${id}').editor`), true);
  await app.cardMenu('lista da loja.md', 'Ver como arquivo');
  await answer('save');
  await app.until(`__kest.fileNode('${id}').editor === false`);
  assert.equal(readFileSync(copy.path, 'utf8'), 'pão\nleite e ovos, 12\n');
});

test('a file card is sent to a terminal: its path is typed there', async () => {
  const [shell = ''] = await app.send(workspace, [
    {
      ...{ kind: 'createTerminal', frame: { x: 1100, y: 1000, w: 600, h: 400 }, target: { kind: 'local' } },
      ...{ title: 'Shell', agent: null },
    } as never,
  ]);
  await app.until(`__kest.terminal('${shell}')?.lines.join('').includes('pronto>')`);
  await app.cardMenu('contrato.pdf', 'Enviar para', 'Shell');
  // The dash tells the copy from the source, where a slash stands before contrato.pdf. Lines are
  // joined without a separator so that a path broken at the terminal's edge still matches.
  await app.until(`__kest.terminal('${shell}').lines.join('').includes('-contrato.pdf')`);
});

test('a large file stays where it is: its card says when it is gone, and finds it again', async () => {
  const film = join(agentHome.path, 'loja/filme.mp4');
  writeFileSync(film, '');
  // Growing an empty file gives it 1.5 billion bytes without writing them one by one, which keeps
  // the test fast.
  truncateSync(film, 1_500_000_000);
  await app.send(workspace, [{ kind: 'addFiles', at: { x: 0, y: 3000 }, paths: [film] }]);
  await app.until(`__kest.cards().some(({ title }) => title === 'filme.mp4')`);
  await app.run(`__kest.setCam({ x: 700, y: -2600, zoom: 1 })`);
  const view = card((await app.card('filme.mp4')).id).locator('.file-view');
  await view.getByText('Não dá para mostrar aqui').waitFor(); // it is no film
  // The file is renamed, not deleted, so that the same path can be filled again below. Each double
  // click makes the card look once more.
  renameSync(film, `${film}.old`);
  await view.dblclick();
  await view.getByText(`O arquivo não está mais em ${film}.`).waitFor();
  renameSync(`${film}.old`, film);
  await view.dblclick();
  await view.getByText('Não dá para mostrar aqui').waitFor();
});
