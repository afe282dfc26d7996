/*
 * Drives a whole app with a real mouse and keyboard over one card of each kind, many with a page
 * inside that could swallow the events. The cards are made once and shared by all tests, so each
 * test first lays them out again. The first test moves and resizes every card across the others,
 * the next ends a cable, and the rest use docked cards beside the canvas. What a gesture did is
 * read back from the engine, the page or the frame inside the card.
 */
import { writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Locator } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { LOCAL } from '../../src/shared/target.ts';
import type { Frame, Point, Workspace } from '../../src/shared/workspace.ts';
import { AgentHome } from '../agent-home.ts';
import { WholeApp } from './whole-app.ts';

// A quick hand: between two moves of the mouse lie 60 pixels, so the pointer is over other cards, and over the pages inside
// them, before the card in the hand is there.

const STEP = 60;

const agentHome = new AgentHome();
let server: Server;
let app: WholeApp;
let workspace: string;
/**
 * From kind to id. The order of insertion counts: it decides each card's place in the two rows and
 * which cards come before or after it.
 */
const cards = new Map<string, string>();

beforeAll(async () => {
  await agentHome.open();
  // Answers every path with the same page, tall enough to scroll, with a field to write in and a
  // word to select.
  server = createServer((_, response) => {
    response.writeHead(200, { 'content-type': 'text/html' });
    response.end('<title>Web</title><body style="height:5000px"><input id="field"><p id="words">palavras');
  });
  // Port 0 lets the system pick a free one, which is read back for the address.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const folder = join(agentHome.path, 'loja');
  writeFileSync(join(folder, 'lista.md'), 'pão\n'.repeat(200));
  app = await WholeApp.start({ env: agentHome.env });
  workspace = await app.firstWorkspace('Loja');
  const url = `http://localhost:${(server.address() as AddressInfo).port}/`;
  const target = LOCAL;
  // All start on the same spot; lay spreads them out later.
  const at = { frame: { x: 0, y: 0, w: 400, h: 300 } };
  const made = await app.send(workspace, [
    { kind: 'createTerminal', ...at, target, title: 'terminal', agent: null },
    { kind: 'createTerminal', ...at, target, title: 'chat', agent: 'claude', directory: folder },
    { kind: 'createPortal', ...at, target, url },
    { kind: 'createDrawCard', ...at },
    { kind: 'createFileTree', ...at, target, root: folder },
    { kind: 'createNote', ...at, text: 'nota' },
    { kind: 'addFiles', at: { x: 0, y: 0 }, paths: [join(folder, 'lista.md')] },
  ]);
  // Pairs the first six ids with their kinds, in the order sent. The file is looked up by its
  // title instead, once it has appeared.
  ['terminal', 'chat', 'web page', 'drawing', 'tree', 'note'].forEach((kind, index) => cards.set(kind, made[index]!));
  await app.until(`__kest.cards().some(({ title }) => title === 'lista.md')`);
  cards.set('file', (await app.card('lista.md')).id);
  await app.send(workspace, [{ kind: 'setFileView', node: cards.get('file')!, editor: true }]);
  await lay(1);
  await app.until(`__kest.terminal('${cards.get('chat')}')?.state === 'live'`);
  await app.run(`__kest.focusCard('${cards.get('chat')}')`);
  // The keys go to the card with the focus and turn the terminal into a chat, so its agent must be
  // live and the card focused before.
  await app.page.keyboard.press('Control+Shift+KeyJ');
  await app.until(`__kest.chat('${cards.get('chat')}')?.ready`);
  await app.until(`__kest.draw('${cards.get('drawing')}')?.loaded`, 60);
  // Opens the file inside the tree's card, so that this card has a page in it too.
  await app.page.locator('.ft-row', { hasText: 'lista.md' }).dblclick();
  await app.until(`__kest.filePane('${cards.get('tree')}')?.ready`);
  await app.page.locator('.editing-file iframe').waitFor();
});

afterAll(async () => {
  // The app is missing when the start failed, and the rest must still be put away.
  await app?.stop();
  server.close();
  await agentHome.dispose();
});

/** All cards side by side in two rows, at this zoom. */
async function lay(zoom: number): Promise<void> {
  const moves = [...cards.values()].map((node, index) => {
    const row = Math.floor(index / 4);
    // Seven cards: the first four fill columns 0 to 3, the other three go back through 3, 2 and 1.
    // Card 4 thus lies right below card 3.
    const column = row === 0 ? index : 7 - index; // so that the way over them is short
    return { node, frame: { x: column * 290, y: row * 340, w: 270, h: 300 } };
  });
  await app.send(workspace, [{ kind: 'moveNodes', moves }]);
  await app.run(`__kest.setCam({ x: 270, y: 130, zoom: ${zoom} })`);
  // A card that was resized before has another width, so this waits until the page shows them all
  // laid out again.
  await app.until(`__kest.cards().every(({ frame }) => frame.w === 270)`);
}

/** As the engine has it: a change that is still on its way there would undo what the test sends next. */
async function frame(id: string): Promise<Frame> {
  const opened = await app.ask<{ workspace: Workspace }>('workspace.open', { id: workspace });
  return opened.workspace.nodes.find((node) => node.id === id)!.frame;
}
/**
 * In pixels of the window, as the mouse needs it, not in units of the canvas.
 */
const middle = async (id: string): Promise<Point> => {
  const { screen } = (await app.cards()).find((card) => card.id === id)!;
  return { x: screen.x + screen.w / 2, y: screen.y + screen.h / 2 };
};

/** Goes from place to place in steps. */
async function along(from: Point, ...places: readonly Point[]): Promise<void> {
  for (const to of places) {
    // Over 290 pixels this gives 5 steps of 58 each. Two places that are the same would give 0, so
    // at least one step is made.
    const steps = Math.ceil(Math.hypot(to.x - from.x, to.y - from.y) / STEP);
    await app.page.mouse.move(to.x, to.y, { steps: Math.max(1, steps) });
    from = to;
  }
}

// At one zoom a card is moved over those before it and resized over those after it, at the other the reverse.
test.each([1, 0.5])('every card is moved and resized over all others, at a zoom of %f', async (zoom) => {
  const { mouse } = app.page;
  for (const [index, [kind, id]] of [...cards].entries()) {
    // Each card starts from the same layout, whatever the one before it left behind.
    await lay(zoom);
    const places = await Promise.all([...cards.values()].map(middle));
    // For the card at index 2 the first list goes over cards 1 and 0, nearest first, and the
    // second over 3 to 6.
    const sides = [places.slice(0, index).reverse(), places.slice(index + 1)];
    const [movedOver, resizedOver] = (zoom === 1 ? sides : sides.toReversed()) as [Point[], Point[]];
    // The frame is in units of the canvas, the screen box below in pixels; the zoom turns one into
    // the other.
    const before = await frame(id);
    const { x, y, w, h } = (await app.cards()).find((card) => card.id === id)!.screen;

    await app.run(`__kest.focusCard('${id}')`);
    // A spot in the card's top bar. It shrinks with the card: at half zoom it lies 10 and 8.5
    // pixels from the corner.
    const tab = { x: x + 20 * zoom, y: y + 17 * zoom };
    await mouse.move(tab.x, tab.y);
    await mouse.down();
    // However long the way, it ends 20 pixels to the right of the start and 40 below, and just
    // this difference may count.
    await along(tab, ...movedOver, { x: tab.x + 20, y: tab.y + 40 });
    await mouse.up();
    // The button is up, so a card that still follows would show up in the frame checked below.
    await mouse.move(tab.x + 200, tab.y + 100, { steps: 3 }); // the card stays
    // Pixels become units of the canvas: at a zoom of 0.5 the card has gone 40 to the right and 80
    // down.
    const moved = { ...before, x: before.x + 20 / zoom, y: before.y + 40 / zoom };
    // The engine hears of the move a little later, so it is asked again until it agrees.
    await expect.poll(() => frame(id), { message: `${kind} moved` }).toEqual(moved);

    await app.run(`__kest.focusCard('${id}')`);
    // The right edge where the move has left it, halfway down the card.
    const edge = { x: x + 20 + w, y: y + 40 + h / 2 };
    await mouse.move(edge.x - 1, edge.y);
    await mouse.down();
    // The press was one pixel inside the edge, so ending at 41 before it makes a way of 40.
    await along(edge, ...resizedOver, { x: edge.x - 41, y: edge.y });
    await mouse.up();
    await mouse.move(edge.x + 100, edge.y + 100, { steps: 3 });
    // From 270 the width goes to 230 at full zoom and to 190 at half. Place and height must not
    // change.
    await expect.poll(() => frame(id), { message: `${kind} resized` }).toEqual({ ...moved, w: moved.w - 40 / zoom });
  }
});

test('a cable that follows the pointer ends with a press on a page inside a card, or with Escape', async () => {
  await lay(1);
  const { mouse, keyboard } = app.page;
  const page = await middle(cards.get('chat')!);
  // Both ends run in turn on the same chat, each with a new cable, so the second also shows that
  // the first left nothing behind.
  for (const end of [() => mouse.click(page.x, page.y), () => keyboard.press('Escape')]) {
    await app.run(`__kest.focusCard('${cards.get('chat')}')`);
    // The shortcut is pressed inside the chat's page, so that page must have the focus first.
    await app.until(`__kest.chat('${cards.get('chat')}').focused`);
    await keyboard.press('Control+Shift+KeyL');
    await app.until('__kest.board().linking');
    // Nine pixels off the middle, so the pointer is already over the page when the cable is to
    // end.
    await mouse.move(page.x, page.y + 9);
    await end();
    await app.until('!__kest.board().linking');
  }
});

// A docked column is used beside the canvas: no press on the canvas takes anything from it.

type Box = Readonly<{ x: number; y: number; width: number; height: number }>;

const boxOf = async (place: Locator): Promise<Box> => (await place.boundingBox())!;

/**
 * Lays the cards out at half zoom, then docks one on the right and answers its id.
 */
async function dock(kind: string): Promise<string> {
  await lay(0.5);
  const id = cards.get(kind)!;
  await app.send(workspace, [{ kind: 'setDock', node: id, dock: { side: 'right', width: 500 } }]);
  // A docked card is 500 pixels wide on the screen despite the zoom; on the canvas it would be far
  // smaller.
  await app.until(`__kest.cards().find(({ id }) => id === '${id}').screen.w === 500`);
  return id;
}

/**
 * Presses on the bare canvas and waits until that has the focus and nothing is selected. Each
 * gesture on a docked card starts from here, so it must win the focus back by itself.
 */
async function clickElsewhere(): Promise<void> {
  await app.page.mouse.click(300, 800);
  await app.until('document.activeElement.id === "viewport" && __kest.current().selection.length === 0');
}

/** Selects the text in a box by hand. */
async function selectText({ x, y, width, height }: Box): Promise<void> {
  await clickElsewhere();
  const { mouse } = app.page;
  // One pixel inside the box at both ends and halfway up, so the drag stays on one line of text.
  await mouse.move(x + 1, y + height / 2);
  await mouse.down();
  await mouse.move(x + width - 1, y + height / 2, { steps: 3 });
  await mouse.up();
}

async function wheelOver({ x, y, width, height }: Box, turn: number): Promise<void> {
  await clickElsewhere();
  await app.page.mouse.move(x + width / 2, y + height / 2);
  await app.page.mouse.wheel(0, turn);
}

/**
 * The click near the left edge has to bring the focus, as the keys go wherever that is.
 */
async function write({ x, y, height }: Box, text: string): Promise<void> {
  await clickElsewhere();
  await app.page.mouse.click(x + 9, y + height / 2);
  await app.page.keyboard.type(text);
}

test('a docked terminal takes click, selection, wheel and keys after a click elsewhere', async () => {
  const id = await dock('terminal');
  const terminal = `__kest.terminal('${id}')`;
  // Takes the prompt away and clears the screen, so the words stand alone on the first line and
  // their columns are known.
  await app.type(id, `PS1=; clear; echo muitas palavras`);
  await app.until(`${terminal}.lines[0] === 'muitas palavras'`);
  const screen = await boxOf(app.page.locator(`.card[data-id="${id}"] .xterm-screen`).first());
  const [cols, rows] = await app.run<[number, number]>(`[${terminal}.cols, ${terminal}.rows]`);
  const letter = screen.width / cols;
  // The first word and its space take 7 letters, the second word 8: the box begins 7 letters in,
  // is 8 wide and one row high.
  await selectText({ ...screen, x: screen.x + 7 * letter, width: 8 * letter, height: screen.height / rows });
  await app.until(`${terminal}.selection === 'palavras'`);
  // Three hundred lines are more than the screen holds, so the wheel has something to go back to.
  await write(screen, 'seq 300; echo escrito\n');
  await app.until(`${terminal}.lines.includes('escrito')`);
  await wheelOver(screen, -300);
  await app.until(`${terminal}.history !== null`);
  // Had the canvas taken the wheel, its zoom would have changed.
  expect(await app.run('__kest.current().cam.zoom')).toBe(0.5);
});

test('a selection that ends over a page in another card does not follow the free mouse', async () => {
  const page = await middle(await dock('chat'));
  const id = cards.get('terminal')!;
  await app.type(id, `PS1=; clear; seq 9`);
  await app.until(`__kest.terminal('${id}').lines.includes('9')`);
  const screen = await boxOf(app.page.locator(`.card[data-id="${id}"] .xterm-screen`).first());
  const { mouse } = app.page;
  await mouse.move(screen.x + 2, screen.y + 2);
  await mouse.down();
  // First sideways and then down, so the drag leaves the terminal and the button comes up over the
  // chat's page.
  await mouse.move(page.x, screen.y + 2);
  await mouse.move(page.x, page.y);
  await mouse.up();
  const selection = `__kest.terminal('${id}').selection`;
  // What was selected at the release is the measure: going back over the terminal with no button
  // down must not change it.
  const selected = await app.run(selection);
  await along(page, { x: screen.x + 9, y: screen.y + 20 });
  expect(await app.run(selection)).toBe(selected);
});

test('a docked chat takes click, selection, wheel and keys after a click elsewhere', async () => {
  const id = await dock('chat');
  // Sixty paragraphs make the log longer than its card, so that it can scroll.
  const text = 'palavras\n\n'.repeat(60);
  await app.ask('chat.post', { node: id, message: { type: 'send', text, now: false, images: [] } });
  const page = app.page.frames().find((frame) => frame.url().startsWith('https://chat.'))!;
  const words = page.locator('#log p:text-is("palavras")').last();
  await words.waitFor();
  // A paragraph can be wider than its word, so the drag is cut to 60 pixels. It may miss the last
  // letter, which is why only palavra is looked for.
  await selectText({ ...(await boxOf(words)), width: 60 });
  await expect.poll(() => page.evaluate('String(getSelection())')).toContain('palavra');
  await write(await boxOf(page.locator('#input')), 'escrito');
  expect(await page.locator('#input').inputValue()).toBe('escrito');
  // Taken before the wheel: scrolling back moves the last words down, so their place must grow.
  const { y } = await boxOf(words);
  await wheelOver(await boxOf(page.locator('body')), -200);
  await expect.poll(async () => (await boxOf(words)).y).toBeGreaterThan(y);
  expect(await app.run('__kest.current().selection')).toEqual([]);
  expect(await app.run('__kest.current().cam.zoom')).toBe(0.5);
});

test('whoever presses elsewhere after a press in a page is there, also when the window was busy meanwhile', async () => {
  const page = await middle(await dock('chat'));
  await clickElsewhere();
  const frame = app.page.frames().find((one) => one.url().startsWith('https://chat.'))!;
  // Raw input events can be sent without waiting for each to be handled, which the usual mouse
  // would do.
  const hand = await app.page.context().newCDPSession(app.page);
  // Answers the promises without awaiting them, because a busy page would not settle them yet.
  const click = ({ x, y }: Point) =>
    (['mousePressed', 'mouseReleased'] as const).map((type) =>
      hand.send('Input.dispatchMouseEvent', { type, x, y, button: 'left', clickCount: 1 }),
    );
  await app.run(`void addEventListener('message', ({ data }) => (window.heard = data))`);
  // Keeps the page busy for half a second. The timer lets this call return first, so the clicks
  // below fall into that time.
  await app.run(`void setTimeout(() => { for (const end = performance.now() + 500; performance.now() < end; ); })`);
  const first = click(page);
  await pause(50); // no hand is quicker
  // The second press, on the canvas, is sent while the first one is still waiting.
  await Promise.all([...first, ...click({ x: 300, y: 800 })]);
  // Messages from the frame arrive in the order they were sent, so once this one is heard,
  // whatever the frame said about the first press has arrived too.
  await frame.evaluate(`parent.postMessage('all said', '*')`);
  await app.until(`heard === 'all said'`);
  // The late word about the first press must not select the chat again.
  expect(await app.run('__kest.current().selection')).toEqual([]);
});

test('a docked web page takes click, selection, wheel and keys after a click elsewhere', async () => {
  const id = await dock('web page');
  // Runs code in the guest page and answers its value. The code is put between backticks, so it
  // must not contain any itself.
  const inPage = (code: string) =>
    app.run(
      `kestNative.portalAgentScript(__kest.portal('${id}').guest, null, \`${code}\`, 'page').then(({ ok }) => ok)`,
    );
  const shown = await boxOf(app.page.locator(`.card[data-id="${id}"] .pt-page`));
  const place = async (selector: string): Promise<Box> => {
    // A rectangle of the DOM has to become a plain object to come out of the page.
    const box = (await inPage(`document.querySelector('${selector}').getBoundingClientRect().toJSON()`)) as Box;
    // The guest counts from its own corner, the mouse from the window's, so the place of the
    // card's page is added.
    return { ...box, x: shown.x + box.x, y: shown.y + box.y };
  };
  await selectText({ ...(await place('#words')), width: 80 });
  await expect.poll(() => inPage('String(getSelection())')).toContain('palavra');
  // The shortcut must copy the guest's selection, although the keys are pressed in the window
  // around it.
  await app.page.keyboard.press('Control+Shift+KeyC');
  await expect.poll(() => app.run('kestNative.readClipboard()')).toContain('palavra');
  await write(await place('#field'), 'escrito');
  await expect.poll(() => inPage(`document.querySelector('#field').value`)).toBe('escrito');
  await wheelOver(shown, 300);
  await expect.poll(() => inPage('scrollY')).toBeGreaterThan(0);
  expect(await app.run('__kest.current().cam.zoom')).toBe(0.5);
});
