/*
 * Drives one real window with mouse and keys to put files, notes, arrows, shapes and written texts
 * on the canvas, then reads the result from the page's view of the workspace. The tests share one
 * app and one workspace and depend on their order: the picture of the first is the target of an
 * arrow in the third, and the texts left by one test are counted by another. The later tests end
 * the window, the engine or the main process while a text is being written, and check which words
 * are there afterwards.
 */
import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Node } from '../../src/shared/workspace.ts';
import { WholeApp } from './whole-app.ts';

// Files, texts and shapes on the canvas, in the real window and with the real engine.

let app: WholeApp;
let workspace: string;
beforeAll(async () => {
  app = await WholeApp.start();
  workspace = await app.firstWorkspace('Loja');
  // With a fixed camera the literal window points used below, such as 900, 620, meet the same spot
  // of the canvas each time.
  await app.run('__kest.setCam({ x: 300, y: 100, zoom: 1 })');
});
// The question mark matters when the start itself failed: app is then still undefined, and the
// first error stays the one that is reported.
afterAll(() => app?.stop());

/**
 * Sees just the nodes of the workspace that is open, since it reads the page's current view.
 */
const nodes = (kind: string) => app.run<Node[]>(`__kest.view().nodes.filter(({ kind }) => kind === '${kind}')`);

/** Drags the mouse between two points of the window. */
async function drag(from: [number, number], to: [number, number]): Promise<void> {
  await app.page.mouse.move(...from);
  await app.page.mouse.down();
  // Moves in five steps, so the page gets pointer moves on the way as from a hand, not one leap.
  await app.page.mouse.move(...to, { steps: 5 });
  await app.page.mouse.up();
}

test('a picture becomes a card that shows it', async () => {
  const path = join(app.folder, 'ponto.svg');
  writeFileSync(
    path,
    '<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><rect width="9" height="9"/></svg>',
  );
  await app.send(workspace, [{ kind: 'addFiles', at: { x: 300, y: 600 }, paths: [path] }]);
  await app.until(`__kest.cards().some(({ title }) => title === 'ponto.svg')`);
  // 300 is the width written in the SVG itself, so this holds once the picture has been read, not
  // merely once its card exists.
  await app.until(`__kest.boardInfo().files[0]?.image?.width === 300`);
});

test('a film that cannot be played says so, and its card takes the double click that opens it', async () => {
  const path = join(app.folder, 'quebrado.mp4');
  // Plain letters under the name of a film: the file exists, but no player can decode it.
  writeFileSync(path, 'nada');
  await app.send(workspace, [{ kind: 'addFiles', at: { x: 300, y: 900 }, paths: [path] }]);
  // Until the notice of the broken film appears the expression is undefined, so until goes on
  // waiting. A hidden shield lets the double click reach what lies under it.
  await app.until(`document.querySelector('.file-broken')?.closest('.card').querySelector('.shield').hidden`);
  const { id } = await app.card('quebrado.mp4');
  await app.send(workspace, [{ kind: 'deleteNodes', nodes: [id] }]);
});

test('an arrow pulled from card to card sticks to both and follows them', async () => {
  const target = { kind: 'local' } as const;
  await app.send(workspace, [
    { kind: 'createNote', frame: { x: 0, y: 0, w: 240, h: 200 }, text: 'de' },
    { kind: 'createTerminal', frame: { x: 500, y: 0, w: 300, h: 200 }, target, title: 'para', agent: null },
  ]);
  await app.until(`__kest.cards().some(({ title }) => title === 'para')`);
  // The note was given no title, so it is found by the width it was created with.
  const from = (await app.cards()).find(({ frame }) => frame.w === 240)!;
  const to = await app.card('para');
  await app.page.locator('#tool-arrow').click();
  // Both points lie inside the cards, 120 from the note's corner and 60 and 120 from the
  // terminal's, so each end has a card to stick to.
  await drag([from.screen.x + 120, from.screen.y + 120], [to.screen.x + 60, to.screen.y + 120]);
  await app.until(`__kest.view().nodes.some(({ drawing }) => drawing)`);
  const [arrow] = await nodes('drawing');
  assert.deepEqual([arrow!.drawing!.start?.node, arrow!.drawing!.end?.node], [from.id, to.id]);
  // Takes the card 15 below its upper edge and moves it down by 200. The arrow must grow by more
  // than 100, which leaves room for its end to settle elsewhere on the card's edge.
  await drag([to.screen.x + 40, to.screen.y + 15], [to.screen.x + 40, to.screen.y + 215]);
  await app.until(`__kest.view().nodes.find(({ drawing }) => drawing).frame.h > ${arrow!.frame.h + 100}`);

  await app.run(`__kest.select(['${arrow!.id}'])`);
  // The last handle is the end of the arrow, not its start; 5 pixels inward from its corner the
  // pointer surely grips it.
  const end = (await app.page.locator('.selected .arrow-end').last().boundingBox())!;
  const picture = await app.card('ponto.svg');
  await drag([end.x + 5, end.y + 5], [picture.screen.x + 80, picture.screen.y + 100]);
  await app.until(`__kest.view().nodes.find(({ drawing }) => drawing).drawing.end?.node === '${picture.id}'`);
});

test('a shape takes a text and a colour; a written text keeps its size, an empty one goes again', async () => {
  const { keyboard, mouse } = app.page;
  await app.page.locator('#tool-rectangle').click();
  await drag([620, 420], [780, 500]);
  await app.until(`__kest.view().nodes.some(({ drawing }) => drawing?.shape === 'rectangle')`);
  // 700, 460 is the middle of the rectangle drawn from 620, 420 to 780, 500.
  await mouse.dblclick(700, 460);
  await keyboard.type('API');
  await keyboard.press('Escape');
  await app.page.locator('#boardbar [name=color]').click();
  await app.page.getByRole('menuitem', { name: 'Azul' }).click();
  await app.until(`__kest.view().nodes.some(({ drawing }) => drawing?.text === 'API' && drawing.color === 'blue')`);

  // The second round types nothing at the same place: its text must vanish and leave Pedidos
  // alone.
  for (const text of ['Pedidos', '']) {
    await app.page.locator('#tool-text').click();
    await mouse.click(900, 620);
    await app.page.locator('.board-editor').waitFor();
    await keyboard.type(text);
    await keyboard.press('Escape');
    await app.page.locator('.board-editor').waitFor({ state: 'detached' });
    // "every" is also true of an empty list; that Pedidos is still there is shown by the frame
    // read after the loop.
    await app.until(`__kest.view().nodes.filter(({ text }) => text).every(({ text }) => text.text === 'Pedidos')`);
  }
  const [text] = await nodes('text');
  assert.ok(text!.frame.w > 60 && text!.frame.h > 20);

  // Clears the texts and shapes away, because the next test compares the complete list of texts.
  const shapes = [...(await nodes('text')), ...(await nodes('drawing'))].map(({ id }) => id);
  await app.run(`__kest.select(${JSON.stringify(shapes)})`);
  await app.page.locator('#viewport').focus();
  await keyboard.press('Delete');
  await app.until(`__kest.view().nodes.every(({ text, drawing }) => !text && !drawing)`);
});

test('a text is kept from its first letter, also when its workspace, the window or the engine goes meanwhile', async () => {
  const other = await app.workspace('Outra');
  const write = async (text: string) => {
    const { page } = app;
    await page.locator('#tool-text').click();
    await page.mouse.click(900, 620);
    await page.keyboard.type(text); // however late the engine answers
    // Waits for the whole text in the editor, so the letters typed before it opened are proved to
    // have arrived too.
    await page.locator('.board-editor', { hasText: text }).waitFor();
  };
  const written = async () => (await nodes('text')).map(({ text }) => text!.text);
  await write('um');
  // The workspace is left with the editor still open; nothing has ended the writing before.
  await app.run(`__kest.open('${other}')`);
  await app.until(`__kest.current().id === '${other}' && !document.querySelector('.board-editor')`);
  await app.run(`__kest.open('${workspace}')`);
  await app.until(`__kest.current().id === '${workspace}'`);
  assert.deepEqual(await written(), ['um']);

  await write('dois');
  await app.quit();
  await app.again();
  await app.until(`__kest.current()?.id === '${workspace}'`);
  assert.deepEqual(await written(), ['um', 'dois']);

  await write('três');
  // The order is the point: the engine dies, the page notices, and only then does Escape end the
  // text, at a time when no engine can take it.
  process.kill(app.enginePid, 'SIGKILL');
  await app.until(`__kest.status !== 'ready'`);
  await app.page.keyboard.press('Escape');
  await app.until(`__kest.status === 'ready'`);
  // Polled, because the text may reach the new engine some time after the status is ready again.
  await expect.poll(written).toEqual(['um', 'dois', 'três']);
});

test('undo takes back what was just drawn, and none of the words written before', async () => {
  const { keyboard } = app.page;
  // Counted beforehand, since arrows of earlier tests may still be there.
  const drawings = (await nodes('drawing')).length;
  await keyboard.press('Control+Shift+Space');
  await keyboard.press('KeyD');
  // The new note has the keyboard once its editor is the active element; letters typed earlier
  // could go elsewhere.
  await app.until(`document.activeElement?.closest('.cm-editor')`);
  await keyboard.type('fica');
  const written = `__kest.cards().some(({ id }) => __kest.note(id)?.text === 'fica')`;
  await app.until(written);
  const { screen } = await app.card('');
  await app.page.locator('#tool-arrow').click();
  await drag([screen.x + 100, screen.y + 150], [screen.x + 100, screen.y + 350]);
  await app.until(`__kest.view().nodes.filter(({ drawing }) => drawing).length === ${drawings + 1}`);
  await keyboard.press('Control+KeyZ');
  // Both conditions are asked together: the arrow is gone and the note still reads "fica".
  await app.until(`__kest.view().nodes.filter(({ drawing }) => drawing).length === ${drawings} && ${written}`);

  await app.page.locator('#tool-select').focus();
  await keyboard.press('Control+KeyZ'); // from a button outside the canvas, the browser would undo the last typing
  assert.equal(await app.run(written), true);
});

test('a text that is deleted while it is written comes back with all of its words', async () => {
  const { keyboard, mouse } = app.page;
  await app.page.locator('#tool-text').click();
  await mouse.click(900, 620);
  await app.page.locator('.board-editor').waitFor();
  await keyboard.type('Comprar pão');
  // The text being written is a node already, so it is part of this count and closing it gives one
  // less.
  const count = (await nodes('text')).length;
  await keyboard.press('Control+Shift+KeyW');
  await app.until(`__kest.view().nodes.filter(({ text }) => text).length === ${count - 1}`);
  await app.page.locator('#viewport').focus();
  await keyboard.press('Control+KeyZ');
  await app.until(`__kest.view().nodes.some(({ text }) => text?.text === 'Comprar pão')`);
});

test.each(['main process', 'browser'])('what is being written when the %s is killed is there again', async (killed) => {
  const text = `no meio da frase: ${killed}`;
  await app.page.locator('#tool-text').click();
  // The two rounds share a canvas, so they write at different heights, 720 and 780; otherwise the
  // second click could land on the first text.
  await app.page.mouse.click(900, killed === 'browser' ? 780 : 720);
  await app.page.keyboard.type(text);
  // The kill must wait until the text is remembered outside the page, for that copy is what brings
  // it back.
  await expect.poll(() => app.rememberedTexts()).toContain(text);
  if (killed === 'browser') await app.loseWindow('browser');
  else {
    await app.end('SIGKILL');
    await app.again();
  }
  // The view may not exist yet in a window that has just returned, hence the question mark.
  await app.until(`__kest.view()?.nodes.some(({ text }) => text?.text === '${text}')`);
});

test('who quits leaves no older text behind, which the next start would write over what came after it', async () => {
  await app.page.locator('#tool-text').click();
  await app.page.mouse.click(900, 620);
  await app.page.keyboard.type('doi');
  // The shorter text has to be remembered first, so that there is something old which the flush
  // must clear.
  await expect.poll(() => app.rememberedTexts()).toContain('doi');
  await app.page.keyboard.type('s');
  await app.run('__kestFlushDraws()'); // the main process has it done
  expect(await app.rememberedTexts()).toBe('');
});
