import { afterAll, beforeAll, expect, test } from 'vitest';
import { ChatPage } from '../chat-page.ts';
import { pause, TestEngine, type TestClient } from '../engine.ts';
import { COLS, RealAgents, ROWS, shows, write } from './real-agents.ts';

// Agents find `kest` wherever they run, and each of them speaks for its own card.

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

const poll = (read: () => string) => expect.poll(read, { timeout: 30_000 });

test('two Codex terminals find kest, each for its own card', async () => {
  const cards = [1, 2].map(() => client.card({ agent: 'codex', directory: '~/work' }));
  for (const [at, card] of (await Promise.all(cards)).entries()) {
    const terminal = await client.attach(card, COLS, ROWS);
    await shows(terminal, /Ask Codex/);
    await write(terminal, `run (kest; echo $KESTRUN_CARD) >${at}.txt 2>&1`);
    await shows(terminal, /May I run/);
    await pause(500); // a key that was meant for something else allows nothing
    terminal.type('y');
    await poll(() => agents.read(`${at}.txt`)).toMatch(/usage: kest SUBJECT[^]*\n\S+\n$/);
    expect(agents.read(`${at}.txt`).trim().split('\n').at(-1)).toBe(card.node);
  }
});

test('Codex in a chat finds kest too, and is told when it must ask first', async () => {
  const page = await new ChatPage(client, await client.card({ agent: 'codex', directory: '~/work' })).open();
  await page.send('run kest; echo $KESTRUN_CARD');
  await page.post('allow', { id: (await page.request()).id });
  await page.hears('It has run.');
  expect(page.tools[0]!.result!.stdout).toContain('usage: kest SUBJECT');
  expect(page.tools[0]!.result!.stdout).toContain(page.card.node);
  await page.send('read notes.txt; kest');
  await page.hears('I have read it.');
  expect(page.tools[1]!.result!.stdout).toContain('with escalated permissions');
});

test.each(['claude', 'codex'])('%s gets no message while the person has begun one', async (agent) => {
  const card = await client.card({ agent, directory: '~/work' });
  const terminal = await client.attach(card, COLS, ROWS);
  await shows(terminal, /^[❯›]/m);
  const send = () => client.ask('terminal.send', { ...card, text: 'read notes.txt' });
  terminal.type('half an idea');
  await shows(terminal, /^[❯›]\s+half an idea\s*$/m);
  await expect(send()).rejects.toThrow('mensagem começada');
  terminal.type('\x1b[H'); // to its beginning, where a hint would stand
  await pause(500);
  await expect(send()).rejects.toThrow('mensagem começada');
  terminal.type('\x1b[F\x15'); // takes it away
  await expect.poll(() => send().then(() => 'sent', String), { timeout: 30_000 }).toBe('sent');
  await shows(terminal, /^[❯›]\s+read notes.txt[^]*I have read it/m);
});

test('a Maestro hears how its recruit has ended, also after the window was closed', async () => {
  const card = await client.card({ agent: 'codex', directory: '~/work', maestro: true });
  const terminal = await client.attach(card, COLS, ROWS);
  await shows(terminal, /Ask Codex/);
  await write(terminal, `run kest team recruit --agent claude 'think of it'`);
  await shows(terminal, /May I run/);
  await pause(500);
  terminal.type('y');
  await shows(terminal, /It has run/);
  client.link.close();
  const heard = () => agents.model.asked.map(({ said }) => said).filter((said) => said.includes('card "think of it"'));
  await expect.poll(heard, { timeout: 30_000 }).toHaveLength(1);
  expect(heard()[0]).toContain('I have thought about it.');
});
