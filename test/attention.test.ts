// Agents that work, ask and finish, as the engine tells it: the real engine, tmux and SSH, with stand-ins for the agents.
import { isDeepStrictEqual } from 'node:util';
import { afterAll, assert, beforeAll, test } from 'vitest';
import { parseAttention, parseWork, type AttentionItem, type Work } from '../src/shared/attention.ts';
import { AgentHome, HERE, opened, say, THERE } from './agent-home.ts';
import { pause, TestEngine, until, type TestClient } from './engine.ts';
import { settingsOf, trustServer } from './ssh-server.ts';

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

test.concurrent.each(CASES)(
  '%s on %o works, asks and finishes',
  async (agent, target, { asks, said }) => {
    const card = await client.card({ target, agent, directory: '~/loja', title: 'Loja' });
    const { node, workspace } = card;
    const terminal = await client.attach(card, 200);
    await opened(terminal);

    terminal.type('work 9000\r');
    await until('work', () => work().cards.includes(node));
    assert.include(work().workspaces, workspace);
    assert.isBelow(Date.parse(work().since![node]!), Date.now());
    assert.isUndefined(alertOf(node));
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
    terminal.type('work 7000\r'); // the person answers, and the agent goes on
    await until('no question', () => !alertOf(node) && work().cards.includes(node));
  },
  90_000,
);

test('a card that the person looks at does not alert, nor does what they switched off', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/site' });
  const terminal = await client.attach(card, 200);
  await opened(terminal);
  await client.ask('view.state', { ...SIGHT, selection: [card.node] });
  terminal.type('work 9000\r');
  await until('work', () => work().cards.includes(card.node));
  await until('rest', () => !work().cards.includes(card.node));
  await client.ask('view.state', SIGHT);
  await client.ask('attention.settings', { ...ALERTS, done: false });
  await say(terminal, 'oi');
  terminal.type('ask\r');
  await until('a question', () => alertOf(card.node));
  assert.equal(alertOf(card.node)!.kind, 'asking');
  await client.ask('attention.settings', { ...ALERTS, enabled: false });
  assert.isUndefined(alertOf(card.node));
  const { text } = await client.ask<{ text: string }>('attention.diagnostic', { node: card.node });
  assert.match(text, /working.*\n.*still.*\n.*seen\n/);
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
  while (!/asking.*\n.*seen\n/.test(await diagnostic())) await pause(200);
  await client.ask('attention.clear', { node: card.node }); // the person scrolls in it
  assert.isUndefined(alertOf(card.node));
  await client.ask('view.state', SIGHT);
  await until('the question', () => alertOf(card.node));
  assert.equal(alertOf(card.node)!.kind, 'asking');
  await client.ask('attention.clear', { node: card.node });
  await client.ask('view.state', { ...SIGHT, workspace: card.workspace });
  await pause(6000);
  assert.isUndefined(alertOf(card.node)); // it was put away
});

test('who finished while the program was closed is told afterwards, and stays told until the person looks', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/site' });
  const terminal = await client.attach(card, 200);
  await opened(terminal);
  terminal.type('work 6000\r');
  await until('work', () => work().cards.includes(card.node));
  const again = async () => {
    await engine.stop();
    await pause(7000);
    await engine.start();
    client = await engine.connect();
    await until('its end', () => alertOf(card.node)?.kind === 'done');
  };
  await again();
  await again();
  await client.ask('attention.clear', { node: card.node });
});

test('an agent on a server that nobody has opened since the start alerts too', async () => {
  const card = await client.card({ target: THERE, agent: 'claude', directory: '~/site' });
  const terminal = await client.attach(card, 200);
  await opened(terminal);
  terminal.type('work 20000\r');
  await until('work', () => work().cards.includes(card.node));
  await engine.stop();
  await engine.start();
  client = await engine.connect();
  await until('work', () => work().cards.includes(card.node));
  await until('its end', () => alertOf(card.node));
});
