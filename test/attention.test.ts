// Agents that work, ask and finish, as the engine tells it: the real engine, tmux and SSH, with stand-ins for the agents.
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { afterAll, assert, beforeAll, expect, test } from 'vitest';
import { parseAttention, parseWork, type AttentionItem, type Work } from '../src/shared/attention.ts';
import { AgentHome, HERE, opened, say, THERE } from './agent-home.ts';
import { TestEngine, until, type TestClient } from './engine.ts';
import { settingsOf, trustServer } from './ssh-server.ts';
import { everyFile } from './traces.ts';

const agentHome = new AgentHome();
let engine: TestEngine;
let client: TestClient;

beforeAll(async () => {
  await agentHome.open();
  engine = await new TestEngine(agentHome.env).start();
  client = await engine.connect();
  await trustServer(client, settingsOf(agentHome.server));
});

afterAll(async () => {
  await engine.dispose();
  await agentHome.dispose();
});

const last = (name: string): unknown => client.events.findLast((event) => event.name === name)?.payload ?? {};
const alertOf = (card: string): AttentionItem | undefined =>
  parseAttention(last('attention.changed')).find(({ node }) => node === card);
const work = (): Work => parseWork(last('work.changed'));
const effects = (): unknown[] => client.events.filter(({ name }) => name === 'effect').map(({ payload }) => payload);

const SIGHT = { frontmost: true, workspace: null, lifted: [], standard: [], selection: [] as string[], visible: null };

const ALERTS = { enabled: true, asking: true, done: true, background: true };

const CASES = [
  ['claude', HERE, { asks: true, said: 'ok' }],
  ['codex', HERE, { asks: true, said: 'ok' }],
  ['cursor', HERE, { asks: false, said: '' }],
  ['claude', THERE, { asks: true, said: 'ok' }],
  ['codex', THERE, { asks: true, said: 'ok' }],
] as const;

test.concurrent.each(CASES)('%s on %o works, asks and finishes', async (agent, target, { asks, said }) => {
  const card = await client.card({ target, agent, directory: '~/loja', title: 'Loja' });
  const { node, workspace } = card;
  const terminal = await client.attach(card, 200);
  await opened(terminal);

  const job = agentHome.work();
  terminal.type(`${job.line}\r`);
  await until('work', () => work().cards.includes(node));
  assert.include(work().workspaces, workspace);
  assert.isAtMost(Date.parse(work().since![node]!), Date.now());
  assert.isUndefined(alertOf(node));
  job.done();
  await until('its end', () => alertOf(node));
  assert.deepInclude(alertOf(node), { kind: 'done', reason: 'Terminou', text: said, workspace });
  assert.notInclude(work().cards, node);
  const notice = { kind: 'notify', title: 'Loja', body: said ? 'Terminou: ok' : 'Terminou', node, workspace };
  await until('a notice', () => effects().some((effect) => isDeepStrictEqual(effect, notice)));

  await client.ask('attention.clear', { node });
  assert.isUndefined(alertOf(node));
  if (!asks) return;
  terminal.type('ask\r');
  await until('a question', () => alertOf(node));
  assert.deepInclude(alertOf(node), { kind: 'asking', reason: 'Pediu permissão' });
  const next = agentHome.work();
  terminal.type(`${next.line}\r`); // the person answers, and the agent goes on
  await until('no question', () => !alertOf(node) && work().cards.includes(node));
  next.done();
});

test('a card that the person looks at does not alert, nor does what they switched off', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/site' });
  const terminal = await client.attach(card, 200);
  await opened(terminal);
  await client.ask('view.state', { ...SIGHT, selection: [card.node] });
  const job = agentHome.work();
  terminal.type(`${job.line}\r`);
  await until('work', () => work().cards.includes(card.node));
  job.done();
  const diagnostic = async () => (await client.ask<{ text: string }>('attention.diagnostic', card)).text;
  await expect.poll(diagnostic).toMatch(/working.*\n.*still.*\n.*seen\n/);
  await client.ask('view.state', SIGHT);
  await client.ask('attention.settings', { ...ALERTS, done: false });
  await say(terminal, 'oi');
  terminal.type('ask\r');
  await until('a question', () => alertOf(card.node));
  assert.equal(alertOf(card.node)!.kind, 'asking');
  await client.ask('attention.settings', { ...ALERTS, enabled: false });
  assert.isUndefined(alertOf(card.node));
});

test('a question that the person saw and left unanswered alerts after all', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/site' });
  const terminal = await client.attach(card, 200);
  await opened(terminal);
  await client.ask('attention.settings', ALERTS);
  await client.ask('view.state', { ...SIGHT, selection: [card.node] });
  await say(terminal, 'oi');
  terminal.type('ask\r');
  const diagnostic = async () => (await client.ask<{ text: string }>('attention.diagnostic', card)).text;
  await expect.poll(diagnostic).toMatch(/asking.*\n.*seen\n/);
  await client.ask('attention.clear', { node: card.node }); // the person scrolls in it
  assert.isUndefined(alertOf(card.node));
  await client.ask('view.state', SIGHT);
  await until('the question', () => alertOf(card.node));
  assert.equal(alertOf(card.node)!.kind, 'asking');
  await client.ask('attention.clear', { node: card.node });
  await client.ask('view.state', { ...SIGHT, workspace: card.workspace });
  assert.match(await diagnostic(), /"comes":false/); // it was put away
  assert.isUndefined(alertOf(card.node));
});

test('an alert goes at once with its workspace, and comes back with it', async () => {
  const { node, workspace: id } = await client.card({ agent: 'claude', directory: '~/site' });
  const terminal = await client.attach({ node, workspace: id }, 200);
  await opened(terminal);
  await say(terminal, 'oi');
  terminal.type('ask\r');
  await until('a question', () => alertOf(node));
  await client.ask('workspace.archive', { id, stopAgents: false });
  assert.isUndefined(alertOf(node));
  await client.ask('workspace.restore', { id });
  await until('the question', () => alertOf(node));
});

test('who finished while the program was closed is told afterwards, and stays told until the person looks', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/site' });
  const terminal = await client.attach(card, 200);
  await opened(terminal);
  const job = agentHome.work();
  terminal.type(`${job.line}\r`);
  await until('work', () => work().cards.includes(card.node));
  for (const _ of ['while it works', 'once more']) {
    await engine.stop();
    job.done();
    await until('its answer', () => everyFile(join(agentHome.path, '.claude/projects')).includes(job.line));
    await engine.start();
    client = await engine.connect();
    await until('its end', () => alertOf(card.node)?.kind === 'done');
  }
  await client.ask('attention.clear', { node: card.node });
});

test('an agent on a server that nobody has opened since the start alerts too', async () => {
  const card = await client.card({ target: THERE, agent: 'claude', directory: '~/site' });
  const terminal = await client.attach(card, 200);
  await opened(terminal);
  const job = agentHome.work();
  terminal.type(`${job.line}\r`);
  await until('work', () => work().cards.includes(card.node));
  await engine.stop();
  await engine.start();
  client = await engine.connect();
  await until('work', () => work().cards.includes(card.node));
  job.done();
  await until('its end', () => alertOf(card.node));
});
