// An agent that prints what no program should: the real engine, and a small program in the agent's place. What real agents say
// is tried in `test/agents`.
import { renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, assert, beforeAll, expect, test } from 'vitest';
import { AgentHome } from './agent-home.ts';
import { ChatPage } from './chat-page.ts';
import { TestEngine, type TestClient } from './engine.ts';

const agentHome = new AgentHome();
let engine: TestEngine;
let client: TestClient;

beforeAll(async () => {
  await agentHome.open();
  engine = await new TestEngine(agentHome.env).start();
  client = await engine.connect();
});

afterAll(async () => {
  await engine.dispose();
  await agentHome.dispose();
});

test('damaged and endless output harms nothing', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/loja', chat: true });
  const page = await new ChatPage(client, card).attached();
  await page.say('lixo');
  await page.say('de novo');
  assert.deepEqual(page.texts, ['Ouvi: lixo', 'Ouvi: de novo']);
});

test('a message to an agent that is not installed is not sent, and goes out once it is', async () => {
  const program = join(agentHome.path, 'bin/claude');
  renameSync(program, `${program}-later`);
  writeFileSync(program, '#!/bin/sh\necho "claude: not found" >&2\nexit 127\n', { mode: 0o755 });
  const page = new ChatPage(client, await client.card({ agent: 'claude', directory: '~/loja', chat: true }));
  await client.ask('chat.attach', page.card);
  await page.send('olá');
  await expect.poll(() => page.written).toEqual(['olá: failed']);
  assert.deepInclude(page.last.connection, { state: 'offline' });
  renameSync(`${program}-later`, program);
  await page.post('resend', { id: page.sorted[0]!.id });
  await page.hears('Ouvi: olá');
});

test('an agent that worked in a deleted card is no longer looked after', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/loja', chat: true });
  const page = await new ChatPage(client, card).attached();
  await page.send('trabalhe nunca');
  const doing = async (): Promise<unknown> => {
    const { text } = await client.ask<{ text: string }>('attention.diagnostic', card);
    return (JSON.parse(text.split('\n').at(-1)!) as { sign?: { doing: string } }).sign?.doing;
  };
  await expect.poll(doing).toBe('working');
  await client.change(card.workspace, { kind: 'deleteNodes', nodes: [card.node] });
  await expect.poll(doing).toBeUndefined();
});
