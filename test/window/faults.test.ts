/*
 * Runs the fault routines of `test/long` with small numbers. One app and one terminal are started
 * once and handed to the cases that need them, so each of these must leave both usable for the
 * next; the remaining cases get nothing from here.
 */
import { afterAll, beforeAll, test } from 'vitest';
import { cutLink } from '../long/cut-link.ts';
import { quitWithFrozenBrowser, startBesideFrozenBrowser } from '../long/frozen-browser.ts';
import { typeWhileFrozen } from '../long/frozen-engine.ts';
import { runFull } from '../long/full-disk.ts';
import { killWhileChanging } from '../long/killed-engine.ts';
import { killWindow } from '../long/killed-window.ts';
import { WholeApp } from './whole-app.ts';

// Parts of the running system are killed, frozen and cut off. Each fault lasts seconds here, and longer in `test/long`.

let app: WholeApp;
let terminal: string;

beforeAll(async () => {
  app = await WholeApp.start({ env: { SHELL: '/bin/sh' } });
  const workspace = await app.firstWorkspace('Loja');
  terminal = await app.terminal(workspace);
});
afterAll(() => app?.stop());

test('an engine killed while cards change leaves the old or the new state', () => killWhileChanging(8));
test('what is typed while the engine stands still arrives whole', () => typeWhileFrozen(app, terminal, 2));
test('a killed window comes back to its running terminals', () => killWindow(app, terminal));
test('a terminal shows all of its output however often the link is cut', () => cutLink(app, terminal, 3));
test('a browser that stands still does not keep the program alive', () => quitWithFrozenBrowser());
test('a browser that a killed program has left does not keep the next window away', () => startBesideFrozenBrowser());
test('a full disk loses nothing, and work goes on once there is room', async ({ skip }) => {
  // A returned reason means the disk could not be set up, and the test is then skipped with it
  // instead of failing. Without one, the run went through.
  const reason = await runFull();
  if (reason) skip(`no small disk could be mounted here: ${reason}`);
});
