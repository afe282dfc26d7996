/*
 * Checks that no action on cards lacks a drawing, by comparing its markup with what an unknown
 * symbol gives.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { CardIcon, cardIcon } from './card-icons.ts';

test('every action has a drawing; only grouping is drawn as the dashed square that stands for a missing one', () => {
  const missing = cardIcon('no such symbol');
  const dashed = Object.entries(CardIcon).filter(([, symbol]) => cardIcon(symbol) === missing);
  assert.deepEqual(dashed, [['group', CardIcon.group]]);
});
