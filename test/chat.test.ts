// An agent that prints what no program should: the real engine, and a small program in the agent's place. What real agents say
// is tried in `test/agents`.
import { renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, assert, beforeAll, expect, test } from 'vitest';
import { parseAttention } from '../src/shared/attention.ts';
import { AgentHome, THERE } from './agent-home.ts';
import { ChatPage } from './chat-page.ts';
import { TestEngine, until, type TestClient } from './engine.ts';
import { settingsOf, trustServer } from './ssh-server.ts';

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
  await expect.poll(() => page.last.connection).toMatchObject({ state: 'offline' });
  await page.post('mode', { value: 'plan' });
  await until('the mode that it will start in', () => page.info.permissionMode === 'plan');
  renameSync(`${program}-later`, program);
  await page.post('resend', { id: page.sorted[0]!.id });
  await page.hears('Ouvi: olá');
});

test('a chat whose server is away opens by itself once it is back', async () => {
  await trustServer(client, settingsOf(agentHome.server));
  await agentHome.server.stop();
  const there = { target: THERE, agent: 'claude', directory: '~/loja', chat: true };
  const page = new ChatPage(client, await client.card(there));
  await client.ask('chat.attach', page.card);
  const message = { text: expect.stringContaining('recusou a conexão') };
  await expect.poll(() => page.last.connection).toMatchObject({ state: 'connecting', message });
  await page.send('olá');
  await agentHome.server.start();
  await page.hears('Ouvi: olá');
});

test('what no agent has read is in the message box again when a closed card comes back', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/loja', chat: true });
  const { node, workspace } = card;
  const page = await new ChatPage(client, card).attached();
  await page.send('trabalhe até-depois');
  await until('work', () => page.status.busy);
  await page.send('olá');
  await page.intent({ kind: 'archiveNodes', nodes: [node], keepRunning: false });
  await client.ask('history.stop', { workspace, node });
  await client.ask('history.reopen', { workspace, nodes: [node] });
  await page.attached();
  await until('the message', () => page.last.giveBack);
  assert.deepEqual(page.last.giveBack, { text: 'olá', images: [] });
});

test('an agent that has finished in an archived workspace is told of when that comes back', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/loja', chat: true });
  const page = await new ChatPage(client, card).attached();
  await page.send('trabalhe fim');
  await until('work', () => page.status.busy);
  await client.ask('workspace.archive', { id: card.workspace, stopAgents: false });
  writeFileSync(join(agentHome.path, 'loja/fim'), '');
  await page.hears('Ouvi: trabalhe fim');
  await client.ask('workspace.restore', { id: card.workspace });
  const alerts = () => parseAttention(client.events.findLast(({ name }) => name === 'attention.changed')?.payload);
  await until('its end', () => alerts().some(({ node, kind }) => node === card.node && kind === 'done'));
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
