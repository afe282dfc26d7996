import type { Intent } from '../../../shared/intents.ts';
import { t } from '../../base/i18n.ts';
import { CLICK_PORTAL } from '../../canvas/gestures/card-tools.ts';
import type { CardMaker } from '../../canvas/tools.ts';
import type { Parts } from '../parts.ts';

/** The portal tool. The portals themselves load after the start. */
export const portalMaker = (app: Parts<'canvas' | 'extras' | 'intents' | 'terminals'>): CardMaker => ({
  size: () => CLICK_PORTAL,
  create(frame) {
    const board = app.canvas.current;
    const intent: Intent = { kind: 'createPortal', frame, target: app.terminals.lastTargetShown, title: t('Portal') };
    app.intents.drawn.add(intent);
    if (board) app.extras.use(() => app.intents.send(board, intent));
  },
});
