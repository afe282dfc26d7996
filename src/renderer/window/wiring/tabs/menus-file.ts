// What the panes of files and of file trees offer beside what every card does.

import { report } from '../../../../shared/report.ts';
import { FileCard } from '../../../attachments/card.ts';
import { has } from '../../../base/features.ts';
import { t } from '../../../base/i18n.ts';
import type { Board } from '../../../canvas/board.ts';
import type { CardView } from '../../../cards/card.ts';
import { FileTreeCard } from '../../../filetree/card.ts';
import type { PaneItem } from '../../../tabs/pane-button.ts';
import { CardIcon, cardIcon } from '../../../ui/icons/card-icons.ts';
import { showMenu } from '../../../ui/menu.ts';
import { revealTitle } from '../../../ui/reveal.ts';
import type { Parts } from '../../parts.ts';
import { sendFileEntries } from '../send-file.ts';

/**
 * Collects the extra buttons for a pane. Each is added on its own condition, so a card of another
 * kind may get none and the result is then empty.
 */
export function fileItems(app: Parts<'cardActions' | 'editors' | 'extras'>, board: Board, card: CardView): PaneItem[] {
  const items: PaneItem[] = [];
  // The class check also narrows the type: sendItem accepts only a file card.
  if (card instanceof FileCard && has('files')) items.push(sendItem(app, board, card));
  // Offered for file trees only, and only with the editors feature.
  if (card instanceof FileTreeCard && has('editors')) items.push(editorItem(app, card));
  // canReveal decides whether the button appears; the card's class only picks its title. Any card
  // that is not a file card gets the file tree's wording.
  if (app.cardActions.canReveal(card)) {
    items.push({
      key: 'reveal',
      icon: cardIcon(CardIcon.reveal),
      title: revealTitle(card instanceof FileCard ? 'file' : 'fileTree'),
      run: () => void app.cardActions.reveal(card).catch(report),
    });
  }
  return items;
}

/**
 * The list of terminals is built when the button is pressed, not when the pane is drawn, so it
 * holds the terminals that the board has at that moment.
 */
const sendItem = (app: Parts<'extras'>, board: Board, card: FileCard): PaneItem => ({
  key: 'send',
  icon: cardIcon(CardIcon.send),
  title: t('Enviar para um agente: no chat dele, ou digitado no terminal'),
  // The button's rectangle is where the menu is placed.
  run: (button) =>
    showMenu(sendFileEntries(app, board, card), { at: button.getBoundingClientRect(), name: 'pane-send' }),
});

/**
 * Works like the send button, but the editors part builds and opens the menu itself. That is
 * asynchronous, so a failure goes to report.
 */
const editorItem = ({ editors }: Parts<'editors'>, card: FileTreeCard): PaneItem => ({
  key: 'editor',
  icon: cardIcon(CardIcon.editor),
  title: t('Abrir a pasta da árvore no VS Code ou no Cursor (num servidor, pelo Remote-SSH)'),
  // Measured at the press, before any waiting, so the menu gets the place where the button was
  // pressed.
  run: (button) => void editors.menu(card, button.getBoundingClientRect()).catch(report),
});
