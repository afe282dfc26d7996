/*
 * Checks when a session length is learned, forgotten or left as it is. Each case lays its own
 * fields over a common account, runs lengthBy at a fixed time and compares the change, where null
 * means none.
 */
import { expect, test } from 'vitest';
import type { CloudSessionState } from '../../shared/cloud.ts';
import { lengthBy } from './session-length.ts';

const HOUR = 3_600_000;
const NOW = 100 * HOUR;
const learned = (sessionHours: number | null) => ({ sessionHours, sessionLearned: sessionHours !== null });

/** Signed in eight hours ago, and found well `minutes` ago. */
const cases: [what: string, state: CloudSessionState, minutes: number, fields: object, length: object | null][] = [
  ['an end teaches the length', 'expired', 10, {}, learned(8)],
  ['an end that was missed does not', 'expired', 60, {}, null],
  ['a network that is away does not', 'unreachable', 10, {}, null],
  ['a login that goes on for longer takes it back', 'valid', 10, learned(1), learned(null)],
  ['one within its length does not', 'valid', 10, learned(12), null],
  ['what the person chose stays', 'valid', 10, { sessionHours: 1 }, null],
  ['a key has no length', 'expired', 10, { provider: 'aws', aws: { auth: 'accessKey' } }, null],
];

test.each(cases)('%s', (_what, state, minutes, fields, length) => {
  const none = { sessionHours: null, sessionLearned: false };
  // The case's fields come last so that they win. Given sessionHours alone, sessionLearned stays
  // false, which marks the hours as chosen.
  const account = { provider: 'gcloud' as const, aws: null, loggedInAt: NOW - 8 * HOUR, ...none, ...fields };
  // Ten minutes lie within the tolerance of thirty, sixty beyond it.
  const before = { state: 'valid', checkedAt: NOW - minutes * 60_000 } as const;
  expect(lengthBy(account, state, before, NOW)).toEqual(length);
});
