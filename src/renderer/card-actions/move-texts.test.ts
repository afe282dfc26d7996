/*
 * Checks the notice `moveText` writes for one card, named or not, and for several with cables cut.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { MoveResult } from '../../shared/answers.ts';
import { moveText } from './move-texts.ts';

/**
 * The cases below override just the fields they are about: the base is one untitled card with no
 * cable cut.
 */
const moved = { move: 'm', from: 1, to: 1, cards: 1, cut: 0, title: '', workspace: 'Projeto B' };

const notices: [result: Partial<MoveResult>, text: string][] = [
  [{ title: 'Notas' }, '“Notas” foi para Projeto B'],
  [{}, '“Sem título” foi para Projeto B'],
  [{ cards: 3, cut: 1 }, '3 cartões foram para Projeto B · 1 cabo cortado'],
  [{ cards: 3, cut: 2 }, '3 cartões foram para Projeto B · 2 cabos cortados'],
];

for (const [result, text] of notices) {
  test(text, () => assert.equal(moveText({ ...moved, ...result }), text));
}
