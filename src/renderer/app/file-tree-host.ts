/*
 * Sets up the hub behind the file tree cards and registers their card kind. The hub serves the
 * whole window, while `treeHost` makes one host per card, tied to that card's board. File changes
 * and new connections flow into the hub; what a card wants saved flows back as intents on its
 * board.
 */
import { parseFilesChanged } from '../../shared/files.ts';
import { report } from '../../shared/report.ts';
import { api } from '../api.ts';
import type { App } from '../app.ts';
import type { Board } from '../canvas/board.ts';
import { screenFrame } from '../canvas/camera.ts';
import { cardHooks } from '../canvas/card-hooks.ts';
import { cardKinds } from '../canvas/card-kinds.ts';
import { has } from '../features.ts';
import { FileTreeCard } from '../filetree/card.ts';
import type { FileTreeHost } from '../filetree/host.ts';
import { TreeHub } from '../filetree/hub.ts';
import { agentsOf, lockedTarget } from '../filetree/linked-terminals.ts';
import { intersects } from '../geometry/rects.ts';
import { machineChoices } from '../machine-choices.ts';

/** The file trees of the window. From now on their cards show. */
export function fileTrees(app: App): TreeHub {
  const { canvas, engine, events, intents, servers, toasts } = app;
  const trees = new TreeHub({
    api,
    canvas,
    toast: toasts.show,
    intent: (board, intent) => intents.send(board, intent),
    ready: () => engine.ready,
    machines: () => machineChoices(servers),
    // `extras.now` may be missing; comparing with true turns that undefined into false.
    splitBeside: (board, tree, terminal) => app.extras.now?.tabs.splitBeside(board, tree, terminal) === true,
  });
  events.on('files.changed', parseFilesChanged, (changed) => trees.filesChanged(changed));
  intents.made.on(({ board, intent }) => {
    // A new connection between cards may join a tree to a terminal, so both ends are passed to the
    // hub.
    if (intent.kind === 'connectNodes' && has('files')) void trees.linked(board, intent.from, intent.to).catch(report);
  });
  app.unsaved.add({ flush: async () => trees.stopWatching() }); // the page is about to go
  cardKinds.set('fileTree', {
    shows: () => has('files'),
    create: (node, board) => new FileTreeCard(node, board.id, treeHost(app, trees, board)),
  });
  // Boards opened before the kind was registered draw again, so that their tree cards appear.
  for (const board of canvas.boards.values()) board.render();
  return trees;
}

/** What the trees of one workspace ask of the window. */
function treeHost({ canvas, engine, intents, servers, toasts }: App, trees: TreeHub, board: Board): FileTreeHost {
  return {
    request: api.request,
    save: (node, tree, frame) =>
      queueMicrotask(() => {
        // The save runs in a microtask, after the current code has finished, and the node may be
        // gone from the store by then. An intent for a missing node is not sent.
        const stands = board.store.view.nodes.some(({ id }) => id === node);
        // `frame` is left out entirely when none was given, rather than sent as undefined.
        if (stands) intents.send(board, { kind: 'setFileTree', node, tree, ...(frame && { frame }) });
      }),
    toast: toasts.show,
    machineName: (target) => cardHooks.placeName(target),
    lockedTarget: (id) => lockedTarget(board.store.view, id),
    isShown: (id) => engine.ready && isShown(canvas, board, id), // without an engine there is nobody to ask
    touched(id) {
      if (!board.cards.has(id) || canvas.current !== board) return;
      // Selection and activation are skipped when the card already has both, so a repeated touch
      // does not reduce a selection of several cards to this one.
      if (board.activeId !== id || !board.selection.has(id)) {
        canvas.select([id]);
        board.activate(id);
      }
      board.onTouch?.(id);
    },
    refreshTrees: (folders, target) => trees.refreshTrees(folders, target),
    machines: () => machineChoices(servers),
    agents: (id) => agentsOf(board.store.view, id),
    inStandardMode: (id) => canvas.tabsMode || canvas.standard.isInStandardMode(id),
  };
}

/** Whether the person can see the card now. */
function isShown({ area, current, tabsMode }: App['canvas'], board: Board, id: string): boolean {
  const card = board.cards.get(id);
  if (!card || current !== board) return false;
  // A lifted card or one in a tab pane counts as shown wherever its frame lies on the canvas, so
  // this comes before the parked, tabs and geometry tests.
  if (board.liftedId === id || card.tabPane) return true;
  if (card.paneParked || tabsMode) return false;
  const { left: x, top: y, w, h } = area;
  // The card's frame is brought to screen coordinates to match the canvas area; a partial overlap
  // is enough.
  return intersects(screenFrame(board.cam, card.frame), { x, y, w, h });
}
