// The real agents in a terminal, in a chat, and in a new engine: one conversation, and what the person has chosen for it.
import { afterAll, beforeAll, expect, test } from 'vitest';
import { ChatPage } from '../chat-page.ts';
import { pause, TestEngine, until, type TestClient } from '../engine.ts';
import { COLS, RealAgents, ROWS, shows, write } from './real-agents.ts';

/**
 * Moves one conversation between the terminal, the chat and a new engine, and checks that its
 * words, its unsent text and the person's choices come along. A test opens a card in one of the
 * two faces, says or sets something there, then switches and looks from the other side; turn does
 * the way to the chat and measures it. Most tests run at the same time on one engine, so the times
 * measured include the load of the others. The two that are not concurrent need more care, as one
 * of them kills the engine and puts a new client in the shared variable.
 */
const agents = new RealAgents();
let engine: TestEngine;
let client: TestClient;

beforeAll(async () => {
  await agents.open();
  engine = await new TestEngine(agents.env).start();
  client = await engine.connect();
});

afterAll(async () => {
  await engine.dispose();
  await agents.dispose();
});

/**
 * What the terminal shows when the agent can take keys. Claude Code's line of hints differs from
 * start to start, hence several patterns.
 */
const READY = { claude: /shortcuts|for agents|auto mode|manual/, codex: /Ask Codex/ };
const BOTH = ['claude', 'codex'] as const;

/** As the window does it: the page comes before the card is known to show it. */
async function turn(page: ChatPage): Promise<number> {
  // Emptied before the clock starts, so that live waits for what this turn brings and not for what
  // an earlier one left.
  page.last = {};
  const began = performance.now();
  await client.ask('chat.attach', page.card);
  await page.face(true);
  await page.live();
  return performance.now() - began;
}

test.concurrent.each(BOTH)('%s turns from its terminal to the chat and back at once, with its words', async (agent) => {
  const times: number[] = [];
  // Five cards with two turns each give ten times for an agent.
  for (let card = 0; card < 5; card++) {
    const page = new ChatPage(client, await client.card({ agent, directory: '~/work' }));
    const terminal = await client.attach(page.card, COLS, ROWS);
    await shows(terminal, READY[agent]);
    await write(terminal, 'said in the terminal');
    await shows(terminal, /You said/);
    await pause(500);
    times.push(await turn(page));
    expect(page.written).toEqual(['said in the terminal: received']);
    await page.face(false);
    await shows(await client.attach(page.card, COLS, ROWS), /You said/);
    // The second turn starts from a conversation that has already been in the chat once.
    times.push(await turn(page));
  }
  // the other tests of this file keep the machine busy meanwhile
  expect(Math.min(...times)).toBeLessThan(2000);
  // The fastest of the ten shows what a turn needs by itself; the slowest only has to stay within
  // a wide bound.
  expect(Math.max(...times)).toBeLessThan(10_000);
});

test.concurrent.each(BOTH)('%s in a terminal keeps to its own conversation', async (agent) => {
  const page = new ChatPage(client, await client.card({ agent, directory: '~/work' }));
  await shows(await client.attach(page.card, COLS, ROWS), READY[agent]);
  // The second card talks in the same directory and so has the newer conversation there. A chat
  // that simply took the latest of the folder would show its words.
  const other = await new ChatPage(client, await client.card({ agent, directory: '~/work', chat: true })).attached();
  await other.send('said elsewhere');
  await other.hears('You said: said elsewhere');
  await turn(page);
  expect(page.texts).toEqual([]);
});

test.concurrent.each(BOTH)('what is half written at the prompt of %s comes along to the chat', async (agent) => {
  const page = new ChatPage(client, await client.card({ agent, directory: '~/work' }));
  const terminal = await client.attach(page.card, COLS, ROWS);
  await shows(terminal, READY[agent]);
  terminal.type('?'); // shows the shortcuts, and is no part of the message
  await pause(500);
  terminal.type('half a thought: ');
  await shows(terminal, /half a thought/);
  // Thirty lines are enough for the terminal to fold the paste into a short mark, so the text
  // cannot be read back from the screen.
  const long = Array.from({ length: 30 }, (_, line) => `line ${line} of a long text that was copied elsewhere`).join(
    '\n',
  );
  // The sequences around the text mark a bracketed paste, so the line ends in it do not send the
  // message. They go in as carriage returns, as terminals send them, and must come back as
  // newlines.
  terminal.type(`\x1b[200~${long.replaceAll('\n', '\r')}\x1b[201~`);
  await shows(terminal, /\[Pasted/);
  await turn(page);
  await until('the words', () => page.last.giveBack);
  expect(page.last.giveBack).toEqual({ text: `half a thought: ${long}`, images: [] });
});

/**
 * The keys of the choices are the types of the posts to the page. In the first pattern [^]* also
 * matches across lines, since model and mode stand in different places on the screen.
 */
const CHOSEN = {
  claude: { choices: { mode: 'plan', model: 'haiku' }, terminal: /Haiku[^]*plan mode on/ },
  codex: { choices: { mode: 'readOnly', model: 'gpt-6-luna', effort: 'high' }, terminal: /GPT-6-Luna high/i },
};

test.concurrent.each(BOTH)('what the person chooses in the chat holds in the terminal: %s', async (agent) => {
  const page = await new ChatPage(client, await client.card({ agent, directory: '~/work' })).open();
  await page.send('hello');
  await page.hears('You said: hello');
  const { choices, terminal: shown } = CHOSEN[agent];
  // For Claude Code this posts mode with "plan", then model with "haiku".
  for (const [type, value] of Object.entries(choices)) await page.post(type, { value });
  await until('the mode', () => page.info.permissionMode === choices.mode);
  await page.face(false);
  const terminal = await client.attach(page.card, COLS, ROWS);
  await shows(terminal, shown);
  await write(terminal, 'run touch chosen.txt');
  await pause(1500);
  // An empty reading means there is no such content: neither plan mode nor read-only lets the
  // command write within the pause.
  expect(agents.read('chosen.txt')).toBe('');
  terminal.type('\x1b'); // it has asked, or cannot do it
  await turn(page);
  expect(page.info).toMatchObject({ permissionMode: choices.mode });
});

const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

test('a mode that the person changes in the terminal holds in the chat', async () => {
  const page = await new ChatPage(client, await client.card({ agent: 'claude', directory: '~/work' })).open();
  await page.send('hello');
  await page.hears('You said: hello');
  expect(page.info.permissionMode).toBe('default');
  await page.face(false);
  const terminal = await client.attach(page.card, COLS, ROWS);
  await shows(terminal, READY.claude);
  // The sequence for Shift+Tab, which moves Claude Code to its next mode, here from default to
  // accepting edits.
  terminal.type('\x1b[Z');
  await shows(terminal, /accept edits on/);
  // A turn in the new mode, so that the conversation holds it before the chat takes over.
  await write(terminal, 'more');
  await shows(terminal, /You said: more/);
  await pause(500);
  await turn(page);
  expect(page.info.permissionMode).toBe('acceptEdits');
});

test('a conversation goes on in a new engine, without the agent that the killed one left behind', async () => {
  const pages = await Promise.all(
    BOTH.map(async (agent) =>
      new ChatPage(client, await client.card({ agent, directory: '~/work', chat: true })).attached(),
    ),
  );
  for (const page of pages) {
    await page.send('hello');
    await page.hears('You said: hello');
    // The command would write to the file some time later, so an agent that outlived its engine
    // would give itself away.
    await page.send('later echo late >>late.txt');
  }
  await until('work', () => pages.every(({ status }) => status.busy));
  const unread = { text: 'this waits', images: [{ mediaType: 'image/png', data: PIXEL }] };
  // With now false the message waits behind the running turn, and no agent has read it when the
  // engine dies.
  for (const page of pages) await page.post('send', { ...unread, now: false });
  // SIGKILL cannot be caught, so the engine has no chance to end its agents or to store anything
  // more.
  await engine.stop('SIGKILL');
  await engine.start();
  client = await engine.connect();
  for (const { card } of pages) {
    const again = await new ChatPage(client, card).attached();
    expect(again.texts[0]).toBe('You said: hello');
    // The waiting message returns whole, with its picture, for the person to send; it is not sent
    // by the new engine.
    expect(again.last.giveBack).toEqual(unread);
    // The cut turn is closed with a result that says why, so the page does not wait for it.
    expect(again.sorted.at(-1)).toMatchObject({ kind: 'result', stats: { subtype: 'agent_ended' } });
    await again.send('and now');
    await again.hears('You said: and now');
    expect(again.texts).toEqual(['You said: hello', 'You said: and now']);
  }
  // Time for a leftover agent to run its late command; the file must still be empty after it.
  await pause(3000);
  expect(agents.read('late.txt')).toBe('');
});

test.concurrent(
  'a chat ends for the line that takes its conversation to any terminal, until it is wanted back',
  async () => {
    const page = await new ChatPage(client, await client.card({ agent: 'claude', directory: '~/work' })).open();
    await page.send('begin here');
    await page.hears('You said: begin here');
    const { line } = await client.ask<{ line: string }>('terminal.resumeCommand', page.card);
    // Asking for the line already ends the chat, so that two agents do not write in one
    // conversation.
    expect(page.last.connection).toMatchObject({ state: 'offline' });
    await shows(await client.attach(await client.card({ command: line }), COLS, ROWS), /You said: begin here/);
    // Attaching alone must not bring the agent back, as the conversation may be open in a
    // terminal; only the retry below does.
    await client.ask('chat.attach', page.card); // a window that opens anew
    expect(page.last.connection).toMatchObject({ state: 'offline' });
    await page.post('retry');
    await page.live();
    expect(page.texts).toContain('You said: begin here');
  },
);
