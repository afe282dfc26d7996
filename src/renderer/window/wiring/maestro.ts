import { parseMaestroFocus, parseMaestroMade, recruitsOf, type MaestroMade } from '../../../shared/maestro.ts';
import { report } from '../../../shared/report.ts';
import { AT_CARD_MS, msSinceKey, TYPING_PAUSE_MS, typingNow } from '../../base/typing-watch.ts';
import type { Canvas } from '../../canvas/canvas.ts';
import { maestroNotice } from '../../card-actions/maestro.ts';
import { visibleRect } from '../../geometry/camera.ts';
import { intersects } from '../../geometry/rects.ts';
import type { WindowParts } from '../parts.ts';
import { telling } from './tell-agents.ts';

/** Maestros in their window: the person is told of each new one, and a card that it wants to show comes before them. */
export function followMaestros(app: WindowParts): void {
  const { canvas, events, intents, toasts } = app;
  intents.made.on(({ board, intent }) => {
    if (intent.kind === 'setMaestro')
      toasts.show(maestroNotice(board, intent), 'info', telling(app, board, intent.node));
  });
  events.on('maestro.focus', parseMaestroFocus, ({ workspace, node }) => {
    if (!isBusyElsewhere(canvas, node)) app.goTo(workspace, node);
  });
  events.on('maestro.made', parseMaestroMade, (made) => void showTeam(canvas, made).catch(report));
}

/** A Maestro's new card comes into view, with what shows of its team, unless the person is elsewhere. */
async function showTeam(canvas: Canvas, { maestro, node, workspace }: MaestroMade): Promise<void> {
  while (typingNow()) await new Promise((done) => setTimeout(done, TYPING_PAUSE_MS / 4));
  if (canvas.current?.id !== workspace || !isWith(canvas, maestro)) return;
  const team = recruitsOf(canvas.current.store.view, maestro).filter(({ id }) => isInView(canvas, id));
  canvas.moves.keepTogether([maestro, ...team.map(({ id }) => id), node]);
}

/** The person has this card before them on the canvas, and uses no other. */
function isWith(canvas: Canvas, id: string): boolean {
  const { current: board, standard, tabsMode } = canvas;
  if (!board || tabsMode || board.away.liftedId !== null || standard.ids().length > 0) return false;
  return (board.chosen.activeId ?? id) === id && isInView(canvas, id);
}

function isInView({ areas, current, view }: Canvas, id: string): boolean {
  const card = current?.cards.get(id);
  return card !== undefined && intersects(visibleRect(view.goal, areas.area), card.frame);
}

/** The person writes in another card, or has it before them to read. */
function isBusyElsewhere({ current: board, standard }: Canvas, node: string): boolean {
  if (!board) return false;
  const isOther = (id: string | null | undefined): boolean => id != null && id !== node;
  const written = [...board.cards.values()].find(({ el }) => el.contains(document.activeElement));
  if (isOther(written?.id) && msSinceKey() < AT_CARD_MS) return true;
  return isOther(board.away.liftedId) || standard.ids().some(isOther);
}
