// What the group bar shows and where, which group is lit, and what a click on a group opens.
import { shownFrame } from '../../shared/folders.ts';
import type { Frame, Node } from '../../shared/workspace.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import type { Intents } from '../canvas/intents.ts';
import type { CardView } from '../cards/card.ts';
import { visibleRect } from '../geometry/camera.ts';
import {
  barClick,
  groupInView,
  groupSummaries,
  isLooseId,
  keepsDoubleClick,
  looseSummary,
  pinnedCard,
  reorderingGroup,
  runSoFar,
  type BarClick,
  type BarGroup,
  type GroupCards,
} from '../geometry/group-summaries.ts';
import { readingOrder } from '../geometry/reading-order.ts';
import { maxCards } from '../geometry/screen-tiles.ts';
import { byId } from '../ui/element.ts';
import { takeKeyboard } from '../ui/sheet.ts';
import { GroupBar, type BarSpace, type GroupBarHost, type GroupState } from './bar.ts';

const ZOOM_BAR_EDGE = 21;
const CORNER_GAP = 12;
const HIDDEN_BUTTON = 34 + 8;

const drawnFrame =
  (board: Board) =>
  (node: Node): Frame =>
    board.cards.get(node.id)?.frame ?? shownFrame(board.store.view, node.id) ?? node.frame;

function pinnedOf(board: Board, group: string): Node | undefined {
  const id = has('groupPin') ? pinnedCard(board.store.view.nodes, group) : null;
  return board.store.view.nodes.find((node) => node.id === id);
}

function signalsOf(board: Board | null, { id, members }: BarGroup): GroupState {
  const signals = board?.attention?.group(id, members) ?? { asking: 0, done: 0, working: false };
  const pinned = board && pinnedOf(board, id);
  return { ...signals, pinnedTitle: pinned ? pinned.title || t('Sem título') : null };
}

function groupCards(board: Board, group: string, members: readonly string[]): GroupCards {
  return {
    members,
    pinned: pinnedOf(board, group)?.id ?? null,
    waiting: board.attention?.waiting(members) ?? [],
    working: new Set(members.filter((id) => board.attention?.signal(id)?.kind === 'working')),
    maestros: new Set(board.store.view.nodes.filter((node) => node.terminal?.maestro).map((node) => node.id)),
  };
}

/** Where the person has used none yet: the first terminal, else the first card. */
function lastUsed(board: Board, ids: readonly string[]): CardView | undefined {
  const used = ({ id, node }: CardView) => board.usedAt.get(id) ?? (node.kind === 'terminal' ? 0 : -1);
  const cards = readingOrder(ids.flatMap((id) => board.cards.get(id) ?? []));
  return cards.toSorted((one, other) => used(other) - used(one))[0];
}

export class GroupControl {
  /** The group that the view is on. */
  lit: string | null = null;
  /** What stands in the lower left corner keeps this much of the canvas. */
  leftCorner = 16;
  /** What the last click on a group did. */
  lastClick: BarClick | null = null;
  private readonly canvas: Canvas;
  private readonly intents: Intents;
  private readonly goToCard: (workspace: string, card: string) => void;
  private readonly bar: GroupBar;
  /** The cards that the clicks of this run opened. */
  private served: readonly string[] = [];
  private movesSeen = 0;
  private zoomRoom = 0;

  constructor(
    canvas: Canvas,
    intents: Intents,
    parent: HTMLElement,
    goToCard: GroupControl['goToCard'],
    menu: NonNullable<GroupBarHost['menu']>,
  ) {
    this.canvas = canvas;
    this.intents = intents;
    this.goToCard = goToCard;
    this.bar = new GroupBar(parent, {
      click: (group) => {
        canvas.viewport.focus({ preventScroll: true });
        this.click(group);
      },
      doubleClick: (group) => this.doubleClick(group),
      reorder: (group, before) => this.move(group, before),
      menu,
    });
    const measureAgain = () => {
      this.zoomRoom = 0;
      this.update();
    };
    new MutationObserver(measureAgain).observe(byId('zoombar'), { childList: true }); // parts that load later add buttons
  }

  /** The groups in bar order; the cards without one stand last, as "Sem grupo". */
  get groups(): BarGroup[] {
    const board = this.canvas.current;
    if (!board) return [];
    const { nodes, groups, groupOrder } = board.store.view;
    const frameOf = drawnFrame(board);
    const loose = looseSummary(nodes, t('Sem grupo'), frameOf);
    return [...groupSummaries(nodes, groups, t('Grupo'), frameOf, groupOrder), ...(loose ? [loose] : [])];
  }

  get shown(): GroupBar {
    return this.bar;
  }

  /** Runs on every camera frame. */
  update(): void {
    const { bar, groups } = this;
    this.light(this.canvas.tabsMode ? null : this.inView(groups));
    if (groups.length === 0 && bar.el.hidden) return;
    const board = this.canvas.current;
    bar.update(groups, (group) => signalsOf(board, group), this.lit, this.space());
  }

  /**
   * A click opens what needs the person in the group, one card after the other, then shows the whole group. Whoever comes by a
   * key writes next, in the card where they were last.
   */
  click(id: string, byKey = false): void {
    const board = this.canvas.current;
    this.bar.closeMore();
    const members = board ? this.members(board, id) : [];
    if (!board || members.length === 0) return;
    const served = runSoFar(this.served, board.chosen.selection, members);
    const click = barClick(groupCards(board, id, members), served);
    this.lastClick = click;
    this.served = 'card' in click ? [...served, click.card] : [];
    if ('card' in click) return this.goToCard(board.id, click.card);
    const { moves, standard, viewport } = this.canvas;
    const shown = isLooseId(id) ? members : board.groupOnCanvas(id);
    const next = lastUsed(board, shown);
    if (!next) return;
    const isRead = !isLooseId(id) && shown.every((member) => standard.isInStandardMode(member));
    if (isRead) standard.goBackTo(board, next);
    else moves.frameCards(shown, null);
    if (!byKey) return;
    takeKeyboard(() => viewport.focus({ preventScroll: true })); // not every card can take it
    this.canvas.focusCard(next);
  }

  /** The first click of a double click has run. What it opened for the person stays. */
  private doubleClick(id: string): void {
    const board = this.canvas.current;
    const last = this.lastClick;
    if (!board || keepsDoubleClick(last)) return;
    if (last?.kind === 'pinned' && this.members(board, id).length === 1) return;
    this.canvas.viewport.focus({ preventScroll: true });
    this.standardMode(id);
  }

  /** A double click lays the group out to be read. */
  standardMode(id: string): void {
    const { standard } = this.canvas;
    if (!isLooseId(id)) return standard.toggleGroup(id, false);
    const members = this.groups.find((group) => group.loose)?.members ?? [];
    if (members.length <= maxCards) standard.formatSelection(members);
    else standard.toggle(members[0]!);
  }

  /** Closed tabs of folders too. */
  private members(board: Board, id: string): readonly string[] {
    if (isLooseId(id)) return this.groups.find((group) => group.loose)?.members ?? [];
    return board.allMembers(id);
  }

  /** The group that the view is on at this moment. */
  get inViewNow(): string | null {
    return this.inView(this.groups);
  }

  move(id: string, before: string | null): void {
    const board = this.canvas.current;
    if (!board) return;
    const ids = this.groups.filter((group) => !group.loose).map((group) => group.id);
    this.intents.send(board, { kind: 'groupsReorder', order: reorderingGroup(ids, id, before) });
  }

  private inView(groups: readonly BarGroup[]): string | null {
    const board = this.canvas.current;
    return board && groupInView(groups, visibleRect(board.cam, this.canvas.areas.area));
  }

  /** A person who moves the view on to another group lets go of the cards chosen before. */
  private light(group: string | null): void {
    const { canvas } = this;
    const byHand = canvas.view.personMoves !== this.movesSeen;
    this.movesSeen = canvas.view.personMoves;
    if (group === this.lit) return;
    this.lit = group;
    const board = canvas.current;
    if (!byHand || group === null || !board || board.chosen.selection.size === 0) return;
    const inside = (node: Node) => (isLooseId(group) ? !node.group : node.group === group);
    if (board.store.view.nodes.some((node) => board.chosen.selection.has(node.id) && !inside(node))) canvas.select([]);
  }

  private space(): BarSpace {
    this.zoomRoom ||= measureZoomBar();
    const { footLeft: left, size } = this.canvas.areas;
    const width = size.w - left;
    return { left, width, leftCorner: this.leftCorner, right: ZOOM_BAR_EDGE + this.zoomRoom + CORNER_GAP };
  }
}

/** The most room that the zoom bar can take. Measured once for its buttons: on every frame it would be slow. */
function measureZoomBar(): number {
  const bar = byId('zoombar');
  const level = byId('zoom-level');
  const shown = level.textContent;
  level.textContent = '200%';
  const width = Math.ceil(bar.getBoundingClientRect().width);
  level.textContent = shown;
  return width + bar.querySelectorAll(':scope > button[hidden]').length * HIDDEN_BUTTON;
}
