/*
 * Checks what becomes of a closed or orphaned terminal, by driving a real engine through a test
 * client and asking the shells themselves. A test notes the process number of a card's shell,
 * closes the card or kills the engine, and asks again: the same number means that the session
 * lived on, another that a new one took its place. The last test follows one agent conversation
 * through closing, archiving and deletion, where each step starts from the state that the one
 * before has left.
 */
import { existsSync, mkdtempSync, readFileSync, realpathSync, rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { parseOpened } from '../src/shared/answers.ts';
import {
  parseHistoryList,
  parseHistorySessions,
  type HistoryList,
  type HistorySessions,
  type Reopened,
  type TailMessage,
} from '../src/shared/history.ts';
import { sameTarget } from '../src/shared/target.ts';
import { AgentHome, MACHINES, opened, say } from './agent-home.ts';
import { settingsOf, trustServer } from './ssh-server.ts';
import { TestEngine, until, type TestClient, type TestTerminal } from './engine.ts';

interface Card {
  readonly workspace: string;
  readonly node: string;
}

/**
 * Counts across all tests of the file, since a terminal that is attached again may still show
 * earlier answers, and a number used twice would let an old one pass for the new.
 */
let questions = 0;

/** The shell's own process number. Older answers may be drawn anew. */
async function pidOf(terminal: TestTerminal): Promise<string> {
  // The closing colon makes the match wait for the whole number: from a half-arrived "pid:12" of
  // "pid:1234:" nothing is taken yet.
  const answer = new RegExp(`answer ${++questions} pid:(\\d+):`);
  const told = (): string | undefined => answer.exec(terminal.text)?.[1];
  // The terminal echoes what is typed, so the quotes break up the phrase: the screen first shows
  // answer' '3 pid:$$: and only the output reads answer 3 pid:1234:, which is what the pattern
  // wants.
  terminal.type(`echo answer' '${questions} pid:$$:\r`);
  await until('the shell', told);
  return told()!;
}

const change = (client: TestClient, { workspace }: Card, intent: object) => client.change(workspace, intent);

const close = (client: TestClient, card: Card, keepRunning = false) =>
  change(client, card, { kind: 'archiveNodes', nodes: [card.node], keepRunning });

const reopen = (client: TestClient, { workspace, node }: Card): Promise<Reopened> =>
  client.ask<Reopened>('history.reopen', { workspace, nodes: [node] });

async function history(client: TestClient, { workspace }: Card): Promise<HistoryList> {
  return parseHistoryList(await client.ask('history.list', { workspace, connect: false }));
}

/** A path with what every computer has, but without tmux. */
function plainPath(): string {
  // The engine finds only these programs, so it has to hold the session itself. The caller removes
  // the folder.
  const folder = mkdtempSync('/tmp/kp-');
  for (const program of ['sh', 'cat', 'mktemp', 'rm', 'sleep']) symlinkSync(`/bin/${program}`, join(folder, program));
  return folder;
}

// The rows are evaluated while the tests are collected, so the folder exists before beforeAll
// runs; afterAll removes it, for the one row that has a PATH.
describe.each([
  ['in tmux', {}],
  ['held by the engine itself', { PATH: plainPath() }],
])('a closed terminal %s', (_, env) => {
  let engine: TestEngine;
  let client: TestClient;

  beforeAll(async () => {
    engine = await new TestEngine({ SHELL: '/bin/sh', ...env }).start();
    client = await engine.connect();
  });
  afterAll(async () => {
    await engine.dispose();
    if ('PATH' in env) rmSync(env.PATH, { recursive: true });
  });

  test('comes back with the same process, by its notice, by undo, and by undo after redo', async () => {
    const card = await client.card();
    const pid = await pidOf(await client.attach(card));
    await close(client, card);
    expect(await reopen(client, card)).toEqual({
      workspace: card.workspace,
      nodes: [card.node],
    });
    expect(await pidOf(await client.attach(card))).toBe(pid);
    // Closing and reopening are two steps to take back. From the open card, undo closes it, undo
    // opens it, redo closes it, redo opens it, and the last undo closes it again, which the
    // missing spec confirms before one more undo brings it back.
    for (const kind of ['undo', 'undo', 'redo', 'redo', 'undo']) await change(client, card, { kind });
    expect(await client.spec(card)).toBeUndefined();
    await change(client, card, { kind: 'undo' });
    expect(await pidOf(await client.attach(card))).toBe(pid);
  });

  test('comes back with its last lines and in its last folder once its session has ended', async () => {
    const card = await client.card();
    const terminal = await client.attach(card);
    const pid = await pidOf(terminal);
    terminal.type("cd /usr; echo last' 'words\r");
    await until('the answer', () => terminal.text.includes('last words'));
    // Discarding is used here because the session has to end. The process must be gone from /proc
    // before the undo, or the card could come back to the old shell and the number would not
    // change.
    await change(client, card, { kind: 'discardNodes', nodes: [card.node] });
    await until('the end of the session', () => !existsSync(`/proc/${pid}`));
    await change(client, card, { kind: 'undo' });
    const again = await client.attach(card);
    await until('the old lines', () => /last words[^]*\[Kestrun\]/.test(again.text));
    expect(await pidOf(again)).not.toBe(pid);
    again.type("echo in':'$PWD:\r");
    await until('the folder', () => again.text.includes('in:/usr:'));
  });
});

test('a session that the engine held ends with it, and the next one goes on in its folder, below its last lines', async () => {
  const PATH = plainPath();
  const engine = await new TestEngine({ SHELL: '/bin/sh', PATH }).start();
  try {
    const client = await engine.connect();
    const card = await client.card();
    (await client.attach(card)).type('cd /usr\r');
    // SIGKILL leaves the engine no moment to save anything, so the kill has to wait until the
    // engine has noticed the new folder by itself.
    await expect.poll(async () => (await client.spec(card))?.directory).toBe('/usr');
    await engine.stop('SIGKILL');
    await engine.start();
    // Nothing printed these words in the session: the client hands them over as what it last
    // showed, and they have to appear above the notice.
    const again = await (await engine.connect()).attach(card, 100, 30, { shown: 'last words' });
    await until('the new session', () => /last words[^]*\[Kestrun\] The session ended\.[^]*[#$] /.test(again.text));
    again.type("echo in':'$PWD:\r");
    await until('the folder', () => again.text.includes('in:/usr:'));
  } finally {
    await engine.dispose();
    rmSync(PATH, { recursive: true });
  }
});

test('an engine that is killed in between ends the session in time, and brings it back until then', async () => {
  const engine = await new TestEngine({ SHELL: '/bin/sh' }).start();
  try {
    const first = await engine.connect();
    const cards = [await first.card(), await first.card(), await first.card()] as const;
    const [back, ended, kept] = cards;
    const pids: string[] = [];
    for (const card of cards) pids.push(await pidOf(await first.attach(card)));
    for (const card of cards) await close(first, card, card === kept);
    // Whatever the first engine had planned in its memory for the closed sessions dies with it, so
    // no timer of its own can be what ends the session below.
    await engine.stop('SIGKILL');
    await engine.start();

    const client = await engine.connect();
    await reopen(client, back);
    expect(await pidOf(await client.attach(back))).toBe(pids[0]);
    const runs = (pid: string | undefined): boolean => existsSync(`/proc/${pid}`);
    // Still alive after the restart: without this check a session that ended at once would pass
    // the wait that follows.
    expect(runs(pids[1])).toBe(true);
    await until('the end of the session', () => !runs(pids[1]));
    await reopen(client, ended);
    const terminal = await client.attach(ended);
    await until('the old lines', () => terminal.text.includes(`pid:${pids[1]}:`));
    // By now the time for a session closed without keepRunning is over, so the old number shows
    // that this one outlasts it.
    await reopen(client, kept);
    expect(await pidOf(await client.attach(kept))).toBe(pids[2]);
  } finally {
    await engine.dispose();
  }
});

test.each(MACHINES)(
  'on %s, an agent’s card goes on in its conversation, and a shell after its last lines',
  async (_, target) => {
    const home = await new AgentHome().open();
    const engine = await new TestEngine(home.env).start();
    try {
      const client = await engine.connect();
      await trustServer(client, settingsOf(home.server));

      const shell = await client.card({ target });
      const pid = await pidOf(await client.attach(shell));
      // The shell must be kept running for history.stop to have something to end; reopening then
      // gives the old lines together with a notice.
      await close(client, shell, true);
      await client.ask('history.stop', shell);
      await reopen(client, shell);
      const again = await client.attach(shell);
      await until('the old lines', () => again.text.includes(`pid:${pid}:`) && again.text.includes('[Kestrun]'));

      const card = await client.card({ target, agent: 'codex', title: 'Loja' });
      const begun = await client.attach(card);
      const { id } = await opened(begun);
      await say(begun, 'conserte o menu');
      await change(client, card, {
        ...{ kind: 'archiveNodes', nodes: [card.node], keepRunning: true },
        previews: { [card.node]: 'conserte o menu' },
      });
      const { cards, running } = await history(client, card);
      expect(cards).toMatchObject([{ node: { title: 'Loja' }, preview: 'conserte o menu', keptRunning: true }]);
      expect(running).toEqual([card.node]);

      await client.ask('history.stop', card);
      // Stopping ends only the process: the card stays in the history, where it can still be
      // renamed and reopened.
      expect((await history(client, card)).running).toEqual([]);
      await client.ask('history.rename', { ...card, title: 'Menu' });
      await reopen(client, card);
      expect((await history(client, card)).cards).toEqual([]);
      expect(await opened(await client.attach(card))).toMatchObject({ how: 'resumed', id });

      await close(client, card, true); // by a window that shows it as a chat, and so has no lines of it
      await expect.poll(async () => (await history(client, card)).cards[0]?.preview).toBe('ok');
      await reopen(client, card);

      await client.ask('workspace.archive', { id: card.workspace, stopAgents: true });
      expect(await client.ask('workspace.list')).toMatchObject({ workspaces: [{ id: shell.workspace }] });
      // Archiving may return before the agent has ended. Restoring too early could join the old
      // process, and the card would not count as resumed.
      while ((await history(client, card)).running.length > 0) await pause(50);
      await client.ask('workspace.restore', { id: card.workspace });
      expect(await opened(await client.attach(card))).toMatchObject({ how: 'resumed', id });

      const sessions = async (scan: boolean): Promise<HistorySessions> =>
        parseHistorySessions(await client.ask('history.sessions', { scan }));
      // The first call starts a scan, and the condition then asks again without starting another,
      // until scanning is empty.
      for (await sessions(true); (await sessions(false)).scanning.length > 0;) await pause(50);
      const open = (await sessions(false)).entries.find(({ node }) => node === card.node);
      expect(open).toMatchObject({ title: 'Menu', preview: 'conserte o menu' }); // either can be searched for

      await client.ask('workspace.delete', { id: card.workspace });
      const trash = join(home.path, '.local/share/Trash/files/T/workspace.json');
      expect(JSON.parse(readFileSync(trash, 'utf8'))).toMatchObject({ nodes: [{ title: 'Menu' }] });
      await expect(history(client, card)).rejects.toThrow('não existe mais');

      // its conversation is still there, and goes on in any workspace
      for (await sessions(true); (await sessions(false)).scanning.length > 0;) await pause(50);
      // The conversation alone is not enough to choose by: the target must match too. With its
      // card gone, the entry is outside and is titled by what was said in it, no longer Menu.
      const entry = (await sessions(false)).entries.find(
        (one) => one.conversation === id && sameTarget(one.target, target),
      )!;
      const folder = realpathSync(home.path);
      expect(entry).toMatchObject({ status: 'outside', title: 'conserte o menu', agent: 'codex', folder });
      const asked = { target, agent: 'codex', conversation: id };
      const { messages } = await client.ask<{ messages: TailMessage[] }>('history.tail', asked);
      expect(messages).toContainEqual({ mine: true, text: 'conserte o menu' });
      const frame = { x: 0, y: 0, w: 640, h: 420 };
      const wish = { ...asked, workspace: shell.workspace, folder, title: 'Menu', chat: false, frame };
      const { workspace, nodes } = await client.ask<Reopened>('history.resume', wish);
      const resumed = { workspace, node: nodes[0]! };
      expect(await opened(await client.attach(resumed))).toMatchObject({ how: 'resumed', id, folder });
      // The resumed card is put into a group and selected in the tab view, so that the next
      // resume, which names no group, must land in Cardápio beside it.
      await client.change(workspace, { kind: 'tabsMakeGroup', cards: nodes, name: 'Cardápio' });
      await client.change(workspace, { kind: 'tabsSetView', view: 'tabs', selected: nodes[0]! });
      const chat = await client.ask<Reopened>('history.resume', { ...wish, chat: true });
      const { workspace: shown } = parseOpened(await client.ask('workspace.open', { id: workspace }));
      const made = shown.nodes.find((node) => node.id === chat.nodes[0])!;
      expect([made.terminal!.chat, shown.groups[made.group!]]).toEqual([true, 'Cardápio']);
    } finally {
      await engine.dispose();
      await home.dispose();
    }
  },
);
