// Whatever happens around a conversation, no word of the person gets lost, and none reaches the agent twice.
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { AgentHome } from '../agent-home.ts';
import { ChatPage } from '../chat-page.ts';
import { pause, TestEngine, type TestClient } from '../engine.ts';
import { randomBelow } from '../random-numbers.ts';
import { everyFile } from '../traces.ts';

/**
 * Ten rounds of four conversations make forty, with the seeds 1 to 40.
 */
const ROUNDS = 10;
const STEPS = 25;

const agentHome = new AgentHome();
let engine: TestEngine;
let client: TestClient;
/** How long the agent works on each message, in milliseconds: so no two are the same. */
let works = 10;

beforeAll(async () => {
  await agentHome.open();
  engine = await new TestEngine(agentHome.env).start();
  client = await engine.connect();
});

afterAll(async () => {
  await engine.dispose();
  await agentHome.dispose();
});

/**
 * The seed fixes which numbers are drawn, not how the four conversations interleave: they share
 * one client, one engine and `works`, so message numbers and timing can differ between runs.
 */
async function converse(seed: number): Promise<void> {
  const random = randomBelow(seed);
  const card = await client.card({ agent: 'claude', directory: '~/loja', chat: true });
  const { workspace, node } = card;
  const page = await new ChatPage(client, card).attached();
  const sent: string[] = [];
  /** What went back into the message box, and what the person kept the agent from reading. */
  const returned: string[] = [];
  // The client is shared, so calls for the other cards come by here too and are left out by their
  // node.
  client.listeners.push((name, payload) => {
    const call = payload as { node: string; fn: string; arg: { text: string } };
    if (name !== 'chat.call' || call.node !== node) return;
    if (call.fn === 'giveBack') returned.push(call.arg.text);
    // Runs at each `chat.call` of this card, so one entry may be pushed many times. That does no
    // harm, since `returned` is only searched.
    returned.push(...page.written.filter((words) => words.endsWith(': dropped')));
  });
  const say = async (): Promise<void> => {
    // Counted up before anything is awaited, so conversations that run side by side never take the
    // same number.
    const words = `trabalhe ${works++}`;
    // Noted before it is sent: words whose sending fails must still turn up somewhere.
    sent.push(words);
    await page.send(words, random(5) === 0);
  };
  const turn = async (): Promise<void> => {
    await page.face(false);
    await pause(random(400));
    await page.face(true);
    await client.ask('chat.attach', card);
  };
  const close = async (): Promise<void> => {
    await page.intent({ kind: 'archiveNodes', nodes: [node], keepRunning: random(2) === 0 });
    await pause(random(300));
    if (random(2) === 0) await client.ask('history.stop', { workspace, node });
    await client.ask('history.reopen', { workspace, nodes: [node] });
    await client.ask('chat.attach', card);
  };
  const orders = ['interrupt', 'restart', 'shell', 'models'].map(
    (type) => () => page.post(type, { command: 'true', reload: true }).then(() => {}),
  );
  // `say` has four of the ten places, so about 10 of the 25 steps write a message.
  const steps = [say, say, say, say, turn, close, ...orders];
  for (let step = 0; step < STEPS; step++) {
    await steps[random(steps.length)]!().catch(() => {}); // some cannot be done now
    // Half of the time the first factor is 0, and the next step follows at once.
    await pause(random(2) * random(250));
  }
  await page.say(`fim ${seed}`);
  const read = everyFile(join(agentHome.path, '.claude/projects'));
  for (const words of sent) {
    // The word boundary keeps `trabalhe 10` from being found in `trabalhe 100`.
    expect([...page.written, ...returned].join('\n')).toMatch(new RegExp(`${words}\\b`));
    // Counts how often the quoted words occur in the agent's files. None is allowed, as a message
    // may have been dropped or given back; two would mean it was read twice.
    expect(read.split(`"${words}"`).length - 1, words).toBeLessThan(2);
  }
}

test('a conversation that is interrupted, moved, closed and begun again in any order', async () => {
  for (let round = 0; round < ROUNDS; round++) {
    await Promise.all([1, 2, 3, 4].map((one) => converse(4 * round + one)));
  }
});
