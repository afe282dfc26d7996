/*
 * Drives whiteboard cards in one app and one workspace that are started once, so the tests run in
 * order and leave their cards behind for the next. Strokes go in as real keys and mouse moves,
 * placed with the page position that `__kest.draw` reports. Results are read back from the other
 * end, through `draw.load`, so a passing check means the stroke has travelled from the window to
 * storage. Several tests stop or kill the engine by its process id in between, to see which side
 * still holds the drawing.
 */
import { execFile } from 'node:child_process';
import { createHmac } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { kill } from 'node:process';
import { promisify } from 'node:util';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LoadedDrawing, ShortElement } from '../../src/shared/drawings.ts';
import { PATIENCE } from '../patience.ts';
import { WholeApp } from './whole-app.ts';

// Drawing by hand and by agents, in the real window and with the real engine.

let app: WholeApp;
let workspace: string;
beforeAll(async () => {
  app = await WholeApp.start();
  workspace = await app.firstWorkspace('Loja');
  // The last test reads counters from this hub, and no test begins before it is there.
  await app.until('__kest.drawHub()');
});
afterAll(() => app?.stop());

/**
 * The same order of sides is used for what is drawn and what `stored` returns, so the two can be
 * compared index by index.
 */
type Box = readonly [x: number, y: number, w: number, h: number];

/** The drawing in the middle of the view, with the keyboard. */
async function shown(id: string, zoom = 1): Promise<void> {
  // The card has to be known to the window first, since the lookup below takes its frame without a
  // check.
  await app.until(`__kest.cards().some((card) => card.id === '${id}')`);
  const { frame } = (await app.cards()).find((card) => card.id === id)!;
  // Read before the view moves: taken afterwards, the count could already include this move, and
  // the wait below would never end.
  const settles = await app.run<number>('__kest.settles()');
  await app.run(`__kest.centerOn(${frame.x + frame.w / 2}, ${frame.y + frame.h / 2}, ${zoom})`);
  await app.until(`__kest.settles() > ${settles}`); // until then the card may stand a pixel aside
  await app.until(`__kest.draw('${id}')?.loaded`, 60);
  // The keyboard comes last, once the drawing has loaded, so that the tool keys pressed next reach
  // it.
  await app.run(`__kest.focusCard('${id}')`);
}

/**
 * Returns only after `shown`, so a caller can press keys at once. The default frame is centred at
 * 520, 400.
 */
async function newDrawing(frame = { x: 100, y: 100, w: 840, h: 600 }): Promise<string> {
  const [id] = await app.send(workspace, [{ kind: 'createDrawCard', frame }]);
  await shown(id!);
  return id!;
}

/** Draws with one of the whiteboard's own tools; the box is one of the page, whatever the canvas makes of it. */
async function draw(id: string, key: string, [x, y, w, h]: Box): Promise<void> {
  const { page } = await app.run<{ page: Record<'x' | 'y' | 'w' | 'cssW', number> }>(`__kest.draw('${id}')`);
  // Window pixels for one page pixel. With a page 800 wide in its own pixels and 400 in the
  // window, k is 0.5, and a box that begins at x 320 is pressed 160 window pixels right of the
  // page's edge.
  const k = page.w / page.cssW;
  const { keyboard, mouse } = app.page;
  await keyboard.press(key);
  await mouse.move(page.x + x * k, page.y + y * k);
  await mouse.down();
  // Passing through the middle gives the drag a step before its end. For a box without size all
  // the moves hit one point, which makes the stroke a plain click, as the text tool wants it.
  await mouse.move(page.x + (x + w / 2) * k, page.y + (y + h / 2) * k);
  await mouse.move(page.x + (x + w) * k, page.y + (y + h) * k);
  await mouse.up();
}

const scene = async (id: string) => (await app.ask<LoadedDrawing>('draw.load', { workspace, node: id })).scene;

async function stored(id: string): Promise<Box[]> {
  // Removed elements stay in the scene with a mark, so they are left out here. A drawing without a
  // scene counts as empty.
  const drawn = ((await scene(id))?.elements ?? []).filter(({ isDeleted }) => !isDeleted);
  return drawn.map(
    ({ height, width, x, y }) => [x, y, width, height].map((value) => Math.round(Number(value))) as never,
  );
}

test('what is drawn lies under the pointer at every zoom of the canvas', async () => {
  const id = await newDrawing();
  const boxes: Box[] = [
    [300, 120, 200, 100],
    [320, 150, 100, 60],
    [340, 170, 90, 50],
  ];
  // The index picks the box and also tells how many boxes are stored: at index 1 the zoom is 0.5,
  // the box begins at 320, 150, and two must be there afterwards.
  for (const [index, zoom] of [1, 0.5, 2].entries()) {
    await shown(id, zoom);
    await draw(id, 'Digit2', boxes[index]!);
    await expect.poll(async () => (await stored(id)).length).toBe(index + 1);
    // Difference for each side: 321, 150, 99, 60 against 320, 150, 100, 60 gives 1, 0, 1, 0, which
    // still passes. It relies on new elements being stored last.
    const off = (await stored(id))[index]!.map((value, side) => Math.abs(value - boxes[index]![side]!));
    expect(Math.max(...off), `at zoom ${zoom}`).toBeLessThanOrEqual(1); // half a pixel of the window is one of the page
  }
  expect(await app.run('__kest.cspViolations()')).toEqual([]);
});

test('the whiteboard is in Portuguese where its component only has English', async () => {
  const id = await newDrawing();
  await app.page.keyboard.press('KeyA');
  // The whiteboard lives in a frame of its own, which a locator on the outer page would not look
  // into.
  const page = app.page.frameLocator(`.card[data-id="${id}"] iframe`);
  await expect.poll(() => page.getByText('Tipo de seta').count()).toBeGreaterThan(0);
});

test('a text that is written without a pause is stored meanwhile', async () => {
  const id = await newDrawing();
  await app.page.keyboard.press('Digit8');
  await app.page.mouse.click(700, 300);
  const kept = async () => String((await scene(id))?.elements[0]?.text ?? '').length;
  // Each round types ten characters with 20 ms between them, so the text hardly rests. The loop
  // ends when ten have been stored, though the writing was never finished, and fails once PATIENCE
  // has run out.
  for (const end = performance.now() + PATIENCE; (await kept()) < 10;) {
    expect(performance.now()).toBeLessThan(end);
    await app.page.keyboard.type('sem pausa ', { delay: 20 });
  }
});

test('nothing is lost when the card goes, the workspace changes or the window closes right after a stroke', async () => {
  const id = await newDrawing();
  await app.page.keyboard.press('Digit8'); // a text is not handed over before it has rested
  await app.page.mouse.click(700, 300);
  await app.page.keyboard.type('Olá');
  await app.send(workspace, [{ kind: 'deleteNodes', nodes: [id] }]);
  await app.until(`__kest.draw('${id}') === null`);
  // The drawing can still be loaded by its id after its card is gone, and the undo below brings
  // the card back to it.
  await expect.poll(async () => (await scene(id))?.elements.map((element) => element.text)).toEqual(['Olá']);
  await app.send(workspace, [{ kind: 'undo' }]);
  await shown(id);
  expect(await stored(id)).toHaveLength(1);

  await draw(id, 'Digit2', [300, 200, 100, 50]);
  const other = await app.workspace('Outro');
  await app.run(`__kest.open('${other}')`);
  // The text from before and this rectangle. The drawing is read while another workspace is open.
  await expect.poll(() => stored(id)).toHaveLength(2);
  await app.run(`__kest.open('${workspace}')`);
  await app.until(`__kest.current()?.id === '${workspace}'`);
  await shown(id);

  await draw(id, 'Digit2', [300, 280, 100, 50]);
  await app.quit();
  await app.again();
  await expect.poll(() => stored(id)).toHaveLength(3);

  await shown(id);
  const { enginePid } = app;
  // A stopped process stays alive but answers nothing, so this stroke cannot be stored before the
  // app quits.
  kill(enginePid, 'SIGSTOP');
  await draw(id, 'Digit2', [300, 360, 100, 50]);
  // The window itself must hold all four before it is closed, or the test would only show that a
  // stroke never arrived.
  await app.until(`__kest.draw('${id}').count === 4`);
  await app.quit();
  // Killed without ever going on, so the fourth element has to reach the next engine from what the
  // app kept elsewhere.
  kill(enginePid, 'SIGKILL');
  await app.again();
  await shown(id);
  await expect.poll(() => stored(id)).toHaveLength(4);
});

test('what is drawn before the drawing has come stays', async () => {
  const frame = { x: 20_000, y: 0, w: 840, h: 600 }; // out of sight, where no page loads
  const [id] = await app.send(workspace, [{ kind: 'createDrawCard', frame }]);
  // Waits for the card only; `shown` would bring it into view and load it too early.
  await app.until(`__kest.cards().some((card) => card.id === '${id}')`);
  const { enginePid } = app;
  // Stopped before the card comes into view, so the page gets ready while its drawing cannot be
  // delivered. The centre below is the frame's own: 20000 + 420 and 0 + 300.
  kill(enginePid, 'SIGSTOP');
  await app.run(`(__kest.centerOn(20420, 300, 1), __kest.focusCard('${id}'))`);
  await app.until(`__kest.draw('${id}')?.ready`);
  await draw(id!, 'Digit2', [300, 120, 100, 50]);
  // Now the stored, still empty drawing arrives late, and must not wipe out the stroke.
  kill(enginePid, 'SIGCONT');
  await expect.poll(() => stored(id!)).toHaveLength(1);
});

test('a double click on a drawing at rest comes in, and only the next one begins a text', async () => {
  const id = await newDrawing({ x: 2000, y: 100, w: 840, h: 600 });
  // With nothing selected the drawing is at rest, which undoes the focus that `newDrawing` gave
  // it.
  await app.run('__kest.select([])');
  const { screen } = (await app.cards()).find((card) => card.id === id)!;
  const { keyboard, mouse } = app.page;
  await mouse.dblclick(screen.x + 500, screen.y + 400);
  await expect.poll(() => app.run('document.activeElement.tagName')).toBe('IFRAME');
  await draw(id, 'Digit2', [300, 120, 200, 100]);
  // Exactly one element: the rectangle. Had the first double click begun a text, there could be
  // more.
  await expect.poll(async () => (await stored(id)).length).toBe(1);
  await mouse.dblclick(screen.x + 500, screen.y + 400);
  // The same key picks the rectangle tool, so it turns into a text only if the double click has
  // begun one.
  await keyboard.type('2');
  await keyboard.press('Escape');
  await expect.poll(async () => (await scene(id))!.elements.at(-1)).toMatchObject({ type: 'text', text: '2' });
});

test('other programs get the text or a picture of what is copied, and whiteboards the elements themselves', async () => {
  const id = await newDrawing({ x: 1000, y: 100, w: 840, h: 600 });
  const { keyboard } = app.page;
  const count = (drawn: number) => expect.poll(async () => (await stored(id)).length).toBe(drawn);
  const copied = () => app.run<{ kind: string; text?: string }>('kestNative.clipboardPayload()');
  await draw(id, 'Digit8', [400, 300, 0, 0]);
  await keyboard.type('Não é só isto');
  // Ends the writing, so that the copy takes the whole element and not a selection within its
  // text.
  await keyboard.press('Escape');
  await count(1);
  await keyboard.press('Control+KeyC');
  await expect.poll(copied).toMatchObject({ kind: 'text', text: 'Não é só isto' });
  await keyboard.press('Control+KeyV');
  await count(2);
  expect((await scene(id))!.elements).toMatchObject(Array(2).fill({ type: 'text', text: 'Não é só isto' }));

  await draw(id, 'Digit2', [300, 120, 200, 100]);
  await count(3);
  await keyboard.press('Control+KeyC');
  await expect.poll(copied).toMatchObject({ kind: 'image' });
  await keyboard.press('Control+KeyV');
  await count(4);
  // The clipboard offered a picture, yet a rectangle comes back: the element itself was pasted.
  expect((await scene(id))!.elements.at(-1)).toMatchObject({ type: 'rectangle' });
});

test('a pasted picture is a step of its own', async () => {
  // Puts a small PNG on the clipboard. The window is focused first because a browser refuses
  // clipboard writes from a document without focus.
  await app.run(`(async () => {
    const canvas = new OffscreenCanvas(40, 30);
    canvas.getContext('2d').fillRect(0, 0, 20, 30);
    const picture = await canvas.convertToBlob({ type: 'image/png' });
    window.focus();
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })]);
  })()`);
  const id = await newDrawing({ x: 100, y: 2600, w: 840, h: 600 });
  // Joins the types of the elements that are not removed, in order, such as 'rectangle,image'. An
  // undone element may stay in the scene as removed, so it is skipped.
  const types = (expected: string) =>
    expect
      .poll(async () => (await scene(id))?.elements.flatMap(({ isDeleted, type }) => (isDeleted ? [] : type)).join())
      .toBe(expected);
  await draw(id, 'Digit2', [300, 120, 200, 100]);
  await types('rectangle');
  await app.page.keyboard.press('Control+KeyV');
  await types('rectangle,image');
  // One undo takes away the picture alone; if both shared a step, the rectangle would go too.
  await app.page.keyboard.press('Control+KeyZ');
  await types('rectangle');
});

test('what the engine has not stored when it dies reaches the next one', async () => {
  const id = await newDrawing({ x: 0, y: 800, w: 840, h: 600 });
  await draw(id, 'Digit2', [300, 120, 100, 50]);
  const { enginePid } = app;
  kill(enginePid, 'SIGSTOP');
  await draw(id, 'Digit2', [300, 200, 100, 50]);
  await app.until(`__kest.draw('${id}').count === 2`);
  kill(enginePid, 'SIGKILL');
  // The end of the old engine has to be seen first, or the next wait could pass on the status it
  // left behind.
  await app.until(`__kest.status !== 'ready'`);
  await app.until(`__kest.status === 'ready'`, 60);
  await expect.poll(() => stored(id)).toHaveLength(2);
});

/** Runs `kest draw` as the agent of that card would. */
async function agent(card: string, ...args: readonly string[]): Promise<string> {
  // The key is an HMAC of the card's id under a secret in the app's folder, so it fits this one
  // card.
  const key = createHmac('sha256', readFileSync(join(app.folder, 'engine/tools.key')))
    .update(card)
    .digest('hex');
  const env = { ...process.env, KESTRUN_CARD: card, KESTRUN_CARD_KEY: key };
  const program = join(app.folder, 'engine/agent-tools/kest');
  // A failing exit code rejects the promise, which the refused type below relies on. The buffer is
  // large because pictures come through stdout too.
  const { stdout } = await promisify(execFile)(program, ['draw', ...args], { env, maxBuffer: 1e8 });
  return stdout;
}

test('an agent draws beside the person, and where no page shows the drawing', async () => {
  const near = await newDrawing({ x: 0, y: 1600, w: 840, h: 600 });
  const terminal = await app.terminal(workspace);
  // Brings the drawing back to the middle with the keyboard, which the new terminal may have
  // taken.
  await shown(near);
  await draw(near, 'Digit2', [300, 300, 100, 50]);
  const [hidden] = await app.send(workspace, [{ kind: 'createDrawCard', frame: { x: 90_000, y: 0, w: 840, h: 600 } }]);
  const elements: ShortElement[] = [
    { id: 'a', type: 'rectangle', x: 0, y: 0, w: 160, h: 70, text: 'API' },
    { id: 'b', type: 'ellipse', x: 300, y: 0, w: 160, h: 70, text: 'Fila' },
    { type: 'arrow', from: 'a', to: 'b', text: 'pede' },
  ];
  for (const card of [near, hidden!]) {
    const ids = JSON.parse(await agent(terminal, 'add', '--card', card, JSON.stringify(elements))) as string[];
    await agent(terminal, 'update', '--card', card, JSON.stringify([{ id: 'b', x: 500, text: 'Fila de pedidos' }]));
    const read = JSON.parse(await agent(terminal, 'read', '--card', card)) as ShortElement[];
    // Other elements are filtered out, as the near drawing also holds the person's rectangle. The
    // arrow was given no id, so it is known by the third one returned. It follows the moved box:
    // from 160 to 500 with a gap of 6 at both ends, it starts at 166 and is 328 wide.
    expect(read.filter(({ id }) => ids.includes(id!))).toMatchObject([
      { id: 'a', type: 'rectangle', text: 'API' },
      { id: 'b', x: 500, text: 'Fila de pedidos' },
      { id: ids[2], type: 'arrow', from: 'a', to: 'b', text: 'pede', x: 166, w: 328 },
    ]);
    await agent(terminal, 'remove', '--card', card, 'a');
    const diagram = JSON.parse(await agent(terminal, 'diagram', '--card', card, 'graph TD; X-->Y')) as string[];
    expect(diagram.length).toBeGreaterThan(2);
    // The first byte of a PNG is no valid text and decodes to a single character, so the letters
    // are at 1 to 3.
    expect((await agent(terminal, 'image', '--card', card)).slice(1, 4)).toBe('PNG');
    await expect(agent(terminal, 'add', '--card', card, '[{"type":"cube"}]')).rejects.toThrow(/type: one of/);
  }
  // Both got the same calls, so they differ by the one rectangle drawn by hand.
  expect((await stored(near)).length).toBe((await stored(hidden!)).length + 1);
  // Seven calls for each card, the refused one included: those for the near card go to its live
  // page, those for the hidden one to the worker, and all fourteen are answered.
  expect(await app.run('__kest.drawHub()')).toMatchObject({ live: 7, worker: 7, replies: 14 });
});
