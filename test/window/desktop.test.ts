/*
 * Runs the app on a virtual X display with a window manager and checks how its windows open, move,
 * resize, come to the front and recover. `x` sends input and questions through xdotool and waits
 * for the answer, while `run` leaves a program going in the background. `window` and `place` turn
 * a title into a window id and its geometry. The tests share one app, so the resizing test puts
 * the size back for those that follow; the logout test uses a display of its own. Where one of the
 * four tools is absent, the setup returns early and the tests are skipped.
 */
import { execFileSync, spawn, spawnSync, type ChildProcess } from 'node:child_process';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { PATIENCE } from '../patience.ts';
import { startXServer, type XServer } from '../x-server.ts';
import { TinyApp } from './tiny-app.ts';
import { WholeApp } from './whole-app.ts';

// The window among others, on an X11 desktop that nobody sees: a headless browser knows no window manager. Runs where such a
// desktop can be had.

const there = ['Xvfb', 'openbox', 'xdotool', 'xmessage'].every((tool) => spawnSync('which', [tool]).status === 0);

const started: ChildProcess[] = [];
let server: XServer | undefined;
let app: WholeApp;

/**
 * A function, because `server` gets its value in `beforeAll`, after this line has run.
 */
const onDesktop = () => ({ ...process.env, DISPLAY: server?.display });
const x = (...args: (string | number)[]) =>
  execFileSync('xdotool', args.map(String), { env: onDesktop(), encoding: 'utf8' }).trim();
const run = (program: string, ...args: string[]) => {
  const child = spawn(program, args, { env: onDesktop(), stdio: 'ignore' });
  started.push(child);
  return child;
};

beforeAll(async () => {
  if (!there) return;
  server = await startXServer('-screen', '0', '1600x1000x24');
  run('openbox');
  const flags = '--remote-debugging-port=0';
  app = await WholeApp.start({
    env: { DISPLAY: server.display, KEST_CHROMIUM_FLAGS: flags, KEST_WINDOW_SIZE: '1200x800' },
  });
  await app.page.emulateMedia({ colorScheme: null }); // what the desktop says, and not the test's browser
  await app.firstWorkspace('Loja');
});
afterAll(async () => {
  await app?.stop();
  // Last started, first ended, so the window manager outlives the programs it manages, and the
  // display goes after them all.
  for (const child of started.toReversed()) child.kill();
  server?.stop();
});

/**
 * The name is a pattern, anchored so that a longer title does not match; of several ids, one per
 * line, the first is taken.
 */
const window = (name = 'Kestrun') => x('search', '--onlyvisible', '--name', `^${name}$`).split('\n')[0]!;
/**
 * Reads lines such as `X=90` and gives the numbers as X, Y, WIDTH, HEIGHT; callers cut this order
 * with `slice`.
 */
const place = (name?: string) => {
  const shown = x('getwindowgeometry', '--shell', window(name));
  return ['X', 'Y', 'WIDTH', 'HEIGHT'].map((field) => Number(new RegExp(`^${field}=(.*)$`, 'm').exec(shown)![1]));
};

/**
 * Moves in ten steps with pauses, as a hand would: for `[90, 70]` the fifth step is 45 right and
 * 35 down. The start is computed from the window's present place, so it also works after the
 * window has moved.
 */
async function drag(by: [number, number]): Promise<void> {
  const [left, top] = place() as [number, number];
  const from = [left + 350, top + 30] as const; // the empty canvas between the sidebar and the bars
  x('mousemove', from[0] - 3, from[1], 'sleep', 0.1, 'mousemove', ...from, 'sleep', 0.1, 'mousedown', 1);
  for (let step = 1; step <= 10; step++) {
    x('mousemove', Math.round(from[0] + (by[0] * step) / 10), Math.round(from[1] + (by[1] * step) / 10), 'sleep', 0.05);
  }
  x('sleep', 0.1, 'mouseup', 1);
}

test.runIf(there)('a window that opens in front knows it', async () => {
  await expect.poll(() => app.run('kestNative.windowState().then(({ frontmost }) => frontmost)')).toBe(true);
});

test.runIf(there)('the window is moved, fills the screen, is dragged off it, and has a smallest size', async () => {
  const [left, top] = place() as [number, number];
  await drag([90, 70]);
  await expect.poll(() => place()).toEqual([left + 90, top + 70, 1200, 800]);
  await app.page.locator('.light-zoom').first().click();
  await expect.poll(() => place()).toEqual([0, 0, 1600, 1000]);
  await drag([-200, 150]);
  // X is left out of the comparison. The filled window began at Y 0, so a pull of 150 down ends at
  // 150, with the earlier size of 1200 by 800 back.
  await expect.poll(() => place().slice(1)).toEqual([150, 1200, 800]);
  x('windowsize', window(), 300, 200);
  // 300 by 200 was asked for; the window stops at its smallest size.
  await expect.poll(() => place().slice(2)).toEqual([720, 480]);
  x('windowsize', window(), 1200, 800);
});

test.runIf(there)('a second start raises the window over others', async () => {
  run('xmessage', '-geometry', '900x700+100+100', 'outra');
  await expect.poll(() => x('getactivewindow', 'getwindowname')).toBe('xmessage');
  // The same data folder and engine socket make this start meet the app that already runs. It is
  // expected to end with 0 and leave the raising to the first; if it hung for 20 seconds, its
  // status would be null and the check would fail.
  const env = { ...onDesktop(), KEST_USER_DATA: app.folder, KEST_ENGINE_SOCKET: join(app.folder, 'engine.sock') };
  const again = spawnSync(process.execPath, [join(app.folder, 'dist/main.cjs')], { env, timeout: 20_000 });
  expect(again.status).toBe(0);
  await expect.poll(() => x('getactivewindow', 'getwindowname')).toBe('Kestrun');
});

test.runIf(there)(
  'the settings keep their size, and the colours follow the desktop when they are told to',
  async () => {
    // Waiting begins before the key is pressed, otherwise the window could open unnoticed.
    const opened = app.page.context().waitForEvent('page');
    x('key', 'ctrl+comma');
    const settings = await opened;
    await expect.poll(() => place('Ajustes').slice(2)).toEqual([820, 620]);
    // The pause gives a wrong size time to show; without it the next check could pass on the old
    // size.
    x('windowsize', window('Ajustes'), 1500, 900, 'sleep', 0.3);
    await expect.poll(() => place('Ajustes').slice(2)).toEqual([820, 620]);
    await settings.locator('[name=appearance-system]').click();
    await expect.poll(() => app.run('document.documentElement.dataset.theme')).toBe('light');
  },
);

test.runIf(there)('a page that crashed comes back with the keyboard', async () => {
  await app.loseWindow('page');
  // Set after the crash, since a listener of the lost page would be gone. The key goes through the
  // desktop with no click before it, so it arrives if the window and the page have the keyboard
  // back by themselves.
  await app.run(`void addEventListener('keydown', ({ key }) => (window.pressed = key), true)`);
  x('key', 'F9');
  await app.until(`window.pressed === 'F9'`);
});

test.runIf(there)('the program ends when the person logs out, so that the next start opens a window', async () => {
  const screen = await startXServer();
  const env = { DISPLAY: screen.display, KEST_CHROMIUM_FLAGS: '--remote-debugging-port=0' };
  // An app and a display apart from the shared ones, because the logout is played by stopping the
  // display.
  const tiny = await TinyApp.start({ 'renderer/index.html': '<!doctype html><title>Kestrun</title>' }, env);
  screen.stop();
  // Gives true if the program ends by itself, or false when `PATIENCE` runs out. `stop` comes
  // before the check, so that a failure leaves no program behind.
  const ended = await Promise.race([tiny.ended.then(() => true), pause(PATIENCE, false)]);
  await tiny.stop();
  expect(ended).toBe(true);
});
