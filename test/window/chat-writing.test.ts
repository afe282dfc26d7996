/*
 * Starts the whole app with one chat card and types into it, then waits for the chat page or the
 * window to show the outcome. App, card and conversation are shared and the log is not cleared, so
 * each test must leave the message box empty and the keyboard in the chat for the next one. The
 * state of the window is read through `__kest`, that of the chat through its frame. Outcomes are
 * mostly polled for, because a message passes through several processes before its answer shows.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Frame, FrameLocator, Locator } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { AgentHome } from '../agent-home.ts';
import { WholeApp } from './whole-app.ts';

// A conversation by keyboard alone, in the real window with the real engine; a small program stands in for the agent.

/** One dot. */
const PNG = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

const agentHome = new AgentHome();
let app: WholeApp;
let card: string;
let page: FrameLocator;

// The agent's home must exist before the app starts, which takes its environment from it. The file
// written here is the one that later tests mention, choose and drag.
beforeAll(async () => {
  await agentHome.open();
  writeFileSync(join(agentHome.path, 'loja/pedidos.ts'), 'export {};\n');
  app = await WholeApp.start({ env: agentHome.env });
  // A frame locator looks the frame up at each use, so it still works after the window reloads in
  // the last test.
  page = app.page.frameLocator('iframe.chat-frame');
  const workspace = await app.firstWorkspace('Loja');
  const terminal = { target: { kind: 'local' }, title: 'Pedidos', agent: 'claude', directory: '~/loja' } as const;
  const frame = { x: 0, y: 0, w: 760, h: 620 };
  [card = ''] = await app.send(workspace, [{ kind: 'createTerminal', frame, ...terminal }]);
  await app.until(`__kest.terminal('${card}')?.state === 'live'`);
  await app.run(`__kest.focusCard('${card}')`);
  // The shortcut goes to whatever has the keyboard, so the card is focused first. The tests type
  // at once, hence the wait for the chat to be both ready and focused.
  await press('Control+Shift+KeyJ');
  await app.until(`__kest.chat('${card}')?.ready && __kest.chat('${card}').focused`);
  await page.locator('#mode-chip').waitFor(); // the agent is there
});

// The app stops first, because it still uses the home that is then removed.
afterAll(async () => {
  await app?.stop();
  await agentHome.dispose();
});

/**
 * Evaluating needs the frame itself, not a locator. It is looked up at each call, so no old frame
 * is held on to.
 */
const chatPage = (): Frame => app.page.frames().find((frame) => frame.url().startsWith('https://chat.'))!;
const press = (key: string) => app.page.keyboard.press(key);
const type = (text: string) => app.page.keyboard.type(text);
const say = async (text: string) => {
  await type(text);
  await press('Enter');
};
const log = (): Locator => page.locator('#log');
/**
 * A place that cannot be read counts as empty and is tried again. A plain string needs only to be
 * contained in the text.
 */
const shows = (place: Locator, text: string | RegExp) =>
  expect.poll(() => place.innerText().catch(() => '')).toMatch(text);
/** Enter elsewhere would send nothing. */
const hasKeyboard = () => expect.poll(() => chatPage().evaluate('document.hasFocus()')).toBe(true);
/**
 * This also holds before the agent has begun, so it proves an end only after some sign of work.
 */
const rests = () => expect.poll(() => page.locator('#status').isVisible()).toBe(false);

test('a command is asked for, allowed by its number, and run', async () => {
  await say('rode make');
  await shows(page.locator('.request'), 'make');
  await shows(page.locator('#status'), 'Esperando você: o Claude pediu permissão');
  await app.page.waitForTimeout(800); // nobody has read it sooner
  await say('1');
  // The answer repeats the first message, not the "1": the number was taken as the reply to the
  // request, and the waiting turn went on.
  await shows(log(), 'Ouvi: rode make');
  expect(await page.locator('.request').count()).toBe(0);
  await rests();
});

test('a message waits while the agent works, and Esc stops the agent', async () => {
  // This work does not end by itself within the test, so the status can go away only through Esc.
  await say('trabalhe 60000');
  await shows(page.locator('#status'), /esc para parar/);
  await say('e depois isto');
  await shows(log(), 'Na fila');
  await press('Escape');
  await rests();
  // Stopping may leave text in the box, and the next test needs it empty.
  await page.locator('#input').press('Control+a');
  await press('Delete');
});

// Each case gives a function that begins it and returns another that ends it. The first has
// nothing to hold up, so it returns one that does nothing.
test.each([
  ['right after sending', () => () => {}],
  ['before the message has reached the engine', () => app.holdUp()],
])('whoever presses Esc %s has it back, and the agent does nothing', async (_, begin) => {
  const goOn = begin();
  try {
    await say('trabalhe 60000');
    await press('Escape');
  } finally {
    // Let go even after a failure, or the app would stay held up for the tests that follow.
    goOn();
  }
  await expect.poll(() => page.locator('#input').inputValue()).toBe('trabalhe 60000');
  await rests();
  await press('Control+a');
  await press('Delete');
});

test('the right button offers what a text can do', async () => {
  // The click lands in the chat page, but the menu is looked for in the window around it.
  const choose = async (entry: string) => {
    await page.locator('#input').click({ button: 'right' });
    await app.page.getByRole('menuitem', { name: entry }).click();
  };
  const text = () => page.locator('#input').inputValue();
  await type('olá');
  // Cutting needs a selection, so everything is selected first. Pasting then shows that the cut
  // text reached the clipboard.
  await choose('Selecionar tudo');
  await choose('Recortar');
  await expect.poll(text).toBe('');
  await choose('Colar');
  await expect.poll(text).toBe('olá');
  await press('Control+a');
  await press('Delete');
});

test('the model is changed from its chip', async () => {
  // Tab is pressed at most nine times, and not at all if the chip already has the focus. If it is
  // never reached, the wait for the menu fails.
  for (let stops = 0; stops < 9 && !(await page.locator('#model-chip:focus').count()); stops++) await press('Tab');
  await press('Enter');
  await shows(page.locator('#menu'), 'Opus');
  await press('ArrowDown');
  await press('Enter');
  await shows(page.locator('#model-chip'), 'Opus');
});

test('“@” names a file of the agent’s folder', async () => {
  await type('leia @ped');
  await shows(page.locator('#menu'), 'pedidos.ts');
  // The first Enter takes the entry from the menu and leaves a blank after it; the second one
  // sends the message.
  await press('Enter');
  expect(await page.locator('#input').inputValue()).toBe('leia @pedidos.ts ');
  await press('Enter');
  await shows(log(), 'Ouvi: leia @pedidos.ts');
});

test('a picture is pasted with either key, and goes with the message', async () => {
  // The clipboard can be written only by a focused document, so the window takes the keyboard from
  // the chat for this.
  await app.run(`(async () => {
    const canvas = new OffscreenCanvas(40, 30);
    canvas.getContext('2d').fillRect(0, 0, 20, 30);
    const picture = await canvas.convertToBlob({ type: 'image/png' });
    window.focus();
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })]);
  })()`);
  await app.run(`__kest.focusCard('${card}')`);
  // Without this wait the paste could land in the window instead of the chat.
  await hasKeyboard();
  // The count goes to 1 and then 2, so each of the two shortcuts is seen to add its own picture.
  await press('Control+KeyV');
  await expect.poll(() => page.locator('.attachment').count()).toBe(1);
  await press('Control+Shift+KeyV');
  await expect.poll(() => page.locator('.attachment').count()).toBe(2);
  await say('o que é isto?');
  await expect.poll(() => log().locator('.user img').count()).toBe(2);
});

test('dropped files join the message: pictures as such, others by a path that the agent can read', async () => {
  // These files are made in memory and have no path. `atob` gives one character for each byte,
  // which is turned back into bytes for the picture.
  await chatPage().evaluate(`{
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(['olá'], 'notas.txt'));
    dataTransfer.items.add(new File([Uint8Array.from(atob('${PNG}'), (one) => one.charCodeAt(0))], 'a.png'));
    document.body.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
  }`);
  const input = page.locator('#input');
  // The pattern leaves room for something added to the name, and asks for the blank that lets the
  // person type on.
  await expect.poll(() => input.inputValue()).toMatch(/notas.*\.txt $/);
  // The path may stand in quotes, which are taken off. Reading the file proves that it exists with
  // the dropped content.
  expect(readFileSync((await input.inputValue()).trim().replaceAll('"', ''), 'utf8')).toBe('olá');
  expect(await page.locator('.attachment').count()).toBe(1);
  await press('Enter');
  await shows(log(), /Ouvi: .*notas/);
});

test('the clip names chosen files', async () => {
  const file = join(agentHome.path, 'loja/pedidos.ts');
  const browser = await app.page.context().newCDPSession(app.page); // the driver's own way gives files without a path
  await browser.send('Page.enable');
  await browser.send('Page.setInterceptFileChooserDialog', { enabled: true });
  // The listener is set before the click, so the event cannot be missed. The poll below waits for
  // its effect.
  browser.once('Page.fileChooserOpened', ({ backendNodeId }) => {
    void browser.send('DOM.setFileInputFiles', { files: [file], backendNodeId });
  });
  await page.locator('#attach').click();
  await expect.poll(() => page.locator('#input').inputValue()).toBe(`${file} `);
  await browser.detach();
  await page.locator('#input').fill('');
});

test('whoever comes back to a chat among tabs goes on at the end of their text', async () => {
  const other = await app.workspace('Outra');
  await app.run(`__kest.setView('tabs')`);
  await type('leia isto');
  await press('Control+Shift+PageDown');
  // Going back before the other workspace has arrived would not test a return.
  await app.until(`__kest.current().id === '${other}'`);
  await press('Control+Shift+PageUp');
  // Typed without waiting for the focus: these keys must neither get lost nor land before the old
  // text.
  await type(' e responda');
  await expect.poll(() => page.locator('#input').inputValue()).toBe('leia isto e responda');
  await hasKeyboard();
  await press('Enter');
  await shows(log(), 'Ouvi: leia isto e responda');
  await app.run(`__kest.setView('canvas')`);
});

test('a shortcut leads out of a chat at once, however busy the computer is', async () => {
  const workspace = await app.run<string>('__kest.current().id');
  const frame = { x: 800, y: 0, w: 300, h: 300 };
  const [note] = await app.send(workspace, [{ kind: 'createNote', frame, text: '' }]);
  await app.until(`__kest.note('${note}')`);
  await app.run(`__kest.focusCard('${card}')`);
  await app.until(`__kest.chat('${card}').focused`);
  // The shortcut is pressed while the app is held up, and the note has to get the keyboard before
  // it is let go.
  const goOn = app.holdUp();
  try {
    await press('Control+Tab');
    await app.until(`__kest.note('${note}').focused`, 5); // what is typed next would stay in the chat
  } finally {
    goOn();
  }
  // The note goes and the chat gets the keyboard back, as the next tests expect.
  await app.send(workspace, [{ kind: 'deleteNodes', nodes: [note!] }]);
  await app.run(`__kest.focusCard('${card}')`);
});

test('a file falls from its tree on the chat beside it', async () => {
  const workspace = await app.run<string>('__kest.current().id');
  const frame = { x: 900, y: 0, w: 340, h: 400 };
  const target = { kind: 'local' } as const;
  const [tree] = await app.send(workspace, [{ kind: 'createFileTree', frame, target, root: '~/loja' }]);
  await app.run(`__kest.setView('tabs')`);
  await app.run(`__kest.tabsSplit('${tree}', '${card}')`);
  // The pane's rectangle in the window, from which the path of the mouse is worked out.
  const chat = await app.run<Record<'x' | 'y' | 'w' | 'h', number>>(`__kest.tabs().panes['${card}']`);
  await app.page.locator('.in-pane .ft-row', { hasText: 'pedidos.ts' }).hover();
  await app.page.mouse.down();
  // Several small moves, as of a real hand, ending near the bottom of the chat. The poll repeats
  // them until a drop target lights up, and only then is the button released.
  const over = async () => {
    await app.page.mouse.move(chat.x + chat.w / 2, chat.y + chat.h / 2, { steps: 4 });
    await app.page.mouse.move(chat.x + chat.w / 2, chat.y + chat.h - 90, { steps: 4 });
    return app.page.locator('.drop-target').count();
  };
  await expect.poll(over).toBe(1);
  await app.page.mouse.up();
  await expect.poll(() => page.locator('#input').inputValue()).toMatch(/pedidos\.ts $/);
  await page.locator('#input').fill('');
  await app.run(`__kest.setView('canvas')`);
  await app.send(workspace, [{ kind: 'deleteNodes', nodes: [tree!] }]);
  await app.run(`__kest.focusCard('${card}')`);
});

test('a message that meets no engine stays in the box, and can be sent once it is back', async () => {
  // The engine is killed outright, with no chance to say goodbye.
  process.kill(app.enginePid, 'SIGKILL');
  // The banner shows that the window has noticed, so the message that follows surely meets no
  // engine.
  await shows(page.locator('#banner'), 'Conectando');
  await say('voltou?');
  await expect.poll(() => page.locator('#input').inputValue()).toBe('voltou?');
  // The test starts no engine itself: the banner goes once the app has a connection again. Then
  // Enter alone sends the kept text.
  await expect.poll(() => page.locator('#banner').isVisible()).toBe(false);
  await press('Enter');
  await shows(log(), /Ouvi: voltou\?/);
});

test('an unsent text outlives the page', async () => {
  await type('ainda não');
  // The whole window is loaded anew, and the chat page with it, so the text must have been kept
  // outside both.
  await app.run('location.reload()');
  await app.until(`__kest.chat('${card}')?.ready`);
  await expect.poll(() => page.locator('#input').inputValue()).toBe('ainda não');
  // Script errors and blocked loads are added up, so 0 means that the chat has noted neither.
  expect(await app.run(`__kest.chat('${card}').jsErrors.length + __kest.chat('${card}').csp.length`)).toBe(0);
});
