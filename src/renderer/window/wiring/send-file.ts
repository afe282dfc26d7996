/*
 * Turns a board's terminals into menu items that each send one file card to their terminal. A
 * board without terminals yields a single disabled item that does nothing, so the caller can open
 * the menu without checking for emptiness.
 */
import { report } from '../../../shared/report.ts';
import type { FileCard } from '../../attachments/card.ts';
import { t } from '../../base/i18n.ts';
import type { Board } from '../../canvas/board.ts';
import type { MenuItem } from '../../ui/menu.ts';
import type { Parts } from '../parts.ts';

/** The terminals that the card's file can be sent to. */
export function sendFileEntries(app: Parts<'extras'>, board: Board, card: FileCard): MenuItem[] {
  const entries = board.terminals.map((terminal) => ({
    label: terminal.node.title || t('Sem título'),
    run: () => app.extras.use(({ fileCards }) => void fileCards.send(card, terminal).catch(report)),
  }));
  return entries.length > 0 ? entries : [{ label: t('Nenhum terminal para enviar'), disabled: true, run: () => {} }];
}
