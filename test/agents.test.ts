// Coding agents from end to end: the real engine, tmux, and a real SSH server; small programs stand in for the agents.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, assert, beforeAll, test } from 'vitest';
import type { AccountCandidate, AgentAccount } from '../src/shared/agent-accounts.ts';
import type { ConversationLocation, SavedConversation } from '../src/shared/conversations.ts';
import type { ServerTest } from '../src/shared/machine-records.ts';
import type { SessionList } from '../src/shared/running-sessions.ts';
import type { Target } from '../src/shared/target.ts';
import type { TerminalSpec, Workspace } from '../src/shared/workspace.ts';
import { TestEngine, until, type TestClient, type TestTerminal } from './engine.ts';
import { SSHServer } from './ssh-server.ts';

const HERE: Target = { kind: 'local' };
const THERE: Target = { kind: 'host', alias: 'areia' };
const machines = [
  ['this computer', HERE],
  ['a server', THERE],
] as const;

let engine: TestEngine;
let client: TestClient;
let server: SSHServer;
/** The person's home, here and there. */
let home: string;

beforeAll(async () => {
  server = await new SSHServer().start();
  home = server.home;
  mkdirSync(join(home, 'bin'));
  for (const name of ['claude', 'codex', 'cursor-agent', 'agy']) {
    symlinkSync(join(import.meta.dirname, 'stand-in-agent.mjs'), join(home, 'bin', name));
  }
  // a log-in shell sets the path anew
  writeFileSync(join(home, '.bash_profile'), `PATH=${home}/bin:${process.env.PATH}\nPS1='pronto> '\n`);
  writeFileSync(join(home, '.bashrc'), 'echo "Bem-vindo!"; echo\n'); // also before what a command on a server prints
  for (const project of ['loja', 'site']) mkdirSync(join(home, project));
  engine = await new TestEngine({ HOME: home, TMUX_TMPDIR: server.folder, SHELL: '/bin/bash' }).start();
  client = await engine.connect();
  const settings = { id: 'A', alias: '', name: 'Areia', group: null, host: server.host, port: server.port };
  const login = { user: server.user, auth: 'key', keyPath: server.keyPath, keyInVault: false, jumpServerID: null };
  const rest = { environment: [], forwardAgent: false, production: false, trusted: false };
  await client.ask('server.save', { server: { ...settings, ...login, ...rest } });
  const { hostKey } = await client.ask<ServerTest>('server.test', { id: 'A' });
  await client.ask('server.trustHost', { alias: 'areia', fingerprint: hostKey!.fingerprint });
});

/** A server lets only so many terminals in at once. */
async function detachAll(): Promise<void> {
  for (const { channel } of client.terminals.values()) await client.ask('terminal.detach', { channel });
}

afterAll(async () => {
  spawnSync('tmux', ['kill-server'], { env: personal(), stdio: 'ignore' });
  await engine.dispose();
  await server.dispose();
});

/** For the person's own tmux. */
const personal = () => ({ ...process.env, TMUX: undefined, TMUX_TMPDIR: server.folder, HOME: home });

/** What a stand-in tells when it opens. */
async function opened(terminal: TestTerminal, from = 0) {
  const line = /\[([a-z-]+) (\w+):(\S+) in:(\S+) of:(\S+) key:(\S+) lamp:(\S+)\]/;
  await until('the agent', () => line.test(terminal.text.slice(from).replace(/\r?\n/g, '')));
  const [, program, how, id, folder, root, key, lamp] = line.exec(terminal.text.slice(from).replace(/\r?\n/g, ''))!;
  return { program, how, id: id!, folder, root, key, lamp };
}

async function say(terminal: TestTerminal, text: string): Promise<void> {
  terminal.type(`${text}\r`);
  await until('an answer', () => terminal.text.includes(`[heard ${text}]`));
}

const list = async (agent: string, target: Target, directory: string, more = {}): Promise<SavedConversation[]> => {
  const asked = { agent, target, directory, untitled: true, ...more };
  return (await client.ask<{ conversations: SavedConversation[] }>('conversations.list', asked)).conversations;
};

async function specOf({ workspace, node }: { workspace: string; node: string }): Promise<TerminalSpec | undefined> {
  const { workspace: now } = await client.ask<{ workspace: Workspace }>('workspace.open', { id: workspace });
  return now.nodes.find(({ id }) => id === node)?.terminal;
}

for (const [where, target] of machines) {
  test.each(['claude', 'codex'])(
    `%s takes up a chosen conversation in an account and a folder on ${where}`,
    async (agent) => {
      const name = `Trabalho ${where}`;
      const made = {
        target,
        agent,
        kind: 'subscription',
        name,
        folder: `~/.${agent}-t-${target.kind}`,
        isDefault: true,
      };
      const { account } = await client.ask<{ account: AgentAccount }>('agents.accounts.create', made);
      assert.equal(account.folder, join(home, `.${agent}-t-${target.kind}`));

      const start = { agent, target, account: account.id, directory: '~/loja' };
      const card = await client.card(start);
      const first = await client.attach(card, 200);
      const { id } = await opened(first);
      await say(first, 'conserte o menu');

      const saved = await list(agent, target, '~/loja', { account: account.id });
      assert.deepInclude(saved[0], { id, title: 'conserte o menu', owner: { title: 'T', ...card } });
      assert.deepEqual(await list(agent, target, '~/site', { account: account.id }), []);
      assert.isFalse((await list(agent, target, '~/loja')).some((one) => one.id === id));
      const asked = { agent, target, directory: '~/site', account: account.id };
      const found = await client.ask<ConversationLocation>('conversations.locate', { ...asked, id });
      assert.deepEqual(found, { reached: true, folder: join(home, 'loja'), inFolder: false });

      const again = await client.attach(await client.card({ ...start, conversation: id }), 200);
      const root = account.folder;
      assert.deepInclude(await opened(again), { program: agent, how: 'resumed', id, folder: join(home, 'loja'), root });
      const last = await client.attach(await client.card({ ...start, continueLast: true }), 200);
      assert.deepInclude(await opened(last), { how: 'resumed', id });
      const fresh = await client.attach(await client.card({ ...start, directory: '~/site', continueLast: true }), 200);
      assert.deepInclude(await opened(fresh), { how: 'new', folder: join(home, 'site') });
      await detachAll();
    },
  );
}

test.each(machines)('an API key reaches the agent on %s and stands nowhere else', async (_, target) => {
  for (const agent of ['claude', 'codex']) {
    const made = { target, agent, kind: 'apiKey', name: 'Chave', folder: `~/.${agent}-k-${target.kind}` };
    const { account } = await client.ask<{ account: AgentAccount }>('agents.accounts.create', made);
    const key = `sk-${agent}-${target.kind}-0123456789`;
    await client.ask('agents.accounts.setKey', { id: account.id, key });
    const terminal = await client.attach(await client.card({ target, agent, account: account.id }), 200);
    assert.equal((await opened(terminal)).key, key);

    const { accounts } = await client.ask<{ accounts: AgentAccount[] }>('agents.accounts.list');
    assert.deepInclude(
      accounts.find(({ id }) => id === account.id),
      { hasKey: true, cards: 1 },
    );
    assert.notInclude(JSON.stringify(client.events), key);
    assert.notInclude(commandLines(), key);
    for (const folder of [engine.folder, server.folder]) assert.notInclude(everyFile(folder), key);
    await detachAll();
  }
});

const commandLines = (): string => execFileSync('ps', ['-eww', '-o', 'args='], { encoding: 'utf8' });

function everyFile(folder: string): string {
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true });
  return entries
    .filter((entry) => entry.isFile())
    .map((entry) => readFileSync(join(entry.parentPath, entry.name), 'latin1'))
    .join('\n');
}

const external = () =>
  client.events.flatMap(({ name, payload }) =>
    name === 'agents.external'
      ? [payload as { cards: Record<string, string>; converting: Record<string, string> }]
      : [],
  );

const byHand: [agent: string, target: Target][] = [
  ['claude', HERE],
  ['cursor-agent', HERE], // only what it prints at its end tells its conversation
  ['codex', THERE],
];

test.concurrent.each(byHand)(
  '%s, started by hand, is seen and taken over (%o)',
  async (program, target) => {
    const agent = { 'cursor-agent': 'cursor', agy: 'antigravity' }[program] ?? program;
    const card = await client.card({ target, directory: '~/loja' });
    const terminal = await client.attach(card, 200);
    terminal.type(`export LAMP=acesa; (trap '' INT; sleep 600) & ${program}\r`);
    const { id } = await opened(terminal);
    await say(terminal, 'pinte a porta');
    await until('the mark', () => external().at(-1)?.cards[card.node] === agent, 15_000);
    assert.deepEqual(await client.ask('terminal.external', card), { agent, working: false });

    const from = terminal.text.length;
    await client.ask('terminal.convert', { ...card, waitForIdle: true });
    const done = () =>
      client.events.find(({ name, payload }) => name === 'convert.done' && (payload as typeof card).node === card.node);
    await until('the end of the conversion', done, 30_000);
    assert.deepEqual(done()!.payload, { ...card, title: 'T', agent, ok: true });
    // the person's shell with its variables and its other programs is still there
    assert.deepInclude(await opened(terminal, from), {
      program,
      how: 'resumed',
      id,
      lamp: 'acesa',
      folder: join(home, 'loja'),
    });
    assert.equal((await specOf(card))?.agent, agent);
    assert.notProperty(external().at(-1)!.cards, card.node);
    const phases = new Set(
      external()
        .map(({ converting }) => converting[card.node])
        .filter(Boolean),
    );
    assert.deepEqual([...phases], ['waiting', 'closing', 'reopening']);
  },
  60_000,
);

test.each(machines)(
  'a session of the person’s own tmux on %s comes onto the canvas, and ends with all that is its own',
  async (_, target) => {
    const mark = (session: string, turn: number) => `7${turn}${session.length}.${process.pid}`;
    const tmux = (...args: string[]) => execFileSync('tmux', args, { env: personal(), encoding: 'utf8' });
    const name = `meu site $0 ${target.kind}`;
    for (const session of [name, 'outra']) {
      spawnSync(
        'tmux',
        ['-f', '/dev/null', 'new-session', '-d', '-s', session, '-c', join(home, 'site'), 'bash --norc -i'],
        { env: personal() },
      );
      tmux(
        'send-keys',
        '-t',
        `=${session}:`,
        `nohup sleep ${mark(session, 1)} & (trap "" HUP TERM; sleep ${mark(session, 2)}) &`,
        'Enter',
      );
    }
    const sleeping = () =>
      commandLines()
        .match(new RegExp(`^sleep \\d+\\.${process.pid}$`, 'gm'))
        ?.sort() ?? [];
    await until('the programs', () => sleeping().length === 4);

    const look = async () =>
      (await client.ask<SessionList>('sessions.list', { target })).sessions.find((one) => one.name === name);
    const expected = {
      path: join(home, 'site'),
      kestrun: false,
      agent: null,
      external: false,
      adoptable: true,
      cards: [],
    };
    assert.deepInclude(await look(), expected);

    const { id: workspace } = await client.ask<{ id: string }>('workspace.create', {
      name: 'A',
      icon: '',
      color: null,
    });
    let rev = 0;
    const change = (intent: object) =>
      client.ask<{ node: string }>('workspace.intent', { id: workspace, rev: rev++, intent });
    const adopt = { kind: 'adoptSession', target, session: name, frame: { x: 0, y: 0, w: 640, h: 400 } };
    const { node: first } = await change(adopt);
    await client.attach({ workspace, node: first });
    await change({ kind: 'deleteNodes', nodes: [first] });
    assert.deepInclude(await look(), expected, 'the session outlives its card');
    const { node } = await change(adopt);
    const terminal = await client.attach({ workspace, node });
    terminal.type('echo "aqui:$PWD"\r');
    await until('its answer', () => terminal.text.includes(`aqui:${join(home, 'site')}`));
    assert.deepInclude(await look(), { adoptable: false, cards: [{ workspace, node }] });

    await client.ask('sessions.end', { target, session: name });
    assert.deepEqual(sleeping(), [`sleep ${mark('outra', 1)}`, `sleep ${mark('outra', 2)}`]);
    assert.isUndefined(await specOf({ workspace, node }));
    assert.equal(tmux('list-sessions', '-F', '#{session_name}'), 'outra\n');
    await client.ask('sessions.end', { target, session: 'outra' });
  },
);

test('an agent’s card goes on in its own conversation after the computer was off', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/site', continueLast: true });
  const before = await client.attach(card, 200);
  const { id } = await opened(before);
  await say(before, 'troque o rodapé');
  const other = await client.attach(await client.card({ agent: 'claude', directory: '~/site' }), 200);
  await say(other, 'outro assunto');
  assert.lengthOf(await list('claude', HERE, '~/site'), 2);

  execFileSync('tmux', ['-S', join(engine.folder, 'engine/tmux.sock'), 'kill-server']);
  await until('the end', () => before.exit);
  assert.deepInclude(await opened(await client.attach(card, 200)), { how: 'resumed', id });
});

test('a card’s agent starts again in another account, with its conversation, and in the main one when that is deleted', async () => {
  const made = { target: HERE, agent: 'claude', kind: 'subscription', name: 'Nova', folder: '~/.claude-nova' };
  const { account } = await client.ask<{ account: AgentAccount }>('agents.accounts.create', made);
  const card = await client.card({ agent: 'claude', directory: '~/loja' });
  const terminal = await client.attach(card, 200);
  const { id } = await opened(terminal);
  await say(terminal, 'mude a cor');

  const move = { kind: 'setTerminalAccount', node: card.node, account: account.id, carry: true };
  let from = terminal.text.length;
  await client.ask('workspace.intent', { id: card.workspace, rev: 1, intent: move });
  assert.deepInclude(await opened(terminal, from), { how: 'resumed', id, root: join(home, '.claude-nova') });

  from = terminal.text.length;
  await client.ask('agents.accounts.delete', { id: account.id, deleteFolder: true });
  assert.deepInclude(await opened(terminal, from), { how: 'new', root: join(home, '.claude') });
  assert.notProperty(await specOf(card), 'account');
  assert.isFalse(existsSync(join(home, '.claude-nova')));
  assert.isTrue(existsSync(join(home, '.local/share/Trash/files/.claude-nova/projects')));
});

test('accounts that the person has already are found and imported, and no folder in use becomes a new one', async () => {
  for (const folder of ['.claude-velha', 'gcp', '.claude']) mkdirSync(join(home, folder), { recursive: true });
  writeFileSync(join(home, '.claude-velha/.credentials.json'), '{}');
  const line =
    "alias nuvem='CLAUDE_CODE_USE_VERTEX=1 ANTHROPIC_VERTEX_PROJECT_ID=loja CLAUDE_CONFIG_DIR=~/gcp claude'\n";
  writeFileSync(join(home, '.bash_profile'), line, { flag: 'a' });
  // the tests' server has the same home, with folders of its own
  const detect = async () =>
    (
      await client.ask<{ candidates: AccountCandidate[] }>('agents.accounts.detect', { target: HERE })
    ).candidates.filter(({ name }) => ['nuvem', 'velha'].includes(name));
  const found = await detect();
  assert.deepEqual(found, [
    {
      agent: 'claude',
      kind: 'vertex',
      name: 'nuvem',
      folder: join(home, 'gcp'),
      project: 'loja',
      region: '',
      known: false,
    },
    { agent: 'claude', kind: 'subscription', name: 'velha', folder: join(home, '.claude-velha'), known: false },
  ]);
  const gone = { ...found[0], folder: join(home, 'sumiu') };
  const { problems } = await client.ask<{ problems: string[] }>('agents.accounts.import', {
    target: HERE,
    candidates: [gone, ...found],
  });
  assert.deepEqual(problems, [`nuvem: a pasta ${gone.folder} não existe nesta máquina.`]);
  assert.isTrue((await detect()).every(({ known }) => known));

  for (const folder of ['~/.claude', '~', '/', '~/site/..', '~/.claude-velha', '~/.bash_profile']) {
    const made = { target: HERE, agent: 'claude', kind: 'subscription', name: 'X', folder };
    const refused = await client.ask('agents.accounts.create', made).catch((error: { code: string }) => error.code);
    assert.equal(refused, 'refused', folder);
  }
});

test('a card is named after what the person wrote, by itself only until they name it', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/loja', autoName: true });
  const terminal = await client.attach(card, 200);
  await opened(terminal);
  const early = await client.ask('terminal.name', card).catch((error: Error) => error.message);
  assert.equal(early, 'Ainda não há mensagens suas neste cartão para dar um nome.');
  await say(terminal, 'conserte o menu do site');
  assert.deepEqual(await client.ask('terminal.name', card), { title: 'Menu do site' });
  assert.notProperty(await specOf(card), 'autoName');
});
