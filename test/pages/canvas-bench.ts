/*
 * Builds a stage from the `cards` count in the URL hash, 200 when it is absent, marks some cards
 * and groups as working, asking or done, selects one card and puts the stage on `window`, where
 * code outside the module can reach it.
 */
import { setFeatures } from '../../src/renderer/base/features.ts';
import { manyCards, openStage } from './canvas-stage.ts';

// The page that `bench/canvas-frames.ts` measures, and the board that it takes pictures of.

const query = new URLSearchParams(location.hash.slice(1));
setFeatures(['groups', 'cables', 'folders', 'raise']);
const stage = openStage(manyCards(Number(query.get('cards') ?? 200)));
stage.board.attention = {
  signal: (id) => {
    const kind = ({ n1: 'working', n2: 'asking', n5: 'done' } as const)[id];
    return kind ? { kind, reason: '', text: '' } : null;
  },
  group: (group) => ({ asking: group === 'g0' ? 1 : 0, done: group === 'g1' ? 2 : 0, working: group === 'g0' }),
};
stage.board.applySignals();
stage.board.chosen.select(['n0']);
Object.assign(window, { stage });
