/*
 * Turns the buttons of the action bar into calls on the rest of the window. The bar names cards by
 * id; the handlers that need the card itself look it up on the current board when they run, so an
 * id that is not on that board does nothing. Others act on the selection or hand the ids on.
 * Several start work without waiting for it and pass its failure to report.
 */
import { report } from '../../../shared/report.ts';
import type { ActionBarHost } from '../../action-bar/host.ts';
import { FileCard } from '../../attachments/card.ts';
import { hasFolder } from '../../card-actions/code-editors.ts';
import { toggleMaestro } from '../../card-actions/maestro.ts';
import type { CardView } from '../../cards/card.ts';
import { TerminalCard } from '../../terminals/card.ts';
import type { WindowParts } from '../parts.ts';
import { treeBeside } from './new-tree.ts';
import { saveSelectedGroup } from './save-selected-group.ts';

/** What the buttons of the action bar do. */
export function actionBarHost(app: WindowParts): ActionBarHost {
  const { canvas, modes, terminalCommands } = app;
  // Makes a handler for an id out of a function for a card. The board is read at each call, so the
  // handlers stay right after a change of workspace.
  const onCard = (run: (card: CardView) => void) => (id: string) => {
    const card = canvas.current?.cards.get(id);
    if (card) run(card);
  };
  // The same for terminals; a card of another kind is passed over.
  const onTerminal = (run: (card: TerminalCard) => void) =>
    onCard((card) => {
      if (card instanceof TerminalCard) run(card);
    });
  return {
    rename: onCard((card) => void canvas.rename(card)),
    connect: onCard((card) => canvas.startLinking(card)),
    // onCard's handler takes an id only, so it is made anew at each call to let the function reach
    // the event.
    connectGesture: (id, event) => onCard((card) => canvas.linkGesture(card, event))(id),
    focus: onCard((card) => canvas.focus.toggle(card)),
    format: (ids) => modes.format(ids),
    remove: () => app.deleteSelection(),
    fold: () => app.folders.foldSelection(),
    spread: () => app.folders.spreadSelection(),
    saveGroup: () => saveSelectedGroup(app),
    move: (at) => app.moves.menu(canvas.current, at),
    nameByAI: onTerminal((card) => void app.cardActions.nameByAI(card).catch(report)),
    // The menu opens only for a card that passes hasFolder, which also narrows its type for the
    // call.
    editors: (id, at) => onCard((card) => hasFolder(card) && void app.editors.menu(card, at).catch(report))(id),
    reveal: onCard((card) => void app.cardActions.reveal(card).catch(report)),
    maestro: (id) => {
      const board = canvas.current;
      const card = board?.cards.get(id);
      // The card was found on this board, so board cannot be null here.
      if (card) toggleMaestro(app.intents, board!, card.node);
    },
    convert: onTerminal((card) => void app.outside.confirm(card.workspaceId, card.id, card.node.title).catch(report)),
    chatMode: (id, on) => {
      const board = canvas.current;
      const card = board?.cards.get(id);
      if (card instanceof TerminalCard) app.extras.use(({ chat }) => chat.setMode(board!, card, on));
    },
    fileView: (id, editor) => {
      const board = canvas.current;
      const card = board?.cards.get(id);
      if (!(card instanceof FileCard)) return;
      app.extras.use(({ fileCards }) => void fileCards.setView(board!, card, editor).catch(report));
    },
    duplicate: (id) => void terminalCommands.duplicate(id).catch(report),
    fileTree: onTerminal((card) => treeBeside(app, card)),
    shellBeside: (id) => void terminalCommands.shellBeside(id).catch(report),
    reconnect: (ids) => {
      // Goes through the current board's terminals, so ids of other cards or boards are ignored.
      for (const card of canvas.current?.terminals ?? []) if (ids.includes(card.id)) card.reconnect();
    },
  };
}
