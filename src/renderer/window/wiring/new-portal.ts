import { report } from '../../../shared/report.ts';
import { CLICK_PORTAL } from '../../canvas/gestures/card-tools.ts';
import type { CardMaker } from '../../canvas/tools.ts';
import type { Parts } from '../parts.ts';

/** The portal tool. The portals themselves load after the start. */
export const portalMaker = (app: Parts<'canvas' | 'extras'>): CardMaker => ({
  size: () => CLICK_PORTAL,
  create(frame) {
    const board = app.canvas.current;
    if (board) app.extras.use(({ portals }) => void portals.newPortal(board, frame).catch(report));
  },
});
