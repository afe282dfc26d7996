/*
 * Checks `stepBetween` as a table of two successive looks at an agent, each written as a short
 * text that `sign` parses.
 */
import { assert, test } from 'vitest';
import type { Sign } from './signs.ts';
import { SERVES_MS, stepBetween, WAKES_MS, type Step } from './step.ts';

const sign = (text: string): Sign | undefined => {
  // An empty text splits into one empty string, so `doing` is falsy and the look found no agent.
  // 'still' alone gets the turn '', which never counts as changed.
  const [doing, turn = ''] = text.split(' ');
  return doing ? { doing: doing as Sign['doing'], turn, reason: '' } : undefined;
};
const end = (after: number): Step => ({ kind: 'end', after });

/**
 * 'working 2' to 'still 3' ends after 0 ms, but 'behind 3' to 'still 4' waits 30,000 ms, because
 * `before.doing` is 'behind'.
 */
const CASES: [what: string, before: string, now: string, step: Step | null][] = [
  ['an agent that rests since before the first look', '', 'still 1', null],
  ['one that asked before the first look', '', 'asking 1', { kind: 'ask' }],
  ['work that begins', 'still 1', 'working 2', { kind: 'drop' }],
  ['work that goes on', 'working 2', 'working 2', null],
  ['a finished turn', 'working 2', 'still 3', end(0)],
  ['a turn between two looks', 'still 1', 'still 3', end(0)],
  ['the first turn of an agent that names none', 'still', 'still 3', null],
  ['a question', 'working 2', 'asking 3', { kind: 'ask' }],
  ['the same question', 'asking 3', 'asking 3', null],
  ['the next question, the one before answered between two looks', 'asking 3', 'asking 5', { kind: 'ask' }],
  ['an answered question', 'asking 3', 'working 4', { kind: 'drop' }],
  ['a turn that leaves a command running', 'working 2', 'behind 3', end(SERVES_MS)],
  ['that command’s end, which may wake the agent', 'behind 3', 'still 4', end(WAKES_MS)],
  ['an agent that is gone', 'working 2', '', { kind: 'drop' }],
];

test.each(CASES)('%s', (_, before, now, step) => {
  assert.deepEqual(stepBetween(sign(before), sign(now)), step);
});
