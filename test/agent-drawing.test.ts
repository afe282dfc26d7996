// `kest draw` as an agent uses it in its terminal. The client stands in for the window, which alone can draw.
import { afterAll, beforeAll, test } from 'vitest';
import { parseDrawCall } from '../src/shared/drawings.ts';
import { CloudHome } from './cloud-home.ts';
import { TestEngine, until, type TestClient, type TestTerminal } from './engine.ts';

const home = new CloudHome();
let engine: TestEngine;
let client: TestClient;
let agent: TestTerminal;
let card: { workspace: string; node: string };

beforeAll(async () => {
  engine = await new TestEngine(home.env).start();
  client = await engine.connect();
  card = await client.card({ agent: 'claude', directory: '~' });
  agent = await client.attach(card, 200);
  // Nothing is typed before the agent has shown that it is there.
  await until('the agent', () => agent.text.includes('[pronto]'));
});
afterAll(async () => {
  await engine.dispose();
  await home.dispose();
});

/**
 * Looks only at what came after the command was typed, with line breaks made spaces, as a dot in
 * the pattern does not match them. An echo of the typed line holds `code:$?` without a digit, so
 * `code:0` or `code:1` comes from the finished command.
 */
async function run(command: string, expected: RegExp): Promise<void> {
  const from = agent.text.length;
  agent.type(`${command}; echo "code:$?"\r`);
  await until(command, () => expected.test(agent.text.slice(from).replace(/\r?\n/g, ' ')));
}

async function newDrawing(workspace: string): Promise<string> {
  const intent = { kind: 'createDrawCard', frame: { x: 0, y: 0, w: 840, h: 600 } };
  return (await client.change<{ node: string }>(workspace, intent)).node;
}

test('an agent reaches the drawings of its own workspace, through the window', async () => {
  await run('kest', /usage: kest SUBJECT.* draw .*code:0/);
  await run('kest draw read', /has no drawing.*code:1/);
  // With both outputs thrown away, the exit code alone must tell of the failure.
  await run('kest draw delete x >/dev/null 2>&1', /code:1/);
  const other = await client.ask<{ id: string }>('workspace.create', { name: 'B', icon: '', color: null });
  const foreign = await newDrawing(other.id);
  const node = await newDrawing(card.workspace);
  // This drawing exists, but in another workspace, and gets the same answer as an unknown id.
  await run(`kest draw read --card ${foreign}`, /no drawing has this id.*code:1/);
  // Now the workspace has a drawing, so the command gets past the first error and fails for want
  // of a window.
  await run('kest draw read', /drawings work only while the window of Kestrun is open.*code:1/);

  // Listens before `draw.host` makes this client the window, so that no call is missed. A read
  // gets an error; other calls get back their place and arguments, which shows what the command
  // sent.
  client.listeners.push((name, payload) => {
    if (name !== 'draw.call') return;
    const { id, op, args, ...place } = parseDrawCall(payload, 'call');
    const answer = op === 'read' ? { err: { msg: 'not now' } } : { ok: { place, args } };
    void client.ask('draw.reply', { id, ...answer });
  });
  await client.ask('draw.host');
  await run('kest draw read', /kest: not now.*code:1/);
  // No card is named, yet the place must hold the workspace's own drawing. The accent must survive
  // the pipe and the way back.
  await run(
    `echo '[{"type":"text","text":"olá"}]' | kest draw add -`,
    new RegExp(`"node":"${node}".*"text":"olá".*code:0`),
  );
  // The client would have answered an add with success, so this error comes from before it.
  await run('kest draw add nonsense', /no JSON.*code:1/);
});
