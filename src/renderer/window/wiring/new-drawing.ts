// The way to a new drawing. The drawings themselves load after the start.

import { report } from '../../../shared/report.ts';
import { CLICK_DRAW } from '../../canvas/gestures/card-tools.ts';
import type { CardMaker } from '../../canvas/tools.ts';
import { engineThere } from '../../workspaces/engine-state.ts';
import type { Parts } from '../parts.ts';

/** What the draw tool makes. */
export const drawingMaker = (app: Parts<'canvas' | 'engine' | 'extras' | 'toasts'>): CardMaker => ({
  size: () => CLICK_DRAW,
  create(frame) {
    const { canvas, engine, extras, toasts } = app;
    const board = canvas.current;
    if (!board || !engineThere({ ready: () => engine.ready, toast: toasts.show })) return;
    extras.use(({ drawings }) => void drawings.newDraw(board, frame).catch(report));
  },
});
