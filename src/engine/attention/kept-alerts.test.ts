/*
 * Runs two `Attention` objects over one in-memory database, as two starts of the program would.
 * The second gets no `set` call, so its settings must come from what the first one kept.
 */
import Database from 'better-sqlite3';
import { assert, test } from 'vitest';
import { Attention } from './attention.ts';
import { KeptAlerts } from './kept-alerts.ts';

test('what the person has switched off stays off from the very start of the next run', () => {
  const db = new Database(':memory:');
  const servers: string[] = [];
  const run = (name: string) =>
    new Attention({
      signs: { read: async () => new Map(), ending: async () => null, forget: () => {} },
      reach: { keep: () => void servers.push(name) },
      cards: { get: () => undefined },
      events: { send: () => {} },
      kept: new KeptAlerts(db),
      judge: async () => null,
      node: () => undefined,
      screen: () => null,
      wasOpened: () => true,
      isConnected: () => true,
    });
  const first = run('first');
  first.prepare();
  first.set({ enabled: true, asking: true, done: false, background: false, judge: 'rules' });
  const second = run('second');
  second.prepare();
  // `keep` pushes the run's name, so a lone 'first' proves that the second run reached for no
  // server.
  assert.deepEqual([second.settings, servers], [first.settings, ['first']]);
});
