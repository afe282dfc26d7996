import { groupMembers } from '../../shared/beside.ts';
import { isFoldedAway, nodeOf, shownCard } from '../../shared/folders.ts';
import type { Intent } from '../../shared/intents.ts';
import { report } from '../../shared/report.ts';
import { stillMakesSense } from '../../shared/still-makes-sense.ts';
import type { Camera, Frame, Node, Point } from '../../shared/workspace.ts';
import type { CardView } from '../cards/card.ts';
import type { CardSignal } from '../cards/card-signal.ts';
import type { FolderInfo } from '../cards/folder-tabs.ts';
import type { GroupSignals } from '../cards/group-signals.ts';
import { identityGrid, lineWidths, type LineWidths, type PixelGrid } from '../cards/outline.ts';
import { PlaceholderCard } from '../cards/placeholder-card.ts';
import { readingRole } from '../geometry/card-reading.ts';
import { readingOrder } from '../geometry/reading-order.ts';
import { intersects } from '../geometry/rects.ts';
import type { TerminalCard } from '../terminals/card.ts';
import { h } from '../ui/element.ts';
import type { WorkspaceStore, WrittenIntent } from '../workspaces/store.ts';
import { AwayCards, Z_LIFTED } from './away-cards.ts';
import { followArrows } from './board-arrows.ts';
import { cableSpecs, previewCable } from './board-cables.ts';
import { CableLayer, type CableSpec } from './cables.ts';
import { cardKindOf, type CardKind } from './card-kinds.ts';
import { ChosenCards } from './chosen-cards.ts';
import { Islands } from './islands.ts';
import { NearView } from './near-view.ts';
import { StandardEntries } from './reading/standard-entries.ts';
import { folderInfo, shownNodes } from './shown-nodes.ts';

// The world of one open workspace: a card for every node that the canvas shows, rebuilt from the store on every change,
// and what lives on this screen only and is never sent: running gestures, the selection (`chosen-cards`), lifted and
// docked cards (`away-cards`).
//
// Depth inside the world, lowest first:
//   0 islands and cables · 5 marks of absent cards · 10 + rank cards · 50,000 group names · 100,000 + rank selected
//   cards · 2,000,000 the veil of focus mode · below 3,000,000 docked cards · 3,000,000 the lifted card

const Z_CARD = 10;
const Z_SELECTED = 100_000;

/** How much lines may grow before they are drawn anew. */
const THICK = 1.5;

/** Chat pages of a workspace that has been hidden this long free their memory. */
const HIDDEN_RELEASE_MS = 5 * 60_000;

/** The cable being pulled from a card to the pointer, or to the card under it. */
export interface LinkPreview {
  from: string;
  to: Point;
  target: string | null;
}

/** Who waits, who works: what cards and groups show of it. */
export interface Attention {
  signal(id: string): CardSignal | null;
  /** No agent works in the card, or waits for an answer there. */
  isQuiet(id: string): boolean;
  group(group: string, members: readonly string[]): GroupSignals;
  /** Those of the cards that have an alert, the longest waiting first. */
  waiting(cards: readonly string[]): string[];
}

export class Board {
  readonly store: WorkspaceStore;
  readonly el = h('div', 'world');
  readonly cables = new CableLayer();
  readonly islands = new Islands();
  readonly cards = new Map<string, CardView>();
  /**
   * Cards behind another tab of their folder that hold what would go with them, such as an unsaved edit. They stay in the
   * page, out of sight: whatever would close an edit still asks.
   */
  private readonly behind = new Map<string, CardView>();
  readonly chosen = new ChosenCards(this);
  readonly away = new AwayCards(this);
  readonly near = new NearView(this.cards, (card) => this.align(card));

  linkPreview: LinkPreview | null = null;
  /** When the person last touched each card, in milliseconds of the page's clock. */
  readonly usedAt = new Map<string, number>();
  readonly standard: StandardEntries;
  /** Closed tabs of folders that tabs mode shows as panes. */
  readonly paneExtras = new Set<string>();

  cam: Camera;
  grid: PixelGrid = identityGrid;
  widths: LineWidths = lineWidths(1, 1);
  /** The zoom that the lines on screen are drawn for. */
  private lineZoom = 1;

  attention: Attention | null = null;
  onRender: (() => void) | null = null;
  /** A card starts to read differently: a tree that opened a file, a portal that turned phone. */
  onReadingChange: ((id: string) => void) | null = null;
  /** Changes born inside a card, such as the folder that a file tree shows. */
  onIntent: ((intent: Intent) => void) | null = null;
  /** The person used a card. */
  onTouch: ((id: string) => void) | null = null;

  /** What the person is writing on the board: a change of the workspace only once they have finished. */
  writing: WrittenIntent | null = null;
  onWriting: (() => void) | null = null;

  private engineReady = false;
  private hiddenTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly held = new Set<string>();
  private readonly kinds = new WeakMap<CardView, CardKind | null>();
  private ranks = new Map<string, number>();
  private shownCables: CableSpec[] = [];

  constructor(store: WorkspaceStore, cam: Camera) {
    this.store = store;
    this.cam = cam;
    this.standard = new StandardEntries(this);
    this.el.dataset.ws = store.id;
    this.el.append(this.islands.layer, this.cables.svg, this.away.mark.el, this.islands.badges, this.away.veil);
    this.render();
  }

  get id(): string {
    return this.store.id;
  }

  // Cards

  /** Brings the cards in line with the store. A card keeps its object for as long as its kind stays the same. */
  render(): void {
    const { view } = this.store;
    const nodes = shownNodes(view, this.paneExtras).toSorted((a, b) => a.z - b.z);
    this.ranks = new Map(nodes.map((node, rank) => [node.id, rank]));
    const readDifferently: string[] = [];
    for (const node of nodes) {
      const before = this.cards.get(node.id)?.node;
      const card = this.show(node);
      if (before && readingRole(before) !== readingRole(node)) readDifferently.push(node.id);
      card.setFolder(view.folders ? this.folderInfo(node.id) : null);
    }
    for (const [id, card] of this.cards) if (!this.ranks.has(id)) this.forget(id, card);
    for (const [id, card] of this.behind) {
      if (this.staysOpen(card)) card.update(nodeOf(view, id)!);
      else this.drop(id, card);
    }
    const group = this.chosen.selectedGroup;
    if (group !== null && !view.nodes.some((node) => node.group === group)) this.chosen.selectedGroup = null;
    this.away.update();
    this.showSignals();
    this.near.update();
    this.restack();
    this.drawOverlays();
    for (const id of readDifferently) this.onReadingChange?.(id);
    this.onRender?.();
  }

  private show(node: Node): CardView {
    const kind = cardKindOf(node);
    const old = this.cards.get(node.id) ?? this.bringBack(node.id);
    const stays = old !== undefined && this.kinds.get(old) === kind;
    let card: CardView | undefined;
    try {
      if (stays) {
        old.update(node, this.held.has(node.id));
        return old;
      }
      card = kind?.create(node, this);
    } catch (error) {
      report(error); // one card at fault does not empty the board
    }
    old?.dispose();
    card ??= new PlaceholderCard(node);
    this.kinds.set(card, kind);
    card.setGrid(this.grid, this.widths);
    this.cards.set(node.id, card);
    this.el.append(card.el);
    if (this.el.isConnected) card.mounted();
    if (old) this.away.forget(old, card); // lifted or docked, it stays so
    card.setSelected(this.chosen.selection.has(node.id));
    if (this.chosen.activeId === node.id) card.setActive(true); // it takes the place of one that the person already uses
    return card;
  }

  private forget(id: string, card: CardView): void {
    const { view } = this.store;
    this.cards.delete(id);
    const left = isFoldedAway(view, id) ? id : card.folder?.tabs.find((tab) => nodeOf(view, tab.id))?.id;
    const heir = this.cards.get(shownCard(view, left ?? id));
    this.away.forget(card, heir);
    if (this.staysOpen(card)) this.putBehind(card);
    else card.dispose();
    this.chosen.forget(id);
    this.held.delete(id);
    this.usedAt.delete(id);
  }

  private staysOpen(card: CardView): boolean {
    return card.staysBehind && isFoldedAway(this.store.view, card.id);
  }

  private putBehind(card: CardView): void {
    card.setSelected(false);
    card.setActive(false);
    card.setLift(null);
    card.el.classList.remove('docked-left', 'docked-right');
    card.el.classList.add('behind');
    const focused = document.activeElement;
    if (focused instanceof HTMLElement && card.el.contains(focused)) focused.blur(); // nobody writes where they see nothing
    this.behind.set(card.id, card);
    card.wentBehind();
  }

  private drop(id: string, card: CardView): void {
    this.behind.delete(id);
    card.dispose();
  }

  private bringBack(id: string): CardView | undefined {
    const card = this.behind.get(id);
    if (!card) return undefined;
    this.behind.delete(id);
    this.cards.set(id, card);
    card.el.classList.remove('behind');
    card.setGrid(this.grid, this.widths);
    card.setSelected(this.chosen.selection.has(id));
    if (this.chosen.activeId === id) card.setActive(true);
    return card;
  }

  /** Those on the canvas, and those behind them that are still open. */
  get openCards(): CardView[] {
    return [...this.cards.values(), ...this.behind.values()];
  }

  isUnsaved(id: string): boolean {
    return (this.cards.get(id) ?? this.behind.get(id))?.isUnsaved === true;
  }

  /** The world entered the page. Cards made later are told when they are made. */
  mounted(): void {
    for (const card of this.cards.values()) card.mounted();
  }

  /** The kind that the card was made for; null for a placeholder. */
  kindOf(card: CardView): string | null {
    return card instanceof PlaceholderCard ? null : card.node.kind;
  }

  get terminals(): TerminalCard[] {
    return [...this.cards.values()].flatMap((card) => this.asTerminal(card) ?? []);
  }

  asTerminal(card: CardView): TerminalCard | null {
    return this.kindOf(card) === 'terminal' ? (card as TerminalCard) : null;
  }

  /** The terminal with this number, counted from 1 in reading order. */
  terminalAt(number: number): TerminalCard | null {
    return readingOrder(this.terminals)[number - 1] ?? null;
  }

  setWriting(intent: WrittenIntent | null): void {
    this.writing = intent;
    this.onWriting?.();
  }

  /**
   * What was written does not wait for the engine to be there: the store holds it until it is. Answers false when the
   * engine has refused it. `on`: the text that a note's new one was made from, if it is known.
   */
  async keepWritten(intent: WrittenIntent, on: readonly string[] = []): Promise<boolean> {
    if (!stillMakesSense(intent, this.store.view)) return true;
    return (await this.store.intent(intent, on)).status !== 'failed';
  }

  /** Terminals made later learn it when they are made. */
  setEngineReady(ready: boolean): void {
    this.engineReady = ready;
    for (const terminal of this.terminals) terminal.setEngine(ready);
  }

  get isEngineReady(): boolean {
    return this.engineReady;
  }

  setVisible(visible: boolean): void {
    this.el.classList.toggle('hidden', !visible); // invisible, not removed: what is inside needs its sizes
    clearTimeout(this.hiddenTimer);
    const release = () => this.terminals.forEach((terminal) => terminal.face.release());
    if (visible) for (const terminal of this.terminals) terminal.face.restore();
    else this.hiddenTimer = setTimeout(release, HIDDEN_RELEASE_MS);
  }

  dispose(): void {
    clearTimeout(this.hiddenTimer);
    for (const card of this.openCards) card.dispose();
    this.cards.clear();
    this.behind.clear();
    this.el.remove();
  }

  private folderInfo(id: string): FolderInfo | null {
    return folderInfo(this.store.view, id, (tab) => this.attention?.signal(tab) ?? null);
  }

  /** Alerts or the agents' work changed. */
  applySignals(): void {
    this.showSignals();
    this.islands.draw(this);
  }

  private showSignals(): void {
    for (const [id, card] of this.cards) {
      card.setSignal(this.attention?.signal(id) ?? null);
      if (card.folder) card.setFolder(this.folderInfo(id));
    }
  }

  // Depth

  restack(): void {
    for (const [id, card] of this.cards) card.setDepth(this.depth(id, this.ranks.get(id) ?? 0));
  }

  private depth(id: string, rank: number): number {
    if (id === this.away.liftedId) return Z_LIFTED;
    const selected = this.chosen.selection.has(id);
    if (this.away.dockSide(id)) return Z_LIFTED - (selected ? 1 : 2); // in a narrow window columns overlap
    return (selected ? Z_SELECTED : Z_CARD) + rank;
  }

  // Gestures

  /** Cards whose frame belongs to a running gesture: neither the store nor a new zoom moves them. */
  get gesture(): ReadonlySet<string> {
    return this.held;
  }

  hold(ids: Iterable<string>): void {
    for (const id of ids) this.held.add(id);
  }

  /** The view may have been zoomed meanwhile, so the cards take the line widths of now. */
  release(ids: Iterable<string>): void {
    for (const id of ids) {
      const card = this.cards.get(id);
      if (this.held.delete(id) && card) this.align(card);
    }
  }

  // Groups

  badge(group: string): HTMLElement | null {
    return this.islands.badge(group);
  }

  /** The group's nodes, without closed tabs. */
  members(group: string): string[] {
    const { view } = this.store;
    return this.allMembers(group).filter((id) => !isFoldedAway(view, id));
  }

  /** The members that are chosen by the group's name and move with it. */
  groupOnCanvas(group: string): string[] {
    return this.members(group).filter((id) => this.cards.has(id) && !this.away.isAway(id));
  }

  allMembers(group: string): string[] {
    return groupMembers(this.store.view).get(group) ?? [];
  }

  // Drawing

  /** The view came to rest: edges and lines go to its device pixels. */
  setPixelGrid({ x, y, zoom }: Camera, dpr: number): void {
    const { grid, lineZoom } = this;
    const sameLines = grid.zoom === zoom && grid.dpr === dpr && lineZoom === zoom;
    if (sameLines && grid.x === x && grid.y === y) return;
    this.grid = { x, y, zoom, dpr };
    if (!sameLines) this.widths = this.sharedLines(zoom, dpr);
    for (const card of this.cards.values()) if (card.lift || this.near.has(card)) this.align(card);
    this.islands.draw(this);
  }

  /** Lines grow with the cards while the view zooms in. Before they look thick, those of the cards in view are redrawn. */
  thinLines(zoom: number, dpr: number, view: Frame): void {
    if (zoom < this.lineZoom * THICK) return;
    const widths = this.sharedLines(zoom, dpr);
    for (const card of this.cards.values()) if (intersects(card.frame, view)) card.setPassingLines(widths);
  }

  /** The lines of groups and cables. Answers the widths for the cards. */
  private sharedLines(zoom: number, dpr: number): LineWidths {
    this.lineZoom = zoom;
    const widths = lineWidths(zoom, dpr);
    this.cables.svg.style.setProperty('--cable-floor', `${widths.cableFloor}px`);
    this.islands.layer.style.setProperty('--island-w', `${widths.island}px`);
    this.islands.layer.style.setProperty('--island-selected-w', `${widths.islandSelected}px`);
    return widths;
  }

  /** Puts a card on the device pixels of the view, unless a gesture has it. */
  private align(card: CardView): void {
    if (card.grid !== this.grid && !this.held.has(card.id)) card.setGrid(this.grid, this.widths);
  }

  /** What follows the cards, live during a gesture too. */
  drawOverlays(): void {
    this.drawCables();
    this.islands.draw(this);
    followArrows(this);
  }

  /** The cables on screen, as they were last drawn: what a click can hit. */
  get drawnCables(): readonly CableSpec[] {
    return this.shownCables;
  }

  drawCables(): void {
    this.shownCables = cableSpecs(this);
    // a cable that no longer shows must not stay selected: Delete would remove something unseen
    if (!this.shownCables.some((cable) => cable.selected)) this.chosen.selectedCable = null;
    this.cables.show([...this.shownCables, ...previewCable(this)]);
  }
}
