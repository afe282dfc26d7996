/*
 * Joins file trees to the canvas, the engine's file events and the text editors. One hub serves
 * the whole window, while each tree card gets a host bound to its own board; cards ask through the
 * host, and changes to the workspace leave as intents. Unsaved file pages are counted and settled
 * here too, as one participant in the window's unsaved work. The card kind needs the hub, so it is
 * registered after it, and the open boards are drawn again last.
 */
import { parseFilesChanged } from '../../../shared/files.ts';
import { report } from '../../../shared/report.ts';
import { TextEditor } from '../../attachments/text-editor.ts';
import { api } from '../../base/api.ts';
import { has } from '../../base/features.ts';
import { t } from '../../base/i18n.ts';
import type { Board } from '../../canvas/board.ts';
import { cardKinds } from '../../canvas/card-kinds.ts';
import { isOnScreen } from '../../card-actions/card-on-screen.ts';
import { cardHooks } from '../../cards/card-hooks.ts';
import { CanvasDrops } from '../../filetree/canvas-drops.ts';
import { FileTreeCard } from '../../filetree/card.ts';
import type { FileTreeHost } from '../../filetree/host.ts';
import { TreeHub } from '../../filetree/hub.ts';
import { agentsOf, askableOf, lockedTarget } from '../../filetree/linked-terminals.ts';
import { machineChoices } from '../../machines/choices.ts';
import { trustHostKey } from '../../machines/host-key.ts';
import { itemsOf } from '../../quicklook/look-item.ts';
import { quickLook } from '../../quicklook/quick-look.ts';
import { TerminalCard } from '../../terminals/card.ts';
import { byId } from '../../ui/element.ts';
import { showInFolder } from '../../ui/open-guard.ts';
import { FilePage } from '../../viewer/file-page.ts';
import { settleUnsaved } from '../../viewer/settle-unsaved.ts';
import type { Parts, WindowParts } from '../parts.ts';
import type { Attachments } from './attachments.ts';
import type { FileServices } from './file-services.ts';

export interface TreeNeighbours {
  readonly attachments: Attachments;
  readonly files: FileServices;
}

/** The file trees of the window. From now on their cards show. */
export function fileTrees(app: WindowParts, { attachments, files }: TreeNeighbours): TreeHub {
  const { canvas, engine, events, intents, servers, toasts } = app;
  const trees = new TreeHub(byId('canvas-foot'), {
    api,
    canvas,
    toast: toasts.show,
    intent: (board, intent) => intents.send(board, intent),
    ready: () => engine.ready,
    machines: () => machineChoices(servers),
    machineName: (target) => cardHooks.placeName(target),
    openTerminal: (target, directory) => app.terminals.create({ target, agent: null, title: t('Terminal'), directory }),
    // Until the extras are loaded the optional chain gives undefined, which the comparison turns
    // into false: nothing was split.
    splitBeside: (board, tree, terminal) => app.extras.now?.tabs.splitBeside(board, tree, terminal) === true,
  });
  new CanvasDrops({
    canvas,
    toTerminal: files.toTerminal,
    newTree: (board, frame, target, root) => trees.create(board, frame, target, root, true),
    addFiles: (board, refs, at) => void attachments.addItems(board, refs, at).catch(report),
  });
  events.on('files.changed', parseFilesChanged, (changed) => {
    // Editors are asked first, and the first to answer true ends the search. The trees hear of the
    // change only when no editor took it.
    if (![...TextEditor.all].some((editor) => editor.watchEvent(changed))) trees.filesChanged(changed);
  });
  intents.made.on(({ board, intent }) => {
    // Every sent intent passes here; only a new connection matters, and the hub gets both of its
    // ends.
    if (intent.kind === 'connectNodes' && has('files')) void trees.linked(board, intent.from, intent.to).catch(report);
  });
  // Without a list, every dirty page counts; with one, only dirty pages of those cards. An empty
  // list therefore gives none, not all.
  const unsaved = (cards?: readonly string[]) =>
    [...FilePage.all].filter(({ card, isDirty }) => isDirty && (!cards || cards.includes(card)));
  app.unsaved.add({
    count: () => unsaved().length,
    settle: (cards) => settleUnsaved(unsaved(cards)), // one question for all of them
    flush: async () => trees.stopWatching(), // the page is about to go
  });
  app.theme.changed.on(() => FilePage.all.forEach(({ view }) => view.showTheme()));
  cardKinds.set('fileTree', {
    shows: () => has('files'),
    create: (node, board) => new FileTreeCard(node, board.id, treeHost(app, trees, board, files)),
  });
  for (const board of canvas.boards.values()) board.render();
  return trees;
}

/** What the trees of one workspace ask of the window. */
function treeHost(
  { canvas, engine, intents, servers, toasts }: Parts<'canvas' | 'engine' | 'intents' | 'servers' | 'toasts'>,
  trees: TreeHub,
  board: Board,
  files: FileServices,
): FileTreeHost {
  return {
    request: api.request,
    // Saving waits for a microtask, after the running code has finished. The node is looked up
    // then, so a tree removed in the meantime gets no intent.
    save: (node, tree, frame) =>
      queueMicrotask(() => {
        const stands = board.store.view.nodes.some(({ id }) => id === node);
        // Spreading an undefined `frame` adds no key, so an intent without a new frame does not
        // carry an empty one.
        if (stands) intents.send(board, { kind: 'setFileTree', node, tree, ...(frame && { frame }) });
      }),
    toast: toasts.show,
    machineName: (target) => cardHooks.placeName(target),
    // Only a `host` target can have a key waiting; others give undefined.
    waitingKey: (target) => (target.kind === 'host' ? servers.status.get(target.alias)?.hostKey : undefined),
    trustKey: (key) => trustHostKey(api, key, toasts.show),
    lockedTarget: (id) => lockedTarget(board.store.view, id),
    isShown: (id) => engine.ready && isOnScreen(canvas, board, id), // without an engine there is nobody to ask
    // Moves the view to the card and returns the way back. Callers get a function in every case,
    // so they can call it without checking.
    bringIn(id) {
      const card = board.cards.get(id);
      // Nothing moves for a missing card, another board, a lifted card or standard mode; the way
      // back is then empty.
      if (!card || canvas.current !== board || card.lift || this.inStandardMode(id)) return () => {};
      const goBack = canvas.moves.bringIn(card.frame);
      return () => {
        // The view belongs to whichever board is current, so going back is dropped after a switch.
        if (canvas.current === board) goBack();
      };
    },
    touched: (id) => canvas.use(board, id),
    zoom(id, ...wheel) {
      const card = board.cards.get(id);
      if (card && canvas.current === board) canvas.view.wheelZoom(card, ...wheel);
    },
    // `report` as the second argument catches a failure to make the items, not one thrown by
    // `show`.
    quickLook: (files) => void itemsOf(files).then((items) => quickLook.show(items), report),
    refreshTrees: (folders, target) => trees.refreshTrees(folders, target),
    machines: () => machineChoices(servers),
    agents: (id) => agentsOf(board.store.view, id),
    askable: (id) => askableOf(board.store.view, id),
    copy: files.copy,
    showGitError: (notice) => trees.gitErrors.show(notice),
    showInFolder: (path) => void showInFolder(path).catch(report),
    typeInto(id, refs) {
      const terminal = board.cards.get(id);
      // The id may belong to a card of another kind or to none; both are ignored.
      if (terminal instanceof TerminalCard) void files.toTerminal(terminal, refs).catch(report);
    },
    tasksAgent: files.tasksAgent,
    // Tabs mode counts as standard mode for every card, whatever its own setting.
    inStandardMode: (id) => canvas.tabsMode || canvas.standard.isInStandardMode(id),
  };
}
