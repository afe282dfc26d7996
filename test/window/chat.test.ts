/*
 * Starts the app once with the agent home's environment, makes one agent card and leads that card
 * through a chain of tests. They share `app` and `card` and depend on their order: the first turns
 * the card to its chat, the middle ones work in that open chat, and the last turns it back. State
 * is read in two ways: as expressions on `__kest` run in the window, and by evaluating inside the
 * chat's own frame.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Frame } from 'playwright';
import { AgentHome } from '../agent-home.ts';
import { WholeApp } from './whole-app.ts';

// The chat face of a card in the real window, with the real engine; a small program stands in for the agent.

const agentHome = new AgentHome();
let app: WholeApp;
let card: string;

beforeAll(async () => {
  await agentHome.open();
  app = await WholeApp.start({ env: agentHome.env });
  const workspace = await app.firstWorkspace('Loja');
  const frame = { x: 0, y: 0, w: 700, h: 600 };
  const terminal = { target: { kind: 'local' }, title: 'Pedidos', agent: 'claude', directory: '~/loja' } as const;
  [card] = (await app.send(workspace, [{ kind: 'createTerminal', frame, ...terminal }])) as [string];
  await app.until(`__kest.terminal('${card}')?.state === 'live'`);
  await app.run(`__kest.action({ kind: 'zoomFit' })`);
});

afterAll(async () => {
  await app?.stop();
  await agentHome.dispose();
});

/**
 * Looks the frame up anew on each call, by the start of its address. The result is undefined until
 * such a frame exists, so a caller waits for the chat to be ready first.
 */
const page = (): Frame => app.page.frames().find((frame) => frame.url().startsWith('https://chat.'))!;
/**
 * Gives the text of an expression, not a value, so that several can be joined into one condition
 * for `until`.
 */
const chat = (field: string) => `__kest.chat('${card}')?.${field}`;
const colour = () => page().evaluate('getComputedStyle(document.body).color');
const toggle = () => app.page.keyboard.press('Control+Shift+KeyJ');

test('a key turns an agent’s card to its chat, which has the keyboard and the window’s theme', async () => {
  await app.run(`__kest.focusCard('${card}')`);
  await toggle();
  await app.until(`${chat('ready')} && ${chat('attached')} && ${chat('focused')}`);
  await expect.poll(() => page().evaluate('document.activeElement.id')).toBe('input');
  expect(await app.run(chat('emulatorVisible'))).toBe(false);
  const dark = await colour();
  // The new colour is compared with the one read just before, so this needs an app that did not
  // start in the light appearance. It is polled because the change has to reach the frame.
  await app.run(`kestNative.setSettings({ appearance: 'light' })`);
  await expect.poll(colour).not.toBe(dark);
});

test('the conversation shows what the agent answers', async () => {
  await app.ask('chat.post', { node: card, message: { type: 'send', text: 'leia a.ts', now: false, images: [] } });
  await page().getByText('Ouvi: leia a.ts').waitFor();
  // The text lands after `?.`, which makes one sum of two list lengths; zero means that both lists
  // are empty.
  expect(await app.run(chat('jsErrors.length + __kest.chat("' + card + '").csp.length'))).toBe(0);
});

test('whatever a command prints, the window goes on', async () => {
  // Each repeat is 15 bytes: 2000 rows down, 2000 columns right, then an x. The 3500 repeats make
  // a file of just 52,500 bytes that asks for 7,000,000 rows of movement. It lies in the card's
  // own directory, so `cat moves.txt` finds it.
  writeFileSync(join(agentHome.env.HOME!, 'loja', 'moves.txt'), '\x1b[2000B\x1b[2000Cx'.repeat(3500));
  // `push` returns the new length, so the recording ends by itself at 2000 frames.
  await app.run(`(() => {
    const frames = (window.frameTimes = []);
    const next = (now) => frames.push(now) < 2000 && requestAnimationFrame(next);
    requestAnimationFrame(next);
  })()`);
  await app.ask('chat.post', { node: card, message: { type: 'shell', command: 'cat moves.txt; echo; echo printed' } });
  await page().getByText('printed', { exact: false }).last().waitFor();
  await app.page.waitForTimeout(1500);
  // `slice(1)` shifts the list by one, so each time is compared with the one before it: 0, 16, 50
  // gives 16 and 34. Sorted downwards, the longest pause comes first.
  const gaps = await app.run<number[]>(
    `frameTimes.slice(1).map((at, index) => at - frameTimes[index]).toSorted((a, b) => b - a)`,
  );
  expect(gaps[0]).toBeLessThan(10_000); // it was dead for minutes
});

test('the wheel with Ctrl over the page zooms the canvas, and the first click on a resting card reaches the page', async () => {
  const { x, y, w, h } = (await app.card('Pedidos')).screen;
  await app.page.mouse.move(x + w / 2, y + h / 2);
  await app.page.keyboard.down('Control');
  await app.page.mouse.wheel(0, 200);
  await app.page.keyboard.up('Control');
  await expect.poll(async () => (await app.card('Pedidos')).screen.w).toBeLessThan(w);

  await app.page.mouse.click(x - 200, y + h + 40);
  await app.until(`!${chat('focused')}`);
  // `isTrusted` is true for real input and false for an event sent by a script, so a click merely
  // replayed into the page would not pass.
  await page().evaluate(`document.addEventListener('click', ({ isTrusted }) => (window.clicked = isTrusted))`);
  // Measured again, since the zoom has changed the card's place and size.
  const now = (await app.card('Pedidos')).screen;
  await app.page.mouse.click(now.x + now.w / 2, now.y + now.h / 2);
  await app.until(chat('focused'));
  await expect.poll(() => page().evaluate('window.clicked')).toBe(true);
});

test('the same key turns it back to its terminal, which goes on where it was', async () => {
  await toggle();
  await app.until(`!${chat('shows')} && __kest.terminal('${card}').focused`);
  // A count of 1 after all the tests above means that the page did not start again on the way.
  expect(await app.run(`__kest.chat('${card}').readies`)).toBe(1);
});
