// An agent that prints what no program should: the real engine, and a small program in the agent's place. What real agents say
// is tried in `test/agents`.
import { afterAll, assert, beforeAll, test } from 'vitest';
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
