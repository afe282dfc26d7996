import { parseMaestroFocus } from '../../../shared/maestro.ts';
import { AT_CARD_MS, msSinceKey } from '../../base/typing-watch.ts';
import type { Canvas } from '../../canvas/canvas.ts';
import { maestroNotice } from '../../card-actions/maestro.ts';
import type { WindowParts } from '../parts.ts';

/** Maestros in their window: the person is told of each new one, and a card that it wants to show comes before them. */
export function followMaestros(app: WindowParts): void {
  const { canvas, events, intents, toasts } = app;
  intents.made.on(({ board, intent }) => {
    if (intent.kind === 'setMaestro') toasts.show(maestroNotice(board, intent));
  });
  events.on('maestro.focus', parseMaestroFocus, ({ workspace, node }) => {
    if (!isBusyElsewhere(canvas, node)) app.goTo(workspace, node);
  });
}

/** The person writes in another card, or has it before them to read. */
function isBusyElsewhere({ current: board, standard }: Canvas, node: string): boolean {
  if (!board) return false;
  const isOther = (id: string | null | undefined): boolean => id != null && id !== node;
  const written = [...board.cards.values()].find(({ el }) => el.contains(document.activeElement));
  if (isOther(written?.id) && msSinceKey() < AT_CARD_MS) return true;
  return isOther(board.away.liftedId) || standard.ids().some(isOther);
}
