/*
 * Adapts the window's parts to the one object through which the history reads the window and acts
 * on it. The members are mostly small closures that look their part up when called, so the history
 * gets the workspace, boards and camera of that moment rather than of the time the host was made.
 * Changes to a board leave as intents, while moving the view and the focus goes straight to the
 * canvas.
 */
import { isFoldedAway } from '../../../shared/folders.ts';
import { api } from '../../base/api.ts';
import { has } from '../../base/features.ts';
import { native } from '../../base/native.ts';
import { cardHooks } from '../../cards/card-hooks.ts';
import { visibleRect } from '../../geometry/camera.ts';
import { freeSpot } from '../../geometry/free-spot.ts';
import type { HistoryHost } from '../../history/host.ts';
import { byId } from '../../ui/element.ts';
import type { WindowParts } from '../parts.ts';
import { closeSidePanels } from '../side-panels.ts';

/** The history in its window. */
export function historyHost(app: WindowParts): HistoryHost {
  const { canvas, intents, servers, switching, toasts, workspaces } = app;
  return {
    api,
    parent: byId('app'),
    notices: byId('canvas-foot'),
    toast: toasts.show,
    signal: (card) => {
      const { state } = app.attention;
      return { working: state.cardWorking(card), asking: state.alert(card)?.kind === 'asking' };
    },
    current: () => switching.currentId,
    board: (workspace) => canvas.boards.get(workspace) ?? null,
    // The directory is read and awaited first, so the view handed back is taken after that read.
    async view(workspace) {
      await app.attention.directory.read([workspace]);
      return app.attention.directory.view(workspace);
    },
    workspaces: () => workspaces.items,
    open: (workspace) => switching.open(workspace),
    // Does nothing unless the board is the one on screen. A card folded away has its tab opened
    // first, because revealing comes after; an id without a card ends quietly there.
    focus(board, id) {
      if (canvas.current !== board) return;
      if (isFoldedAway(board.store.view, id)) intents.send(board, { kind: 'openTab', node: id });
      const card = board.cards.get(id);
      if (!card) return;
      canvas.moves.reveal(card);
      canvas.focusCard(card);
    },
    intent(board, intent) {
      intents.send(board, intent, true);
      return intents.ready;
    },
    visible: (board) => visibleRect(board.cam, canvas.areas.area),
    // Frames of cards outside the view count as taken too.
    freeFrame(board, size) {
      const taken = [...board.cards.values()].map((card) => card.frame);
      return freeSpot(board.cam, canvas.areas.area, size, taken);
    },
    placeName: (target) => cardHooks.placeName(target),
    // A local target is online without any lookup. A host needs its alias in the server book and
    // the state `connected`, so an unknown alias gives false.
    online(target) {
      const server = target.kind === 'host' ? servers.byAlias(target.alias) : null;
      return target.kind === 'local' || (server !== null && servers.stateOf(server) === 'connected');
    },
    chatAvailable: () => has('chat'),
    copy: (text) => native().writeClipboard(text),
    changed: () => app.sidebar.render(),
    closeOthers: () => closeSidePanels(app),
    savedGroupsPicker: (workspace) => app.extras.now?.savedGroups.deletePicker(workspace) ?? null,
  };
}
