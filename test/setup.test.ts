/*
 * Drives the engine through setting up a new computer: looking for tools, installing, signing in
 * and adding an installation card. Requests go through `client.ask`, while progress is read from
 * the events and terminals that the client gathers, so `until` stands between an action and what
 * is expected of it. All tests share one home, engine and client and build on each other in order:
 * Claude Code, installed by the first, is signed in by the third and found by the fourth, whose
 * card the last one needs.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AgentInstalled, SetupStatus } from '../src/shared/setup.ts';
import { TestEngine, until, type TestClient, type TestTerminal } from './engine.ts';
import { SetupHome } from './setup-home.ts';

const home = new SetupHome();
/**
 * The home must exist first, because its path becomes the engine's HOME.
 */
const engine = new TestEngine(home.env);
let client: TestClient;

beforeAll(async () => {
  await engine.start();
  client = await engine.connect();
});
// The engine goes before the home, as it works inside that folder.
afterAll(async () => {
  await engine.dispose();
  await home.dispose();
});

/**
 * The newest status wins. Before the first event this is undefined despite the cast, which the
 * wait for the first look relies on.
 */
const told = (): SetupStatus => client.events.findLast(({ name }) => name === 'setup.changed')?.payload as SetupStatus;
const toolOf = ({ tools }: SetupStatus, tool: string) => tools.find((one) => one.tool === tool);
const accountOf = ({ accounts }: SetupStatus, agent: string) => accounts.find((one) => one.agent === agent);

/**
 * The answer may come before the terminal is known to the client, hence the wait for its channel.
 */
async function run(wish: object): Promise<TestTerminal> {
  const { channel } = await client.ask<{ channel: number }>('setup.run', { ...wish, cols: 80, rows: 20 });
  await until('the terminal', () => client.terminals.has(channel));
  return client.terminals.get(channel)!;
}

test('a new computer is looked at, and the person sees, answers and finishes an installation', async () => {
  const first = await client.ask<SetupStatus>('setup.status');
  expect(first).toMatchObject({ completed: false, run: null });
  expect(toolOf(first, 'claude')!.state).toBe('checking');
  await client.ask('setup.refresh');
  await until('the first look', () => told());
  expect(toolOf(told(), 'claude')).toMatchObject({ state: 'missing', installable: true });
  expect(accountOf(told(), 'claude')!.state).toBe('notInstalled');

  const install = { purpose: 'install', tool: 'claude' };
  const terminal = await run(install);
  expect(toolOf(told(), 'claude')!.state).toBe('installing');
  await until('its question', () => terminal.text.includes('Continue?'));
  expect(terminal.text).toContain('https://claude.ai/install.sh | bash');
  // The first installation still waits for its answer here, so one of another tool is refused,
  // while asking for the same one again leads back to its question.
  await expect(run({ purpose: 'install', tool: 'codex' })).rejects.toThrow('Já há uma instalação');
  const again = await run(install);
  await until('the same terminal', () => again.text.includes('Continue?'));
  again.type('yes\r');
  await until('its end', () => again.exit);
  expect(again.exit!.code).toBe(0);
  await until('the new state', () => told().run?.running === false);
  expect(toolOf(told(), 'claude')).toMatchObject({ state: 'installed', version: '2.1.7' });
  expect(accountOf(told(), 'claude')!.state).toBe('signedOut');
});

test('an installer that fails, or is none, leaves its exit code', async () => {
  const terminal = await run({ purpose: 'install', tool: 'cursor' });
  await until('its end', () => terminal.exit);
  expect(terminal.text).toContain('not an installer');
  await until('the new state', () => told().run?.running === false);
  expect(toolOf(told(), 'cursor')).toMatchObject({ state: 'failed', code: 1 });
});

test('a sign-in tells whose account it is, can be left, and ends by itself when the agent waits for nothing', async () => {
  const left = await run({ purpose: 'signIn', agent: 'claude' });
  await until('the browser', () => left.text.includes('Opening'));
  await client.ask('setup.stop');
  await until('its end', () => told().run?.running === false);
  expect(accountOf(told(), 'claude')!.state).toBe('signedOut');

  await run({ purpose: 'signIn', agent: 'claude' });
  expect(accountOf(told(), 'claude')!.state).toBe('signingIn');
  home.browser();
  await until('the account', () => accountOf(told(), 'claude')!.state === 'signedIn');
  expect(accountOf(told(), 'claude')).toMatchObject({ email: 'ana@acme.com', plan: 'max' });

  await run({ purpose: 'install', tool: 'codex' });
  await until('codex', () => toolOf(told(), 'codex')!.state === 'installed');
  for (const email of ['ana@acme.com', 'ana@casa.com']) {
    const waits = await run({ purpose: 'signIn', agent: 'codex' });
    await until('its end', () => waits.exit);
    expect(waits.exit!.code).toBe(0);
    await until('the account', () => accountOf(told(), 'codex')!.state === 'signedIn');
    expect(accountOf(told(), 'codex')).toMatchObject({ email, plan: 'ChatGPT Plus' });
  }
});

test('a card installs an agent once, and tells when it can be found', async () => {
  const target = { kind: 'local' } as const;
  const check = async () => (await client.ask('agents.check', { target, agent: 'antigravity' })).installed;
  expect((await client.ask('agents.check', { target, agent: 'claude' })).installed).toBe(true);
  expect(await check()).toBe(false);

  const card = await client.card({ kind: 'installAgent', agent: 'codex', target, title: 'Instalando Codex' });
  const terminal = await client.attach(card);
  const installed = () => client.events.filter(({ name }) => name === 'agents.installed');
  await until('the news', () => installed().length > 0);
  expect(installed()[0]!.payload).toEqual({ ...card, agent: 'codex', target } satisfies AgentInstalled);

  expect(terminal.text).toContain('@openai/codex');
  terminal.type('exit\r'); // from the shell that is there afterwards
  await until('the end', () => terminal.exit);
  const again = await client.attach(card);
  // The echo of the typed line holds `$((40 + 2))`, so `only-42` can come only from a shell that
  // ran it.
  again.type('echo only-$((40 + 2))\r');
  await until('a shell', () => again.text.includes('only-42'));
  expect(again.text).not.toContain('@openai/codex');
});

test('a finished setup stays finished, and nobody who has workspaces is led through one', async () => {
  expect((await client.ask<SetupStatus>('setup.status')).completed).toBe(true); // there is a card by now
  expect((await client.ask<SetupStatus>('setup.finish')).completed).toBe(true);
});
