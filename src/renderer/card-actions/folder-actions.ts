// Stacking cards into a folder, whose tabs they become, and spreading a folder out again.

import { folderShownBy, isCard, tabs, withFolderMates } from '../../shared/folders.ts';
import type { Node, Workspace } from '../../shared/workspace.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import { cardKinds } from '../canvas/card-kinds.ts';
import type { ChosenCards } from '../canvas/chosen-cards.ts';
import type { Intents } from '../canvas/intents.ts';
import type { CardView } from '../cards/card.ts';
import { showMenu, type MenuEntry } from '../ui/menu.ts';

export type FolderAction = 'fold' | 'spread';

/** Right of the folder that a card is taken out of. */
const GAP = 40;

/**
 * One tab stands for its whole folder, so its mates are added. The set drops duplicates, and the
 * result follows the order of the workspace, not that of the ids.
 */
function cardsWithMates(view: Workspace, ids: Iterable<string>): Node[] {
  const all = new Set(withFolderMates(view, [...ids]));
  return view.nodes.filter((node) => all.has(node.id) && isCard(node));
}

/** What the folder button does with the cards. One folder alone is spread; anything else becomes one folder. */
export function folderAction(view: Workspace, ids: Iterable<string>): FolderAction | null {
  // Copied first because the ids are walked twice, and a one-time iterator would be empty the
  // second time.
  const chosen = [...ids];
  const cards = cardsWithMates(view, chosen);
  const shown = chosen.flatMap((id) => folderShownBy(view, id) ?? []);
  // True when no card lies outside the single folder: two tabs and two cards match, but one loose
  // card more makes three against two.
  const oneFolder = shown.length === 1 && tabs(view, shown[0]!).length === cards.length;
  if (cards.length >= 2 && !oneFolder) return 'fold';
  // Reached with one folder alone or with fewer than two cards; without a folder there is nothing
  // to do.
  return shown.length === 1 ? 'spread' : null;
}

/** The card that a new folder shows: what the person was last at, else what needs the person. */
export function cardToOpen(
  cards: readonly Node[],
  { usedAt, attention, chosen }: Pick<Board, 'usedAt' | 'attention'> & { chosen: Pick<ChosenCards, 'primary'> },
): string | undefined {
  const used = cards.filter(({ id }) => usedAt.has(id));
  // On equal times the earlier card in the list stays.
  if (used.length > 0) return used.reduce((a, b) => (usedAt.get(b.id)! > usedAt.get(a.id)! ? b : a)).id;
  // Sorted into a copy by x, with y deciding only between equal x: (100, 0) comes before (100,
  // 50), and both before (300, 0).
  const fromLeft = cards.toSorted((a, b) => a.frame.x - b.frame.x || a.frame.y - b.frame.y);
  // Without attention the comparison is with undefined, so no card matches and the search moves
  // on.
  const signals = (kind: string) => (node: Node) => attention?.signal(node.id)?.kind === kind;
  // The order of these lines is the ranking: a pinned terminal beats even one that is asking.
  const found =
    fromLeft.find((node) => node.kind === 'terminal' && node.pinned) ??
    fromLeft.find(signals('asking')) ??
    fromLeft.find(signals('working')) ??
    fromLeft.find((node) => node.terminal?.maestro) ??
    cards.find((node) => node.id === chosen.primary);
  // Undefined is a valid answer and leaves the choice to the engine.
  return found?.id;
}

/**
 * Turns selections into intents for the engine and then moves the selection to the cards
 * concerned. The workspace is only read here; changes go out through the intents.
 */
export class FolderActions {
  private readonly canvas: Canvas;
  private readonly intents: Intents;

  constructor(canvas: Canvas, intents: Intents) {
    this.canvas = canvas;
    this.intents = intents;
  }

  toggle(): void {
    const board = this.canvas.current;
    // Without a board or the feature this is falsy and matches neither branch.
    const action = board && has('folders') && folderAction(board.store.view, board.chosen.selection);
    if (action === 'fold') this.foldSelection();
    else if (action === 'spread') this.spreadSelection();
  }

  foldSelection(): void {
    const board = this.canvas.current;
    if (board) this.fold(board, [...board.chosen.selection]);
  }

  /**
   * Checks the feature and the count itself, since it can be called without going through toggle.
   * Folders among the ids bring all their tabs along.
   */
  fold(board: Board, ids: readonly string[]): void {
    const cards = cardsWithMates(board.store.view, ids);
    if (!has('folders') || cards.length < 2) return;
    const active = cardToOpen(cards, board);
    // With no card to open the key is left out altogether, not sent as undefined.
    this.intents.send(board, { kind: 'fold', nodes: cards.map((node) => node.id), ...(active && { active }) });
    if (active) this.select(board, [active]);
  }

  /** The folder of the selection, when there is exactly one. */
  spreadSelection(): void {
    const board = this.canvas.current;
    // The `!` holds because without a board the list is empty and the callback does not run.
    const shown = [...(board?.chosen.selection ?? [])].flatMap((id) => folderShownBy(board!.store.view, id) ?? []);
    if (board && shown.length === 1) this.spread(board, shown[0]!);
  }

  spread(board: Board, folder: string): void {
    // Read before the intent goes out, so the list does not depend on whether the view has already
    // lost the folder.
    const cards = tabs(board.store.view, folder);
    this.intents.send(board, { kind: 'spread', folder });
    this.select(board, cards);
  }

  /** The open card leaves its folder and stands beside it. */
  takeOut(board: Board, node: string): void {
    const { view } = board.store;
    const folder = folderShownBy(view, node);
    if (folder === null) return;
    const { frame } = view.folders![folder]!;
    // Keeps size and height on the canvas: a folder at x = 100 with a width of 300 puts the card
    // at 440.
    this.intents.send(board, { kind: 'takeOutOfFolder', node, frame: { ...frame, x: frame.x + frame.w + GAP } });
    this.select(board, [node]);
  }

  /** What the "+" after a folder's tabs offers. */
  newTabMenu(card: CardView, anchor: DOMRect): void {
    const board = this.canvas.current;
    const entries = board && has('folders') ? this.newTabs(board, card.id) : [];
    // An empty list opens no menu.
    if (entries.length > 0) showMenu(entries, { at: anchor, name: 'new-tab' });
  }

  private newTabs(board: Board, node: string): MenuEntry[] {
    const { view } = board.store;
    const folder = folderShownBy(view, node);
    if (folder === null) return [];
    // The card itself goes first, so the new terminal is named after it when it is a terminal,
    // else after the first tab that is one.
    const order = [node, ...tabs(view, folder).filter((id) => id !== node)];
    const terminal = order
      .map((id) => view.nodes.find((other) => other.id === id))
      .find((other) => other?.kind === 'terminal');
    // Returns a function, so that the intent is sent when the entry is picked and not while the
    // menu is built.
    const make = (kind: 'terminal' | 'shell' | 'note') => () =>
      this.intents.send(board, { kind: 'newTab', node, make: kind });
    const entries: MenuEntry[] = [];
    if (terminal) {
      const title = terminal.title || t('Sem título');
      entries.push({ label: t('Terminal como “%@”', title), run: make('terminal') });
      entries.push({ label: t('Shell na mesma pasta'), run: make('shell') });
    }
    // Does not depend on a terminal, so a folder without one can still offer a note.
    if (cardKinds.has('note')) entries.push({ label: t('Nota'), run: make('note') });
    return entries;
  }

  /**
   * The canvas selects on the board it shows, so ids of another board must not reach it.
   */
  private select(board: Board, ids: readonly string[]): void {
    if (this.canvas.current === board) this.canvas.select(ids);
  }
}
