/*
 * Drives each agent through a scripted terminal session and logs, in seconds from the start, when
 * the attention and work state of its card changes. Nothing is asserted: the result is the
 * timeline printed at the end. Both runs go at once on one engine and one client, so each picks
 * its own card out of the shared events.
 */
import { afterAll, beforeAll, test } from 'vitest';
import { parseAttention, parseWork } from '../src/shared/attention.ts';
import { TestEngine, pause, type TestClient } from './engine.ts';
let engine: TestEngine; let client: TestClient;
beforeAll(async () => { engine = await new TestEngine({ HOME: '/root/at-real', SHELL: '/bin/bash', TMUX_TMPDIR: '/root/at-real' }).start(); client = await engine.connect(); });
afterAll(() => engine.dispose());
/**
 * The newest payload of that name; before the first such event the parsers get an empty object.
 */
const last = (name: string): unknown => client.events.findLast((event) => event.name === name)?.payload ?? {};
test.concurrent.each(['claude', 'codex'])('%s', async (agent) => {
  const card = await client.card({ agent, directory: '/root/at-real/proj', title: agent });
  const terminal = await client.attach(card, 110, 35);
  await pause(9000);
  const log: string[] = [];
  let shown = '';
  const t0 = Date.now();
  // Adds a line only when the summary differs from the last one seen. A state that comes and goes
  // between two polls, 50 ms apart, is not logged.
  const look = () => {
    const alert = parseAttention(last('attention.changed')).find(({ node }) => node === card.node);
    const now = `${parseWork(last('work.changed')).cards.includes(card.node) ? 'WORK ' : ''}${alert ? `${alert.kind} ${alert.reason} | ${alert.text}` : '-'}`;
    if (now !== shown) log.push(`${((Date.now() - t0) / 1000).toFixed(1)} ${now}`);
    shown = now;
  };
  const timer = setInterval(look, 50);
  const say = async (text: string, wait: number) => {
    log.push(`${((Date.now() - t0) / 1000).toFixed(1)} >> ${text}`);
    terminal.type(text); await pause(400); terminal.type('\r');
    await pause(wait);
    // Without this an alert equal to the last one would make no new line in the next step.
    await client.ask('attention.clear', { node: card.node });
    await pause(300);
  };
  await say('slow! one', 14000);
  await say('hello', 7000);
  await say('perm! now', 7000);
  log.push('>> yes'); terminal.type('\r'); await pause(9000);
  await client.ask('attention.clear', { node: card.node });
  await say('slow! two', 4000);
  log.push('>> Esc'); terminal.type('\x1b'); await pause(8000);
  terminal.type('\x15'); await pause(500); terminal.type('\x15'); await pause(500);
  await say('limit! x', 8000);
  // With this branch the pauses alone come to about 141 s, which the test's limit of 300 s has to
  // cover.
  if (agent === 'claude') { await say('quest! x', 8000); terminal.type('\r'); await pause(1000); await say('back! x', 1); await pause(60000); }
  clearInterval(timer);
  const { session } = await client.ask<{ session: string }>('attention.session', { node: card.node });
  console.log(`${agent} session=${session}\n${log.join('\n')}`);
}, 300_000);
