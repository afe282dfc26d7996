/*
 * Gives each kind of failure its test and sets how often or how long it strikes. The first three
 * tests are handed no app. The others run twice, with tmux and without, and in each run they share
 * one app and one terminal, so each finds the terminal as the test before left it.
 */
import { afterAll, beforeAll, describe, test } from 'vitest';
import { WholeApp } from '../window/whole-app.ts';
import { cutLink } from './cut-link.ts';
import { typeWhileFrozen } from './frozen-engine.ts';
import { killWhileChanging } from './killed-engine.ts';
import { killParts } from './killed-parts.ts';
import { killWindow } from './killed-window.ts';
import { sendDamaged } from './damaged-requests.ts';

test('an engine killed 100 times while cards change leaves the old or the new state', () => killWhileChanging(100));
test('a note being written and a message that waits outlive the end of every process', () => killParts());
test('20,000 damaged requests harm neither the engine nor what it keeps', () => sendDamaged(20_000));

describe.each([
  ['tmux', true],
  ['the engine itself', false],
])('with terminals kept by %s', (_, tmux) => {
  let app: WholeApp;
  let terminal: string;

  beforeAll(async () => {
    app = await WholeApp.start({ env: { SHELL: '/bin/sh' }, tmux });
    terminal = await app.terminal(await app.firstWorkspace('Loja'));
  });
  // When the start itself failed there is no app to stop.
  afterAll(() => app?.stop());

  test('what is typed while the engine stands still for 15 s arrives whole', () => typeWhileFrozen(app, terminal, 15));
  test('a killed window comes back to its running terminals', () => killWindow(app, terminal));
  test('a terminal shows all of its output though the link is cut 20 times', () => cutLink(app, terminal, 20));
});
