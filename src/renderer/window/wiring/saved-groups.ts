/*
 * Gives the saved groups their access to the window: names, boards, toasts and ways to show the
 * result. Lookups happen at each call, so they follow the workspace that is open then. Archived
 * workspaces are covered as well, through the history.
 */
import { api } from '../../base/api.ts';
import { cardHooks } from '../../cards/card-hooks.ts';
import { visibleRect } from '../../geometry/camera.ts';
import type { SavedGroupsHost } from '../../saved-groups/host.ts';
import { byId } from '../../ui/element.ts';
import type { WindowParts } from '../parts.ts';
import { closeSidePanels } from '../side-panels.ts';

/** The saved groups in their window. */
export function savedGroupsHost(app: WindowParts): SavedGroupsHost {
  const { canvas, cardsToast, history, switching, toasts, unsaved, workspaces } = app;
  return {
    api,
    parent: byId('app'),
    toast: toasts.show,
    cardsToast: {
      show(options) {
        toasts.hide(); // it tells that the group is being opened
        cardsToast.show(options);
      },
    },
    placeName: (target) => cardHooks.placeName(target),
    settle: (cards) => unsaved.settle(cards),
    current: () => switching.currentId,
    board: (workspace) => canvas.boards.get(workspace) ?? null,
    workspaces: () => workspaces.items,
    // Falls back from the listed workspaces to the archived ones, then to an empty name.
    workspaceName: (id) => workspaces.name(id) ?? history.archived.find((one) => one.id === id)?.name ?? '',
    // An archived workspace is opened by the history instead, so there is no board to give and the
    // answer is null.
    async open(workspace) {
      if (workspaces.has(workspace)) return switching.open(workspace);
      history.openArchived(workspace);
      return null;
    },
    visible: (board) => visibleRect(board.cam, canvas.areas.area),
    // Ids without a card are dropped first. In tabs only the first remaining card is shown; on the
    // canvas the view fits them all and they become the selection.
    show(board, ids) {
      const cards = ids.filter((id) => board.cards.has(id));
      if (canvas.current !== board || cards.length === 0) return;
      if (canvas.tabsMode) return canvas.hooks.showTab?.(cards[0]!, false);
      canvas.moves.zoomToFit(cards);
      canvas.select(cards);
    },
    changed: () => app.sidebar.render(),
    closeOthers: () => closeSidePanels(app),
  };
}
