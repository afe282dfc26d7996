// Every process of the program is killed in turn, each time while a note is being written and a message waits for an agent.
import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { expect } from 'vitest';
import type { Opened } from '../../src/shared/answers.ts';
import { AgentHome } from '../agent-home.ts';
import { WholeApp } from '../window/whole-app.ts';

/** How long what was written may wait in the page. */
const SAVED = 500;

/**
 * Each entry pairs a label with the pieces that a command line must contain, all of them, for a
 * process to count as that part. The label also goes into the card's title, the waiting message
 * and the note, so a text left over from an earlier round cannot satisfy a later one.
 */
const PARTS: readonly (readonly [name: string, words: readonly string[]])[] = [
  ['the page', ['--type=renderer']],
  ['the graphics', ['--type=gpu-process']],
  ['the network', ['network.mojom']],
  ['the browser', ['--remote-debugging-pipe', '--app=']],
  ['the engine', ['kest-engine']],
  ['tmux', ['tmux', 'new-session']],
  ['the main process', ['main.cjs']],
];

/** Those of this copy whose command line has all the words. */
function processes(folder: string, words: readonly string[]): number[] {
  // Relies on Linux, where `/proc` has one folder per process, named by its number; other names
  // are passed over.
  return readdirSync('/proc').flatMap((name) => {
    if (!/^\d+$/.test(name)) return [];
    try {
      // Arguments in `cmdline` are separated by NUL bytes, not spaces, so the words are looked for
      // one by one: "tmux new-session" as one phrase would not be found.
      const line = readFileSync(`/proc/${name}/cmdline`, 'utf8');
      return line.includes(folder) && words.every((word) => line.includes(word)) ? [Number(name)] : [];
    } catch {
      return []; // it has just ended
    }
  });
}

/**
 * All rounds share one app and one workspace, so each part is killed in an app that has already
 * come back from the kills before it.
 */
export async function killParts(): Promise<void> {
  const home = await new AgentHome().open();
  const app = await WholeApp.start({ env: home.env });
  try {
    const workspace = await app.firstWorkspace('Loja');
    await app.terminal(workspace, 'Loja', { x: -700, y: 0, w: 600, h: 400 }); // agents in chats need no tmux
    for (const [at, [part, words]] of PARTS.entries()) {
      // Rounds stack downwards: the third has `at` 2 and begins at y 1400, and a height of 620
      // leaves 80 free before the next.
      const frame = { x: 0, y: 700 * at, w: 760, h: 620 };
      const target = { kind: 'local' } as const;
      const [agent, note] = await app.send(workspace, [
        { kind: 'createTerminal', frame, target, title: part, agent: 'claude', directory: '~/loja' },
        { kind: 'createNote', frame: { x: 800, y: 700 * at, w: 340, h: 300 }, text: '' },
      ]);
      await app.until(`__kest.terminal('${agent}')?.state === 'live'`, 15);
      await app.run(`__kest.focusCard('${agent}')`);
      await app.page.keyboard.press('Control+Shift+KeyJ');
      await app.until(`__kest.chat('${agent}')?.ready`, 15);
      const chat = app.page.locator(`.card[data-id="${agent}"]`).frameLocator('iframe.chat-frame');
      // The second text is sent while the first should still occupy the agent; that one is the
      // message looked for after the restart.
      for (const text of ['trabalhe 90000', `espera ${part}`]) {
        await app.run(`__kest.focusCard('${agent}')`);
        await app.page.keyboard.type(text);
        await app.page.keyboard.press('Enter');
        await expect.poll(() => chat.locator('#log').innerText(), { timeout: 10_000 }).toContain(text);
      }
      await app.run(`__kest.focusCard('${note}')`);
      await app.until(`__kest.note('${note}')?.focused`);
      await app.page.keyboard.type(`nota ${part}`);
      await pause(SAVED);

      const victims = processes(app.folder, words);
      // Without this check a part whose command line no longer matches would pass its round with
      // nothing killed.
      expect(victims, part).not.toEqual([]);
      for (const pid of victims) process.kill(pid, 'SIGKILL');
      await pause(1500);
      // What survived the kill gets 1.5 s to react first. The end may fail because the main
      // process is already gone, as in the last round, and that is no failure of the test.
      await app.end('SIGKILL').catch(() => {});
      await app.again();

      const { workspace: kept } = await app.ask<Opened>('workspace.open', { id: workspace });
      expect(kept.nodes.find(({ id }) => id === note)?.note?.text).toBe(`nota ${part}`);
      await app.until(`__kest.chat('${agent}')?.ready`, 15);
      const again = app.page.locator(`.card[data-id="${agent}"]`).frameLocator('iframe.chat-frame');
      // The message may have reached the log or be back in the input field. Either counts as kept,
      // so both are read together.
      const written = async () =>
        (await again.locator('#log').innerText()) + (await again.locator('#input').inputValue());
      await expect.poll(written, { timeout: 15_000 }).toContain(`espera ${part}`);
    }
  } finally {
    // The app goes first, since it was started with the environment of `home`.
    await app.stop();
    await home.dispose();
  }
}
