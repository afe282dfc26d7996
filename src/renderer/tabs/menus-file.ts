// What the panes of files and of file trees offer beside what every card does.

import { report } from '../../shared/report.ts';
import type { App } from '../app.ts';
import { sendFileEntries } from '../app/send-file.ts';
import { FileCard } from '../attachments/file-card.ts';
import type { Board } from '../canvas/board.ts';
import type { CardView } from '../canvas/card.ts';
import { CardIcon, cardIcon } from '../card-icons.ts';
import { has } from '../features.ts';
import { FileTreeCard } from '../filetree/card.ts';
import { t } from '../i18n.ts';
import { revealTitle } from '../reveal.ts';
import { showMenu } from '../ui/menu.ts';
import type { PaneItem } from './pane-button.ts';

/**
 * The kind of card and the features switched on decide the first two items, which exclude each
 * other unless one class extends the other. Revealing depends on the card's actions alone. A card
 * that fits nothing gets an empty list.
 */
export function fileItems(app: App, board: Board, card: CardView): PaneItem[] {
  const items: PaneItem[] = [];
  if (card instanceof FileCard && has('files')) items.push(sendItem(app, board, card));
  if (card instanceof FileTreeCard && has('editors')) items.push(editorItem(app, card));
  if (app.cardActions.canReveal(card)) {
    items.push({
      key: 'reveal',
      icon: cardIcon(CardIcon.reveal),
      title: revealTitle(card instanceof FileCard ? 'file' : 'fileTree'),
      // The click does not wait for the result; a failure ends in `report` instead of an unhandled
      // rejection.
      run: () => void app.cardActions.reveal(card).catch(report),
    });
  }
  return items;
}

/**
 * Sends nothing by itself: the button opens a menu of the places the file can go to.
 */
const sendItem = (app: App, board: Board, card: FileCard): PaneItem => ({
  key: 'send',
  icon: cardIcon(CardIcon.send),
  title: t('Enviar para um agente: no chat dele, ou digitado no terminal'),
  // The entries are made at the press, so they reflect that moment and not the drawing of the
  // header.
  run: (button) =>
    showMenu(sendFileEntries(app, board, card), { at: button.getBoundingClientRect(), name: 'pane-send' }),
});

/**
 * The choice of editor is left to a menu that `editors` opens at the button.
 */
const editorItem = ({ editors }: App, card: FileTreeCard): PaneItem => ({
  key: 'editor',
  icon: cardIcon(CardIcon.editor),
  title: t('Abrir a pasta da árvore no VS Code ou no Cursor (num servidor, pelo Remote-SSH)'),
  // The menu comes asynchronously, so its failure has to be caught here too.
  run: (button) => void editors.menu(card, button.getBoundingClientRect()).catch(report),
});
