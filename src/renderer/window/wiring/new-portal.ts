/*
 * Creates portals in two ways: from a frame drawn with the tool, and from a link in a server's
 * terminal. Both take the current board at the call and send it a `createPortal` intent through
 * `extras.use`, so a switch of workspace in between does not redirect the portal.
 */
import type { Intent } from '../../../shared/intents.ts';
import { isLoopback } from '../../../shared/web-address.ts';
import { has } from '../../base/features.ts';
import { t } from '../../base/i18n.ts';
import { CLICK_PORTAL } from '../../canvas/gestures/card-tools.ts';
import type { CardMaker } from '../../canvas/tools.ts';
import { duplicateFrame } from '../../card-actions/terminal-commands.ts';
import type { CardView } from '../../cards/card.ts';
import type { Parts } from '../parts.ts';

/** The portal tool. The portals themselves load after the start. */
export const portalMaker = (app: Parts<'canvas' | 'extras' | 'intents' | 'terminals'>): CardMaker => ({
  size: () => CLICK_PORTAL,
  create(frame) {
    const board = app.canvas.current;
    const intent: Intent = { kind: 'createPortal', frame, target: app.terminals.lastTargetShown, title: t('Portal') };
    // The same object is registered as drawn before it is sent, so the registration is already
    // there when the intent goes out.
    app.intents.drawn.add(intent);
    if (board) app.extras.use(() => app.intents.send(board, intent));
  },
});

/** What a program on a server calls `localhost`, beside the program's card. Answers false for every other page. */
export function showThere(
  app: Parts<'canvas' | 'extras' | 'intents'>,
  { frame, node }: CardView,
  url: string,
): boolean {
  const board = app.canvas.current;
  const target = node.terminal?.target;
  if (target?.kind !== 'host' || !board || !has('portals')) return false;
  // `canParse` has to come first, since `new URL` throws on a malformed address.
  if (!URL.canParse(url) || !isLoopback(new URL(url).hostname)) return false;
  const others = [...board.cards.values()].map((card) => card.frame);
  const place = duplicateFrame(frame, CLICK_PORTAL, others);
  app.extras.use(() =>
    app.intents.send(board, { kind: 'createPortal', frame: place, target, url, title: t('Portal') }),
  );
  // Tells that the link was taken; the send handed to `extras.use` may still be to come.
  return true;
}
