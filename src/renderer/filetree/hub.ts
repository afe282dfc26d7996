// The window's one service for file trees: it makes them, keeps them in step with the terminals that cables link them to,
// and takes the engine's events to the tree that they are for.

import type { FilesChanged } from '../../shared/files.ts';
import type { Intent } from '../../shared/intents.ts';
import { LOCAL, sameTarget, type Target } from '../../shared/target.ts';
import type { Frame } from '../../shared/workspace.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import { CLICK_TREE } from '../canvas/gestures/card-tools.ts';
import { visibleRect } from '../geometry/camera.ts';
import { intersects } from '../geometry/rects.ts';
import { GitErrorToast } from '../git/git-error.ts';
import type { TerminalCard } from '../terminals/card.ts';
import { terminalFolder } from '../terminals/folder.ts';
import type { Choice } from '../ui/forms.ts';
import type { Toast } from '../ui/toasts.ts';
import { engineThere } from '../workspaces/engine-state.ts';
import { FileTreeCard } from './card.ts';
import { askDestination } from './operations/ask-destination.ts';
import { placeBeside, rightOf } from './placement.ts';
import { TreeWatch } from './watch.ts';

export interface TreeHubHost {
  readonly api: EngineApi;
  readonly canvas: Canvas;
  readonly toast: Toast;
  intent(board: Board, intent: Intent): void;
  ready(): boolean;
  machines(): readonly Choice[];
  machineName(target: Target): string;
  /** A plain shell in that folder. */
  openTerminal(target: Target, folder: string): void;
  /** In tabs mode: shows the tree right of the terminal; false when that mode does not show the board. */
  splitBeside?(board: Board, tree: string, terminal: string): boolean;
}

export class TreeHub {
  readonly gitErrors: GitErrorToast;
  private readonly host: TreeHubHost;

  constructor(parent: HTMLElement, host: TreeHubHost) {
    this.host = host;
    this.gitErrors = new GitErrorToast(parent, ({ target, folder }) => host.openTerminal(target, folder));
  }

  /** Every tree of the window, or of one workspace. */
  trees(board?: Board): FileTreeCard[] {
    const boards = board ? [board] : [...this.host.canvas.boards.values()];
    return boards.flatMap(({ openCards }) => openCards.filter((card) => card instanceof FileTreeCard));
  }

  /** The tree card with that id on the board on screen. */
  card(id: string): FileTreeCard | null {
    const card = this.host.canvas.current?.cards.get(id);
    return card instanceof FileTreeCard ? card : null;
  }

  // Making trees.

  /** Asks for a machine and a folder; `frame` is where the person drew the tree or clicked. */
  async newTree(board: Board, target: Target = LOCAL, frame?: Frame): Promise<void> {
    if (!this.canShow()) return;
    const { api, canvas, machineName, machines } = this.host;
    const chosen = await askDestination({
      title: t('Nova árvore de arquivos'),
      confirm: t('Criar'),
      target,
      machines: machines(),
      name: 'new-tree',
      folders: { request: api.request, machineName },
    });
    if (!chosen) return;
    const place = frame ?? canvas.freeFrame(CLICK_TREE, board);
    await this.create(board, place, chosen.target, chosen.path, !frame || canvas.tabsMode);
  }

  /** Answers the new card's id; null when there is none, of which the person has read. */
  async create(board: Board, frame: Frame, target: Target, root: string, reveal: boolean): Promise<string | null> {
    if (!engineThere(this.host)) return null;
    const outcome = await board.store.intent({ kind: 'createFileTree', frame, target, root });
    const id = outcome.status === 'ok' ? (outcome.created[0] ?? null) : null;
    const card = board.cards.get(id ?? '');
    const { canvas } = this.host;
    if (reveal && card && canvas.current === board) {
      canvas.moves.reveal(card);
      canvas.select([card.id]);
    }
    return id;
  }

  /** The terminal's folder as a tree beside it, linked by a cable. */
  async besideTerminal(board: Board, terminal: TerminalCard): Promise<void> {
    if (!this.canShow()) return;
    const { api, canvas, intent, splitBeside } = this.host;
    const folder = (await terminalFolder(api, terminal)) || '~';
    if (board.cards.get(terminal.id) !== terminal) return;
    const { id, target } = terminal;
    const place = canvas.tabsMode ? { tree: rightOf(terminal.frame) } : this.placeBeside(board, terminal);
    if (place.terminal) intent(board, { kind: 'moveNodes', moves: [{ node: id, frame: place.terminal }] });
    const tree = await this.create(board, place.tree, target, folder, false);
    if (tree === null) return;
    if (has('cables')) intent(board, { kind: 'connectNodes', from: id, to: tree, connectionKind: 'context' });
    if (canvas.tabsMode && !terminal.tabPane) return; // the person has gone on to another tab
    if (canvas.tabsMode && splitBeside?.(board, tree, id)) return;
    const card = board.cards.get(tree);
    if (!card || canvas.current !== board) return;
    canvas.moves.reveal(card, terminal);
    canvas.moves.clearOfBars(card);
    const isSeen =
      board.away.isAway(id) || intersects(visibleRect(canvas.view.goal, canvas.areas.area), terminal.frame);
    if (terminal.keyboardInside && !isSeen) canvas.focusCard(card); // nobody types into what they do not see
  }

  private placeBeside(board: Board, terminal: TerminalCard) {
    const others = [...board.cards.values()].filter((card) => card !== terminal);
    const visible = visibleRect(board.cam, this.host.canvas.areas.area);
    return placeBeside(
      terminal.frame,
      others.map(({ frame }) => frame),
      visible,
    );
  }

  private canShow(): boolean {
    const can = has('files');
    if (!can) this.host.toast(t('Este motor ainda não mostra árvores de arquivos.'));
    return can;
  }

  /** A cable now links the two cards: a tree goes to its terminal's folder. */
  async linked(board: Board, ...ids: readonly string[]): Promise<void> {
    const cards = ids.map((id) => board.cards.get(id));
    const tree = cards.find((card) => card instanceof FileTreeCard);
    const terminal = board.terminals.find((card) => cards.includes(card));
    if (!tree || !terminal) return;
    const folder = (await terminalFolder(this.host.api, terminal)) || '~';
    const held = tree.host.lockedTarget(tree.id); // an older cable may hold it to another machine
    if (!tree.disposed && held && sameTarget(held, terminal.target)) tree.travel.go(folder, terminal.target);
  }

  // What trees hear of.

  refreshTrees(folders: readonly string[], target: Target): void {
    for (const tree of this.trees()) {
      if (sameTarget(tree.spec.target, target)) void tree.listing.reload(folders);
    }
  }

  filesChanged(changed: FilesChanged): void {
    this.trees().some((tree) => tree.watch.event(changed));
  }

  /** The link to the engine came back. */
  engineChanged(): void {
    for (const { filePane, watch } of this.trees()) {
      watch.engineChanged();
      filePane.reading.retry();
    }
  }

  /** Before the page goes. */
  stopWatching(): void {
    TreeWatch.stopAll();
    for (const tree of this.trees()) tree.watch.release();
  }
}
