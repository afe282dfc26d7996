// What the person has started by themselves: agents in the app's terminals, and sessions of their own tmux.
import { join } from 'node:path';
import { afterAll, assert, beforeAll, expect, test } from 'vitest';
import { parseHistorySessions, type HistorySessions } from '../src/shared/history.ts';
import type { SessionList } from '../src/shared/running-sessions.ts';
import type { Target } from '../src/shared/target.ts';
import { AgentHome, HERE, MACHINES, opened, say, THERE } from './agent-home.ts';
import { pause, TestEngine, until, type TestClient } from './engine.ts';
import { settingsOf, trustServer } from './ssh-server.ts';
import { commandLines } from './traces.ts';

const agentHome = new AgentHome();
const home = agentHome.path;
let engine: TestEngine;
let client: TestClient;

beforeAll(async () => {
  await agentHome.open();
  engine = await new TestEngine(agentHome.env).start();
  client = await engine.connect();
  await trustServer(client, settingsOf(agentHome.server));
  // an ended program that nobody has looked at yet must not hide the others
  const { channel } = await client.attach(await client.card({ command: 'sleep 0.2' }));
  await client.ask('terminal.detach', { channel });
});

afterAll(async () => {
  await engine.dispose();
  await agentHome.dispose();
});

const external = () =>
  client.events.flatMap(({ name, payload }) =>
    name === 'agents.external'
      ? [payload as { cards: Record<string, string>; converting: Record<string, string> }]
      : [],
  );

async function allSessions(): Promise<HistorySessions> {
  for (let scan = true; ; scan = false, await pause(50)) {
    const sessions = parseHistorySessions(await client.ask('history.sessions', { scan }));
    if (!scan && sessions.scanning.length === 0) return sessions;
  }
}

const byHand: [agent: string, target: Target][] = [
  ['claude', HERE],
  ['cursor-agent', HERE], // only what it prints at its end tells its conversation
  ['codex', THERE],
];

test.concurrent.each(byHand)('%s, started by hand, is seen and taken over (%o)', async (program, target) => {
  const agent = { 'cursor-agent': 'cursor', agy: 'antigravity' }[program] ?? program;
  const card = await client.card({ target, directory: '~/loja' });
  const terminal = await client.attach(card, 200);
  terminal.type(`export LAMP=acesa; (trap '' INT; sleep 600) & ${program}\r`);
  const { id } = await opened(terminal);
  await say(terminal, 'pinte a porta');
  await until('the mark', () => external().at(-1)?.cards[card.node] === agent);
  assert.deepEqual(await client.ask('terminal.external', card), { agent, working: false });
  if (agent !== 'cursor') {
    const { entries } = await allSessions();
    assert.deepInclude(
      entries.find(({ conversation }) => conversation === id)!,
      { status: 'open', ...card },
    );
  }

  const from = terminal.text.length;
  await client.ask('terminal.convert', { ...card, waitForIdle: true });
  const done = () =>
    client.events.find(({ name, payload }) => name === 'convert.done' && (payload as typeof card).node === card.node);
  await until('the end of the conversion', done);
  assert.deepEqual(done()!.payload, { ...card, title: 'T', agent, ok: true });
  // the person's shell with its variables and its other programs is still there
  assert.deepInclude(await opened(terminal, from), {
    program,
    how: 'resumed',
    id,
    lamp: 'acesa',
    folder: join(home, 'loja'),
  });
  assert.equal((await client.spec(card))?.agent, agent);
  assert.notProperty(external().at(-1)!.cards, card.node);
  const phases = new Set(
    external()
      .map(({ converting }) => converting[card.node])
      .filter(Boolean),
  );
  assert.deepEqual([...phases], ['waiting', 'closing', 'reopening']);
});

test('a conversation that the person has taken up inside a card’s agent is open in that card', async () => {
  const [left, taken] = [await client.card({ agent: 'claude' }), await client.card({ agent: 'claude' })];
  const before = await client.attach(left, 200);
  const { id } = await opened(before);
  await say(before, 'pinte a janela');
  await client.change(left.workspace, { kind: 'deleteNodes', nodes: [left.node] });

  const terminal = await client.attach(taken, 200);
  await opened(terminal);
  const from = terminal.text.length;
  terminal.type(`/resume ${id}\r`);
  await opened(terminal, from);
  const found = (await allSessions()).entries.filter((one) => one.conversation === id && one.target.kind === 'local');
  assert.deepEqual(
    found.map(({ node }) => node),
    [taken.node],
  );
});

test.concurrent.each(MACHINES)(
  'a session of the person’s own tmux on %s comes onto the canvas, and ends with all that is its own',
  async (_, target) => {
    const { kind } = target;
    const [name, other] = [`meu site $0 ${kind}`, `outra ${kind}`];
    /** Two programs for each session, the second one deaf to its end. They are known by how long they sleep. */
    const marks = (session: string): string[] => [1, 2].map((turn) => `7${turn}${session.length}.${process.pid}`);
    for (const session of [name, other]) {
      const [quick, deaf] = marks(session);
      agentHome.tmux('-f', '/dev/null', 'new-session', '-d', '-s', session, '-c', join(home, 'site'), 'bash --norc -i');
      const line = `nohup sleep ${quick} & (trap "" HUP TERM; sleep ${deaf}) &`;
      agentHome.tmux('send-keys', '-t', `=${session}:`, line, 'Enter');
    }
    const sleeping = (session: string): string[] => {
      const lines = commandLines().split('\n');
      return marks(session).filter((mark) => lines.includes(`sleep ${mark}`));
    };
    await until('the programs', () => [name, other].every((session) => sleeping(session).length === 2));

    const look = async () =>
      (await client.ask<SessionList>('sessions.list', { target })).sessions.find((one) => one.name === name);
    const free = { path: join(home, 'site'), kestrun: false, agent: null, external: false, adoptable: true, cards: [] };
    assert.deepInclude(await look(), free);

    const { id: workspace } = await client.ask<{ id: string }>('workspace.create', {
      name: 'A',
      icon: '',
      color: null,
    });
    const change = (intent: object) => client.change<{ node: string }>(workspace, intent);
    const adopt = { kind: 'adoptSession', target, session: name, frame: { x: 0, y: 0, w: 640, h: 400 } };
    const { node: first } = await change(adopt);
    await client.attach({ workspace, node: first });
    await change({ kind: 'deleteNodes', nodes: [first] });
    assert.deepInclude(await look(), free, 'the session outlives its card');
    const { node } = await change(adopt);
    const terminal = await client.attach({ workspace, node });
    terminal.type('echo "aqui:$PWD"\r');
    await until('its answer', () => terminal.text.includes(`aqui:${join(home, 'site')}`));
    assert.deepInclude(await look(), { adoptable: false, cards: [{ workspace, node }] });
    terminal.type(`cd /usr; true | { sleep 0.5; printf 'in %s' front; sleep 60; }\r`); // their first one has ended
    await until('the programs', () => terminal.text.includes('in front'));
    assert.deepEqual(await client.ask('terminal.cwd', { workspace, node }), { directory: '/usr' });

    await client.ask('sessions.end', { target, session: name });
    assert.deepEqual([sleeping(name), sleeping(other)], [[], marks(other)]);
    assert.isUndefined(await client.spec({ workspace, node }));
    const left = agentHome.tmux('list-sessions', '-F', '#{session_name}').split('\n');
    assert.include(left, other);
    assert.notInclude(left, name);
    await client.ask('sessions.end', { target, session: other });
  },
);

test.each(MACHINES)('a card tells the folder that its shell is in, on %s', async (_, target) => {
  const card = await client.card({ target, directory: '~/loja' });
  const terminal = await client.attach(card, 200);
  const shows = (directory: string) => expect.poll(async () => (await client.spec(card))?.directory).toBe(directory);
  terminal.type('cd ~/site\r');
  await shows('~/site');
  terminal.type('cd /tmp\r');
  await shows('/tmp');
  terminal.type('cd\r');
  await shows('~');
});
