import { isFoldedAway } from '../../shared/folders.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import type { Parts } from './parts.ts';

/** Opens the workspace with the cards chosen and in view. */
export async function showCards(
  { canvas, switching }: Parts<'canvas' | 'switching'>,
  workspace: string,
  cards: readonly string[],
): Promise<void> {
  if (!(await switching.open(workspace)) || canvas.tabsMode) return;
  canvas.select(cards);
  canvas.moves.zoomToFit(cards);
}

/** Opens the workspace and brings the person to the card, close enough to read and with the keyboard. */
export async function goToCard(
  app: Parts<'attention' | 'canvas' | 'extras' | 'intents' | 'switching' | 'toasts'>,
  workspace: string,
  node: string,
): Promise<void> {
  app.attention.bell.close(false);
  const board = await app.switching.open(workspace);
  if (!board || app.extras.now?.tabs.goTo(board, node)) return;
  if (!board.cards.has(node) && has('folders') && isFoldedAway(board.store.view, node)) {
    app.intents.send(board, { kind: 'openTab', node });
  }
  if (board.cards.has(node)) app.canvas.standard.open(node);
  else app.toasts.show(t('Esse cartão não está mais no workspace.'));
}
