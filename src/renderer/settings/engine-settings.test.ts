/*
 * Runs each course against EngineSettings with a request function that records, and compares all
 * that was sent. A course sets the features, merges the stored settings, pushes once as at a
 * connection, then makes its changes one by one through Preferences.
 */
import assert from 'node:assert/strict';
import { test, vi } from 'vitest';
import { merge } from '../../shared/settings.ts';
import { setFeatures } from '../base/features.ts';
import { EngineSettings } from './engine-settings.ts';
import { Preferences } from './preferences.ts';

// What an engine hears when it connects, and then after a change of the settings.

const POLICY = { enabled: true, asking: true, done: true };

/**
 * In the third course a change of appearance and font size tells nothing, so three changes add two
 * messages to the three of the connection. In the last, `auto` is told as the judge `claude`, and
 * a new tasks agent goes out as a new judge, since the engine lacks `tasksAgent`.
 */
const courses: [what: string, features: string[], stored: object, changes: object[], told: [string, object][]][] = [
  ['an engine that can do none of it', [], {}, [{ alerts: { done: false } }], []],
  [
    'the first connection chooses who does the tasks, once',
    ['tasksAgent'],
    {},
    [],
    [['tasks.agent', { choice: 'codex' }]],
  ],
  [
    'only what changed is told again',
    ['tasksAgent', 'alertSettings', 'backgroundWatch', 'whatsapp'],
    { tasksAgent: 'auto' },
    [{ appearance: 'light', general: { fontSize: 20 } }, { alerts: { judge: 'rules' } }, { whatsapp: { perDay: 5 } }],
    [
      ['tasks.agent', { choice: 'auto' }],
      ['attention.settings', { ...POLICY, background: true }],
      ['whatsapp.settings', { interval: 5, perHour: 60, perDay: 300 }],
      ['attention.settings', { ...POLICY, judge: 'rules', background: true }],
      ['whatsapp.settings', { interval: 5, perHour: 60, perDay: 5 }],
    ],
  ],
  [
    'an engine without a tasks agent hears who judges',
    ['alertSettings'],
    { tasksAgent: 'auto', alerts: { judge: 'agent' } },
    [{ tasksAgent: 'codex' }],
    [
      ['attention.settings', { ...POLICY, judge: 'claude' }],
      ['attention.settings', { ...POLICY, judge: 'codex' }],
    ],
  ],
];

for (const [what, features, stored, changes, told] of courses) {
  test(what, async () => {
    setFeatures(features);
    // A call of this callback fails the test.
    const preferences = new Preferences(assert.fail);
    preferences.current = merge(preferences.current, stored);
    // Answers the same for any key. With no agent in the stored settings, the first connection has
    // to tell `codex`, the part before the colon.
    vi.stubGlobal('localStorage', { getItem: () => 'codex:gpt' });
    vi.stubGlobal('window', {
      kestNative: {
        setSettings: async (patch: unknown) => {
          const next = merge(preferences.current, patch);
          preferences.apply(next); // the news to all windows comes before the answer
          return next;
        },
      },
    });
    const heard: [string, unknown][] = [];
    const request = async (method: string, params: unknown) => {
      heard.push([method, params]);
      return { ok: {} };
    };
    const settings = new EngineSettings({ request }, preferences, () => true);
    await settings.push();
    for (const change of changes) await preferences.update(change);
    // Strict and on the whole list, so an extra message, a repeated one or another order fails.
    assert.deepEqual(heard, told);
  });
}
