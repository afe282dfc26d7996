// Chats from end to end: the real engine, and small programs that speak the agents' protocols.
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, assert, beforeAll, expect, test } from 'vitest';
import type { AgentAccount } from '../src/shared/agent-accounts.ts';
import type { AttentionItem, Work } from '../src/shared/attention.ts';
import type { ChatConnection } from '../src/shared/chat.ts';
import type { SavedConversation } from '../src/shared/conversations.ts';
import type { Target } from '../src/shared/target.ts';
import { AgentHome, HERE, MACHINES, opened, say, THERE } from './agent-home.ts';
import { ChatPage } from './chat-page.ts';
import { pause, TestEngine, until, type TestClient } from './engine.ts';
import { settingsOf, trustServer } from './ssh-server.ts';

const agentHome = new AgentHome();
const { path: home, server } = agentHome;
let engine: TestEngine;
let client: TestClient;

beforeAll(async () => {
  await agentHome.open();
  engine = await new TestEngine(agentHome.env).start();
  client = await engine.connect();
  await trustServer(client, settingsOf(server));
});

afterAll(async () => {
  await engine.dispose();
  await agentHome.dispose();
});

const chat = async (agent = 'claude', target: Target = HERE): Promise<ChatPage> =>
  new ChatPage(client, await client.card({ agent, target, directory: '~/loja' })).open();

test.each(MACHINES)('a conversation with tools on %s', async (_, target) => {
  const page = await chat('claude', target);
  assert.equal(page.calls[0], 'reset');
  assert.deepInclude(page.info, { agent: 'claude', permissionMode: 'plan', subscription: 'max' });
  await page.send('rode make test');
  const request = await page.request();
  assert.deepInclude(request, { kind: 'permission', toolName: 'Bash', input: { command: 'make test' } });
  assert.equal(page.tools[0]?.status, 'running');
  await page.post('allow', { id: request.id, suggestion: 0 });
  const twice = await page.post('allow', { id: request.id }).catch((error: Error) => error.message);
  assert.equal(twice, 'Isso não espera mais uma resposta.');
  await page.hears('Ouvi: rode make test');
  assert.deepInclude(page.tools[0], { status: 'done', output: 'rodou sempre' });
  assert.include(page.tools[0]!.result, { stdout: 'rodou sempre: make test' });
  assert.include(
    page.sorted.find(({ kind }) => kind === 'text'),
    { html: '<p>Ouvi: <strong>rode make test</strong></p>\n' },
  );

  await page.say('leia a.ts b.ts c.ts');
  const [group] = page.groups.values();
  assert.include(group, { label: 'Leu 3 arquivos', failed: 0, waiting: false });
  assert.deepEqual(
    page.sorted.filter((item) => item.group === group!.id).map(({ id }) => id),
    [...group!.members],
  );
  assert.deepEqual(page.written, ['rode make test: received', 'leia a.ts b.ts c.ts: received']);
  assert.deepEqual(
    page.sorted.flatMap((item) => (item.kind === 'result' ? item.stats.costUSD : [])),
    [0.25, 0.25],
  );
});

test('a refusal and an answer reach the agent, and so does a message from outside the page', async () => {
  const page = await chat();
  await client.ask('terminal.send', { ...page.card, text: 'Sobre a.ts:1' });
  await page.hears('Ouvi: Sobre a.ts:1');
  await page.send('rode rm -rf .');
  await page.post('deny', { id: (await page.request()).id, message: 'use o git' });
  await page.hears('Ouvi: rode rm -rf .');
  assert.include(page.tools[0], { status: 'error', output: 'use o git' });
  await page.send('pergunte');
  const { id, kind } = await page.request();
  assert.equal(kind, 'question');
  await page.post('answer', { id, answers: { 'Qual cor?': 'Azul' } });
  await page.hears('Ouvi: pergunte');
  assert.equal(page.tools[1]?.output, '{"Qual cor?":"Azul"}');
});

test('a subagent’s steps stand in its card, with its report', async () => {
  const page = await chat();
  await page.say('delegue a busca');
  const task = page.sorted.find((item) => item.kind === 'tool')!;
  assert.include(page.tools[0], { name: 'Task', status: 'done', outputHTML: '<h1>Achei</h1>\n' });
  assert.include(
    page.sorted.find(({ parent }) => parent === task.id),
    { kind: 'text', source: 'procurando' },
  );
});

test('a chat tells when its agent works, asks and has finished', async () => {
  const page = await chat();
  const { node } = page.card;
  const alert = async () => {
    const { items } = await client.ask<{ items: AttentionItem[] }>('attention.list');
    const { kind, reason, text } = items.find((item) => item.node === node) ?? {};
    return [kind, reason, text].join(' ');
  };
  const works = () => (client.events.findLast(({ name }) => name === 'work.changed')!.payload as Work).cards;
  await page.send('rode make');
  const { id } = await page.request();
  await expect.poll(alert).toMatch(/^asking Pediu permissão/);
  await page.post('allow', { id });
  await page.hears('Ouvi: rode make');
  await expect.poll(alert).toBe('done Terminou Ouvi: **rode make**');
  await page.send('trabalhe 60000');
  await expect.poll(works).toContain(node);
  await page.post('interrupt');
  await expect.poll(works).not.toContain(node);
  assert.equal(await alert(), '  ');
});

test('an agent ends with its card', async () => {
  const page = await chat();
  await page.say('quem');
  const pid = Number(page.texts.find((text) => text.startsWith('pid'))!.slice(4));
  await page.intent({ kind: 'deleteNodes', nodes: [page.card.node] });
  await expect.poll(() => existsSync(`/proc/${pid}`), { timeout: 15_000 }).toBe(false);
});

test('what waits is dropped when the person stops the agent, and goes first when they hurry it', async () => {
  const page = await chat();
  await page.send('trabalhe 60000');
  await until('work', () => page.status.busy);
  await page.send('um');
  await page.send('dois');
  assert.deepEqual(page.written.slice(1), ['um: queued', 'dois: queued']);
  await page.post('interrupt');
  await until('the end', () => !page.status.busy);
  assert.deepEqual(page.written.slice(1), ['um: dropped', 'dois: dropped']);

  await page.send('trabalhe 60000');
  await until('work', () => page.status.busy);
  await page.send('três');
  await page.send('quatro', true);
  await page.hears('Ouvi: três');
  assert.deepEqual(page.texts, ['Ouvi: quatro', 'Ouvi: três']);
  assert.deepEqual(page.written.slice(-2), ['quatro: received', 'três: received']);
});

test('a chat goes on after a new start of the engine, with its draft and its choices', async () => {
  const page = await chat();
  await page.say('lembre disto');
  await page.post('model', { value: 'opus' });
  await until('the model', () => page.info.currentModel === 'opus');
  await page.post('draft', { text: 'ainda não' });
  await page.send('trabalhe 60000');
  await until('work', () => page.status.busy);
  await page.send('isto espera');
  const before = page.sorted
    .slice(0, -1)
    .filter(({ kind }) => kind !== 'result')
    .map(({ id, kind }) => [kind, id]);

  await engine.stop();
  await engine.start();
  client = await engine.connect();
  const again = new ChatPage(client, page.card);
  await again.attach();
  assert.deepEqual(
    again.sorted.map(({ id, kind }) => [kind, id]),
    before,
  );
  assert.equal(again.last.draft, 'isto espera\n\nainda não');
  assert.equal(again.info.currentModel, 'opus');
  await again.say('e agora?');
  assert.equal(again.info.sessionID, page.info.sessionID);
});

test.each(['claude', 'codex'])('%s goes on in a terminal, and in the chat again', async (agent) => {
  const page = await chat(agent);
  await page.say('comece aqui');
  await page.send('trabalhe 700');
  await until('work', () => page.status.busy);
  await page.face(false);
  assert.isTrue(page.last.switchPending);
  assert.isTrue((await client.spec(page.card))?.chat);
  await page.face(true);
  assert.isFalse(page.last.switchPending);
  await page.face(false);
  await until('the terminal', async () => !page.status.busy);
  await until('the face', () => page.last.switchPending === false);
  assert.isFalse((await client.spec(page.card))?.chat);

  const terminal = await client.attach(page.card, 200);
  assert.include(await opened(terminal), { how: 'resumed', id: page.info.sessionID });
  if (agent === 'claude') await say(terminal, 'dito no terminal');
  page.last = {};
  await page.open();
  await until('the end of the terminal', () => terminal.exit);
  if (agent === 'claude') assert.include(page.written, 'dito no terminal: received');
  await page.say('de volta');
  assert.include(page.texts, 'Ouvi: comece aqui');
});

test('a chat ends for the line that takes its conversation to any terminal, until the person wants it back', async () => {
  const page = await chat();
  await page.say('comece aqui');
  const { line } = await client.ask<{ line: string }>('terminal.resumeCommand', page.card);
  assert.include(page.last.connection, { state: 'offline' });
  const elsewhere = await client.attach(await client.card({ command: line }), 200);
  assert.include(await opened(elsewhere), { how: 'resumed', id: page.info.sessionID });
  await client.ask('chat.attach', page.card); // a window that opens anew
  assert.include(page.last.connection, { state: 'offline' });
  await page.post('retry');
  await page.live();
  await page.say('de volta');
  assert.include(page.texts, 'Ouvi: comece aqui');

  await client.ask('terminal.resumeCommand', page.card);
  await page.face(false); // the person looks at the terminal in between
  page.last = {};
  await page.open();
});

test('a chat goes on in another account, with its conversation', async () => {
  const made = { target: HERE, agent: 'claude', kind: 'subscription', name: 'Nova', folder: '~/.claude-nova' };
  const { account } = await client.ask<{ account: AgentAccount }>('agents.accounts.create', made);
  const page = await chat();
  await page.say('mude a cor');
  page.last = {};
  await page.intent({ kind: 'setTerminalAccount', node: page.card.node, account: account.id, carry: true });
  await page.live();
  await page.say('e o menu');
  assert.deepEqual(page.texts, ['Ouvi: mude a cor', 'Ouvi: e o menu']);
  const file = `projects/${join(home, 'loja').replace(/[^a-zA-Z0-9]/g, '-')}/${page.info.sessionID}.jsonl`;
  assert.include(readFileSync(join(account.folder, file), 'utf8'), 'e o menu');
});

test('an agent that works in the terminal is not broken off', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/site' });
  const terminal = await client.attach(card, 200);
  await opened(terminal);
  terminal.type('work 2500\r');
  await pause(500);
  const page = new ChatPage(client, card);
  await page.face(true);
  await client.ask('chat.attach', card);
  await until('the wait', () => JSON.stringify(page.last.connection ?? '').includes('ainda trabalha'));
  await page.live();
  assert.include(page.written, 'work 2500: received');
});

test('a chat whose server was lost comes back by itself, with its conversation', async () => {
  const page = await chat('claude', THERE);
  await page.say('antes');
  await server.stop();
  await until('the loss', () => (page.last.connection as ChatConnection).state === 'connecting');
  await server.start();
  await page.live();
  await page.say('depois');
  assert.deepEqual(page.texts, ['Ouvi: antes', 'Ouvi: depois']);
});

test('damaged and endless output harms nothing, and an agent that ends starts again', async () => {
  const page = await chat();
  await page.say('lixo');
  await page.send('morra');
  await until('the end', () => page.status.exitCode !== undefined);
  assert.equal(page.status.exitCode, 3);
  await page.post('restart');
  await until('the agent', () => page.status.exitCode === undefined);
  await page.live();
  await page.say('de novo');
});

test('a command of the person, files, a side question and other conversations', async () => {
  const page = await chat();
  await page.say('primeiro');
  writeFileSync(join(home, 'loja/menu.ts'), '');
  await page.post('files', { query: 'men' });
  await until('the files', () => page.info.fileQuery === 'men');
  assert.deepEqual(page.info.files, ['menu.ts']);

  await page.post('shell', { command: 'echo oi; echo ui >&2; exit 3' });
  await until('the command', () => page.tools[0]?.status === 'error');
  assert.deepEqual(page.tools[0]?.result, { stdout: 'oi\n', stderr: 'ui\n', exitCode: 3 });
  await page.post('shell', { command: 'echo fica; sleep 60' });
  await until('its output', () => page.tools[1]?.result?.stdout);
  await page.post('shellStop', { id: page.sorted.findLast(({ kind }) => kind === 'tool')!.id });
  await until('its end', () => page.tools[1]?.status === 'error');

  await page.post('btw', { question: 'e isto?' });
  await until('the answer', () => (page.last.aside as { html?: string }).html);
  assert.include(page.last.aside as object, { html: '<p><strong>à parte</strong>: e isto? (sabe)</p>\n' });

  const other = await chat();
  await other.post('conversations');
  await until('the list', () => other.last.conversations);
  const list = other.last.conversations as { id: string; title: string }[];
  const found = list.find(({ title }) => title === 'primeiro')!;
  const place = { agent: 'claude', target: HERE, directory: '~/loja', untitled: false };
  const { conversations } = await client.ask<{ conversations: SavedConversation[] }>('conversations.list', place);
  assert.deepInclude(conversations.find(({ id }) => id === found.id)?.owner, page.card);
  await other.post('resume', { id: found.id });
  await until('the conversation', () => other.texts.includes('Ouvi: primeiro'));
});

test('Codex asks, edits and stops', async () => {
  const page = await chat('codex');
  assert.deepInclude(page.info, { agent: 'codex', currentModel: 'gpt', permissionMode: 'workspace' });
  await page.send('rode make');
  const request = await page.request();
  assert.deepInclude(request, { toolName: 'Bash', input: { command: 'make' } });
  await page.post('allow', { id: request.id, suggestion: 0 });
  await page.hears('Ouvi: rode make');
  assert.deepEqual(page.tools[0]?.result, { stdout: 'acceptForSession', exitCode: 0 });
  await page.say('edite');
  const lines = [' x', '-velho', '+novo'];
  assert.deepEqual(page.tools[1]?.input, {
    changes: [{ path: join(home, 'loja/a.ts'), kind: 'update', patch: [{ oldStart: 1, newStart: 1, lines }] }],
  });
  await page.send('trabalhe 60000');
  await until('work', () => page.status.busy);
  await page.post('interrupt');
  await until('the end', () => !page.status.busy);
});
