// The way to a new drawing. The drawings themselves load after the start.
import type { Intent } from '../../../shared/intents.ts';
import { CLICK_DRAW } from '../../canvas/gestures/card-tools.ts';
import type { CardMaker } from '../../canvas/tools.ts';
import type { Parts } from '../parts.ts';

/** What the draw tool makes. */
export const drawingMaker = (app: Parts<'canvas' | 'extras' | 'intents'>): CardMaker => ({
  size: () => CLICK_DRAW,
  create(frame) {
    const board = app.canvas.current;
    const intent: Intent = { kind: 'createDrawCard', frame };
    app.intents.drawn.add(intent);
    if (board) app.extras.use(() => app.intents.send(board, intent));
  },
});
