// An agent that prints what no program should: the real engine, and a small program in the agent's place. What real agents say
// is tried in `test/agents`.
import { existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, assert, beforeAll, expect, test } from 'vitest';
import { parseAttention } from '../src/shared/attention.ts';
import type { ChatConnection } from '../src/shared/chat.ts';
import type { ChatUnread } from '../src/shared/chat-messages.ts';
import { AgentHome, say, THERE } from './agent-home.ts';
import { ChatPage } from './chat-page.ts';
import { TestEngine, until, type TestClient } from './engine.ts';
import { Network, settingsOf, trustServer } from './ssh-server.ts';
import { everyFile } from './traces.ts';

type Card = Awaited<ReturnType<TestClient['card']>>;

/**
 * One home and one engine serve all tests in turn, and many cards share the folder `loja`. Files
 * written there and programs swapped in `bin` outlive a test, so names must differ and programs
 * must be put back.
 */
const agentHome = new AgentHome();
let engine: TestEngine;
let client: TestClient;

beforeAll(async () => {
  await agentHome.open();
  engine = await new TestEngine(agentHome.env).start();
  client = await engine.connect();
});

afterAll(async () => {
  // The engine runs on this home's environment, so it has to end before the folder goes.
  await engine.dispose();
  await agentHome.dispose();
});

test('damaged and endless output harms nothing', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/loja', chat: true });
  const page = await new ChatPage(client, card).attached();
  await page.say('lixo');
  // The second turn proves that the page still follows the agent after the first, and the exact
  // list proves that nothing else became an answer.
  await page.say('de novo');
  assert.deepEqual(page.texts, ['Ouvi: lixo', 'Ouvi: de novo']);
});

test('the files of a card’s folder are found before anything has been said', async () => {
  writeFileSync(join(agentHome.path, 'loja/marmelo.txt'), '');
  const page = await new ChatPage(
    client,
    await client.card({ agent: 'claude', directory: '~/loja', chat: true }),
  ).attached();
  // The reply comes back through `info`, and `fileQuery` in it tells which query the files belong
  // to.
  await page.post('files', { query: 'marm' });
  await expect.poll(() => page.info).toMatchObject({ fileQuery: 'marm', files: ['marmelo.txt'] });
});

test('a message to an agent that is not installed is not sent, and goes out once it is', async () => {
  const program = join(agentHome.path, 'bin/claude');
  renameSync(program, `${program}-later`);
  // Status 127 is what a shell gives for a command it cannot find, so the program is there but
  // acts as if it were not.
  writeFileSync(program, '#!/bin/sh\necho "claude: not found" >&2\nexit 127\n', { mode: 0o755 });
  const page = new ChatPage(client, await client.card({ agent: 'claude', directory: '~/loja', chat: true }));
  // `attached()` would not do here: it waits for a live agent, and none can start yet.
  await client.ask('chat.attach', page.card);
  await page.send('olá');
  await expect.poll(() => page.written).toEqual(['olá: failed']);
  await expect.poll(() => page.last.connection).toMatchObject({ state: 'offline' });
  await expect.poll(() => alerts(page.card.node)).toEqual(['Mensagem não enviada']); // the person may be elsewhere
  // The mode is chosen while no agent runs. It has to show in `info` now, before the real program
  // is back.
  await page.post('mode', { value: 'plan' });
  await until('the mode that it will start in', () => page.info.permissionMode === 'plan');
  // Renaming replaces the failing script in one step, which also puts the program back for the
  // tests that follow.
  renameSync(`${program}-later`, program);
  // The failed message is the only thing written so far, so the first item is the one to resend.
  await page.post('resend', { id: page.sorted[0]!.id });
  await page.hears('Ouvi: olá');
});

test('without its folder neither an agent nor a command of the person runs, elsewhere least of all', async () => {
  const folder = join(agentHome.path, 'projeto');
  mkdirSync(folder);
  const card = await client.card({ agent: 'claude', directory: folder, chat: true });
  const page = await new ChatPage(client, card).attached();
  // The folder goes only after the agent is live, so what follows meets a folder that was there at
  // the start.
  rmSync(folder, { recursive: true });
  // Were the command run in spite of the failed `cd`, the file would appear in the home. The wait
  // for `cd` in the items comes first, since looking for the file any sooner would prove nothing.
  await page.post('shell', { command: 'touch ~/perdido' });
  await expect.poll(() => JSON.stringify(page.sorted)).toContain('cd');
  assert.isFalse(existsSync(join(agentHome.path, 'perdido')));
  await page.post('restart');
  await expect.poll(() => page.last.connection).toMatchObject({ state: 'offline', message: { values: [folder] } });
  // The terminal face must refuse just as the chat does, and name the folder.
  await page.face(false);
  await expect(client.attach(card)).rejects.toThrow(folder);
  await page.face(true);
  mkdirSync(folder);
  await page.post('retry');
  await page.live();
});

test('a chat whose server is away opens by itself once it is back', async () => {
  // Trust is settled while the server still answers; only then is it stopped.
  await trustServer(client, settingsOf(agentHome.server));
  await agentHome.server.stop();
  const there = { target: THERE, agent: 'claude', directory: '~/loja', chat: true };
  const page = new ChatPage(client, await client.card(there));
  await client.ask('chat.attach', page.card);
  const message = { text: expect.stringContaining('recusou a conexão') };
  await expect.poll(() => page.last.connection).toMatchObject({ state: 'connecting', message });
  // Sent once, while there is no connection. Nothing sends it again below, so the answer shows
  // that it was kept until the server was back.
  await page.send('olá');
  await agentHome.server.start();
  await page.hears('Ouvi: olá');
});

test('a message that the agent on a lost server has read is not offered to be sent again', async () => {
  // The engine reaches the server through this network, on its own port and under its own id, so
  // the connection can be cut while the server and the agent on it go on.
  const network = await new Network(agentHome.server.port).start();
  const server = settingsOf(agentHome.server, { id: 'B', name: 'Trem', port: network.port });
  const target = { kind: 'host', alias: await trustServer(client, server) };
  const card = await client.card({ target, agent: 'claude', directory: '~/loja', chat: true });
  const page = await new ChatPage(client, card).attached();
  await page.say('antes');
  network.muffle();
  await page.send('implante');
  // The agent's own files prove that it has read the message. Cutting the line sooner could lose
  // the message on its way, which is another case.
  await until('the record there', () => everyFile(join(agentHome.path, '.claude')).includes('implante'));
  network.drop();
  // Without this wait `live()` would be content with the state from before the loss.
  await until('the loss', () => (page.last.connection as ChatConnection).state !== 'live');
  await page.live();
  // Neither `failed` nor `queued` may remain on the second message, although its fate had to be
  // learned after the connection came back.
  assert.deepEqual(page.written, ['antes: received', 'implante: received']);
  network.dispose();
});

test('what no agent has read is in the message box again when a closed card comes back', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/loja', chat: true });
  const { node, workspace } = card;
  const page = await new ChatPage(client, card).attached();
  await page.send('trabalhe até-depois');
  // The agent must be busy before the next message goes out, or `olá` would be read at once
  // instead of waiting.
  await until('work', () => page.status.busy);
  await page.send('olá');
  await page.intent({ kind: 'archiveNodes', nodes: [node], keepRunning: false });
  await client.ask('history.stop', { workspace, node });
  await client.ask('history.reopen', { workspace, nodes: [node] });
  await page.attached();
  await until('the message', () => page.last.giveBack);
  // Only the waiting message returns; the one that the agent was working on was read and stays out
  // of the box.
  assert.deepEqual(page.last.giveBack, { text: 'olá', images: [] });
});

test('what the person has half written in the terminal comes along to the chat', async () => {
  const page = new ChatPage(client, await client.card({ agent: 'claude', directory: '~/loja' }));
  const terminal = await client.attach(page.card, 200);
  await until('its start', () => terminal.text.includes('[claude new'));
  terminal.type('dito\r');
  await until('its answer', () => terminal.text.includes('[heard dito]'));
  // Typed in two pieces and without a return, so the words are still a draft. The wait for the
  // echo makes sure that both pieces have arrived before the card turns.
  terminal.type('meia fra');
  terminal.type('se');
  await until('the echo', () => terminal.text.includes('meia frase'));
  await page.open();
  await until('the words', () => page.last.giveBack);
  assert.deepEqual(page.last.giveBack, { text: 'meia frase', images: [] });
});

test('what waits is in the message box again when the person stops the agent', async () => {
  const page = await new ChatPage(
    client,
    await client.card({ agent: 'claude', directory: '~/loja', chat: true }),
  ).attached();
  // `trabalhe` followed by a word keeps the agent busy until a file of that name appears in its
  // folder, as the tests below use it. Nobody writes `nunca`, so this work ends only by being
  // stopped.
  await page.send('trabalhe nunca');
  await until('work', () => page.status.busy);
  await page.send('primeiro');
  await page.send('segundo');
  await page.post('interrupt');
  // each goes before what is in the box
  await until('the first message', () => (page.last.giveBack as ChatUnread | undefined)?.text === 'primeiro');
  // With `primeiro` as the last of two calls, `segundo` came before it. Put in front of each other
  // in that order, they stand in the box as they were written.
  assert.equal(page.calls.filter((fn) => fn === 'giveBack').length, 2);
});

test('an agent does not go on with what the person took back before it had begun', async () => {
  const page = await new ChatPage(
    client,
    await client.card({ agent: 'claude', directory: '~/loja', chat: true }),
  ).attached();
  await page.say('olá');
  // Both are posted without waiting in between, so the stop can arrive before the agent has begun.
  // The answer to `de novo` then shows that the agent is free and not stuck in work that never
  // ends.
  await Promise.all([page.send('trabalhe nunca'), page.post('interrupt')]);
  await page.say('de novo');
});

test('a card that is to turn to its terminal leaves nobody in the middle of a sentence', async () => {
  const page = await new ChatPage(
    client,
    await client.card({ agent: 'claude', directory: '~/loja', chat: true }),
  ).attached();
  await page.send('trabalhe frase');
  await until('work', () => page.status.busy);
  await page.face(false);
  // Two things now hold the card back: the agent at work and a draft in the box. The file below
  // ends the first, the empty draft the second.
  await page.post('draft', { text: 'e de' });
  writeFileSync(join(agentHome.path, 'loja/frase'), '');
  await page.hears('Ouvi: trabalhe frase');
  await page.post('draft', { text: 'e depois' });
  // The agent has finished, but the draft is not empty, so the turn still waits.
  assert.equal(page.last.switchPending, true);
  await page.post('draft', { text: '' });
  await until('the terminal', () => page.last.switchPending === false);
});

/**
 * Reads the newest event alone, so an alert that has since been taken away no longer counts. It
 * uses the current `client`, which one test replaces.
 */
const alerts = (node: string): string[] =>
  parseAttention(client.events.findLast(({ name }) => name === 'attention.changed')?.payload).flatMap((alert) =>
    alert.node === node ? alert.reason : [],
  );

// Each row closes the card without stopping its agent and then brings it back. The row's name is
// also the name of the work and of the file that ends it, so one row's file cannot end the work of
// the other in the shared folder.
test.each([
  [
    'with its workspace',
    ({ workspace: id }: Card) => client.ask('workspace.archive', { id, stopAgents: false }),
    ({ workspace: id }: Card) => client.ask('workspace.restore', { id }),
  ],
  [
    'by itself',
    ({ workspace, node }: Card) => client.change(workspace, { kind: 'archiveNodes', nodes: [node], keepRunning: true }),
    ({ workspace, node }: Card) => client.ask('history.reopen', { workspace, nodes: [node] }),
  ],
])('an agent that finished while its card was away, %s, is told of when that comes back', async (how, close, open) => {
  const card = await client.card({ agent: 'claude', directory: '~/loja', chat: true });
  const page = await new ChatPage(client, card).attached();
  await page.send(`trabalhe ${how}`);
  await until('work', () => page.status.busy);
  await close(card);
  writeFileSync(join(agentHome.path, 'loja', how), '');
  // The page hears the end while the card is still away, so the alert below belongs to work that
  // ended before the card came back.
  await page.hears(`Ouvi: trabalhe ${how}`);
  await open(card);
  await until('its end', () => alerts(card.node).includes('Terminou'));
});

test('an agent that starts again for a choice when it has finished is told of all the same', async () => {
  const page = await new ChatPage(
    client,
    await client.card({ agent: 'claude', directory: '~/loja', chat: true }),
  ).attached();
  await page.send('trabalhe escolha');
  await until('work', () => page.status.busy);
  await page.post('models', { reload: true });
  // Empties what was known, so that `live()` waits for the connection of the agent that starts
  // again and not for the old one's.
  page.last = {};
  writeFileSync(join(agentHome.path, 'loja/escolha'), '');
  await page.live();
  await until('its end', () => alerts(page.card.node).includes('Terminou'));
});

test('what is chosen while an agent starts holds for it', async () => {
  const program = join(agentHome.path, 'bin/claude');
  renameSync(program, `${program}-itself`);
  // The script leaves a sign in the card's folder, waits a second and then becomes the real
  // program, found beside it through `$0`. That second is the gap in which the model and the mode
  // are chosen.
  writeFileSync(program, `#!/bin/sh\ntouch starts\nsleep 1\nexec "$0-itself" "$@"\n`, { mode: 0o755 });
  const page = new ChatPage(client, await client.card({ agent: 'claude', directory: '~/loja', chat: true }));
  await client.ask('chat.attach', page.card);
  await until('its start', () => existsSync(join(agentHome.path, 'loja/starts')));
  await page.post('model', { value: 'opus' });
  await page.post('mode', { value: 'plan' });
  await page.say('oi'); // the agent tells with each turn in which mode it is
  // By now the agent is running, so the program can take its name back for the next tests.
  renameSync(`${program}-itself`, program);
  expect(page.info).toMatchObject({ currentModel: 'opus', permissionMode: 'plan' });
});

test('an agent that ends in the middle of its work calls the person, also when the engine ended with it', async () => {
  const chat = async () =>
    new ChatPage(client, await client.card({ agent: 'claude', directory: '~/loja', chat: true })).attached();
  const alone = await chat();
  await alone.send('caia');
  await until('an alert', () => alerts(alone.card.node).includes('Parou no meio'));
  const page = await chat();
  await page.send('trabalhe nunca');
  await until('work', () => page.status.busy);
  // A killed engine cannot save anything on its way out, so the next one must learn from what was
  // already kept that a turn was cut short.
  await engine.stop('SIGKILL');
  await engine.start();
  // The shared client has to be replaced, because `alerts` reads its events and the old one
  // belonged to the engine that was killed.
  client = await engine.connect();
  await new ChatPage(client, page.card).attached();
  await until('an alert', () => alerts(page.card.node).includes('Parou no meio'));
});

test('an agent that has ended by itself starts again when the person wants it', async () => {
  const chat = async () =>
    new ChatPage(client, await client.card({ agent: 'claude', directory: '~/loja', chat: true })).attached();
  const page = await chat();
  await page.send('caia');
  await until('the end', () => page.status.exitCode !== undefined);
  // Emptied so that any `connection` from here on means that the agent was started again. A
  // message in another card must not cause that.
  page.calls.length = 0;
  await (await chat()).say('olá'); // its card has changed a workspace
  assert.notInclude(page.calls, 'connection');
  await page.send('de novo');
  // `last` still holds the connection from before the end, so its state alone would pass at once;
  // the call has to be seen too.
  await until(
    'the next one',
    () => (page.last.connection as ChatConnection).state !== 'connecting' && page.calls.includes('connection'),
  );
  assert.isUndefined(page.status.exitCode);
  await page.hears('Ouvi: de novo');
  await page.send('caia');
  await until('the end', () => page.status.exitCode !== undefined);
  // Choosing an account is enough to start an agent here, with no message sent. The exit code
  // disappears because each new status replaces the old one whole.
  await page.intent({ kind: 'setTerminalAccount', node: page.card.node, account: 'principal' });
  await until('the one in the chosen account', () => page.status.exitCode === undefined);
});

test('a chat whose agent had ended goes on with what was said in the terminal', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/loja', chat: true });
  const page = await new ChatPage(client, card).attached();
  await page.say('olá');
  await page.send('caia');
  await until('the end', () => page.status.exitCode !== undefined);
  await page.face(false);
  const terminal = await client.attach(card, 200);
  await until('the agent', () => terminal.text.includes('[claude '));
  await say(terminal, 'dito ali');
  await client.ask('chat.attach', card); // the window shows a face before it tells of it
  await page.face(true);
  await until('the next one', () => page.status.exitCode === undefined);
  // `written` puts the fate behind the text, so only the start can be compared.
  await until('the words', () => page.written.some((text) => text.startsWith('dito ali')));
});

test('a conversation that goes on elsewhere gets no second agent, also not in another account', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/loja', chat: true });
  const page = await new ChatPage(client, card).attached();
  await page.say('olá');
  // Asking for the command with which to go on elsewhere makes the engine let go of its own agent,
  // as the wait for `offline` shows.
  await client.ask('terminal.resumeCommand', card);
  const state = () => (page.last.connection as ChatConnection).state;
  await until('the agent to end', () => state() === 'offline');
  page.calls.length = 0;
  await page.intent({ kind: 'setTerminalAccount', node: card.node, account: 'principal' });
  // That nothing happens cannot be waited for, so a second passes and then both the state and the
  // empty list of calls are checked.
  await pause(1000);
  assert.deepEqual([state(), page.calls], ['offline', []]);
});

test('an agent that worked in a deleted card is no longer looked after', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/loja', chat: true });
  const page = await new ChatPage(client, card).attached();
  await page.send('trabalhe nunca');
  const doing = async (): Promise<unknown> => {
    // The last line of the diagnostic is JSON. Without a `sign` in it the result is undefined,
    // which is what the deleted card has to come to.
    const { text } = await client.ask<{ text: string }>('attention.diagnostic', card);
    return (JSON.parse(text.split('\n').at(-1)!) as { sign?: { doing: string } }).sign?.doing;
  };
  await expect.poll(doing).toBe('working');
  await client.change(card.workspace, { kind: 'deleteNodes', nodes: [card.node] });
  await expect.poll(doing).toBeUndefined();
});
