import { isCard } from '../../../shared/folders.ts';
import type { Frame, Point } from '../../../shared/workspace.ts';
import { has } from '../../base/features.ts';
import type { CardView } from '../../cards/card.ts';
import { HEADER } from '../../cards/card-face.ts';
import { PlaceholderCard } from '../../cards/placeholder-card.ts';
import { containsPoint, unionAll } from '../../geometry/rects.ts';
import { roundFrame } from '../../geometry/resize.ts';
import { tileLanding, tileTarget } from '../../geometry/tile-snap.ts';
import { listen } from '../../ui/element.ts';
import type { Board } from '../board.ts';
import type { Canvas } from '../canvas.ts';
import { DRAG_THRESHOLD, followPointer, pointOf, travelled } from './pointer.ts';

// Moving cards by hand. While the drag runs only the screen changes; at its end one intent goes out: the cards' new
// frames, or that they join the folder on whose tabs they were dropped. With Ctrl held the cards jump to tiles beside
// other cards. With Alt held at the press the engine copies the cards in place, and the copies are dragged.

const MAGNET_PX = 60;

/** Cards that can be folded together. */
const folds = (card: CardView | undefined): card is CardView =>
  card !== undefined && !(card instanceof PlaceholderCard) && isCard(card.node);

/** The card on whose tab row the dragged cards are held: dropping them there folds them together. */
export function tabsUnderGrab(board: Board, grabbed: CardView, dragged: readonly string[]): CardView | null {
  if (![grabbed, ...dragged.map((id) => board.cards.get(id))].every(folds)) return null;
  const { frame, openTab } = grabbed;
  const probe = { x: frame.x + Math.min(openTab.x + openTab.w / 2, frame.w), y: frame.y + HEADER / 2 };
  const moved = new Set(dragged);
  for (const card of board.cards.values()) {
    if (moved.has(card.id) || board.away.isAway(card.id) || !folds(card)) continue;
    const { x, y, w } = card.frame;
    const row = { x: x - 4, y: y - 6, w: Math.min(card.tabRow || w, w) + 8, h: HEADER + 12 };
    if (containsPoint(row, probe)) return card;
  }
  return null;
}

export interface DragOptions {
  /** A still click on one of several selected cards leaves it alone selected. */
  collapseOnClick?: boolean;
  /** The cards can be dropped on another card's tabs. */
  intoFolders?: boolean;
  /** Alt drags copies. */
  copies?: boolean;
}

export class CardDrag {
  private readonly canvas: Canvas;
  private readonly board: Board;
  /** The card under the pointer; none when a group is dragged by its name. */
  private readonly grabbed: CardView | null;
  private readonly options: DragOptions;
  private readonly press: Point;
  private readonly duplicating: boolean;
  private readonly unwatch: () => void;
  private ids: readonly string[];
  private start = new Map<string, Frame>();
  /** The copies are not there yet: the drag goes on, but nothing is placed. */
  private waiting = false;
  private released = false;
  private moved = false;
  private travel: Point = { x: 0, y: 0 };
  private magnet: boolean;
  private tile: Frame | null = null;
  private target: CardView | null = null;

  constructor(
    canvas: Canvas,
    board: Board,
    ids: readonly string[],
    press: PointerEvent,
    grabbed: CardView | null,
    options: DragOptions,
  ) {
    this.canvas = canvas;
    this.board = board;
    this.grabbed = grabbed;
    this.options = options;
    this.press = pointOf(press);
    this.magnet = press.ctrlKey;
    this.ids = ids;
    this.noteStart();
    const copies = options.copies === true && canvas.hooks.duplicate !== undefined;
    this.duplicating = copies && press.altKey && has('copyNodes');
    const control = (event: KeyboardEvent) => {
      if (event.key === 'Control' && this.moved && !this.waiting) this.place(event.type === 'keydown');
    };
    const offs = (['keydown', 'keyup'] as const).map((type) => listen(window, type, control, true));
    this.unwatch = () => offs.forEach((off) => off());
    followPointer(press, { move: (event) => this.move(event), end: () => this.end() });
  }

  private noteStart(): void {
    this.start = new Map(
      this.ids.flatMap((id) => {
        const card = this.board.cards.get(id);
        return card ? [[id, card.frame] as const] : [];
      }),
    );
  }

  /** Only once the cards are dragged: after a mere click the copies would lie unseen on their cards. */
  private askForCopies(): void {
    this.waiting = true;
    const asked = this.canvas.hooks.duplicate!(this.board, this.ids);
    void asked.then(
      (copies) => this.copied(copies),
      () => this.copied([]),
    );
  }

  private copied(copies: readonly string[]): void {
    if (copies.length === this.ids.length && copies.every((id) => this.board.cards.has(id))) {
      const { canvas, board, grabbed } = this;
      const inHand = board.cards.get(copies[this.ids.indexOf(grabbed?.id ?? '')] ?? '');
      const hasGoneOn = board !== canvas.current || !this.ids.every((id) => board.chosen.selection.has(id));
      this.ids = copies;
      this.noteStart();
      if (!hasGoneOn) canvas.select(copies);
      // what is typed next is not for the card that stays behind
      if (!hasGoneOn && inHand && canvas.keyboardByTab === grabbed) canvas.enterByTab(board, inHand);
    }
    this.waiting = false;
    this.board.hold(this.ids);
    this.place();
    if (this.released) this.finish();
  }

  private move(event: PointerEvent): void {
    if (!this.moved && travelled(this.press, event) < DRAG_THRESHOLD) return;
    const { zoom } = this.board.cam;
    this.travel = { x: (event.clientX - this.press.x) / zoom, y: (event.clientY - this.press.y) / zoom };
    if (!this.moved) {
      this.moved = true;
      document.body.classList.add('dragging');
      if (this.duplicating) this.askForCopies();
      else this.board.hold(this.ids);
    }
    this.magnet = event.ctrlKey;
    if (this.waiting) return;
    this.place();
    this.aim(this.folderUnder());
  }

  /** Puts the cards where the pointer is, or on the tile near it. */
  private place(magnet = this.magnet): void {
    this.magnet = magnet;
    const { x, y } = this.travel;
    const shifted = new Map([...this.start].map(([id, frame]) => [id, { ...frame, x: frame.x + x, y: frame.y + y }]));
    this.tile = magnet ? this.findTile(shifted) : null;
    const frames = this.tile ? tileLanding(shifted, this.tile) : shifted;
    for (const [id, frame] of frames) {
      const card = this.board.cards.get(id);
      card?.setFrame(frame);
      card?.el.classList.toggle('magnet', this.tile !== null);
    }
    this.board.drawOverlays();
  }

  private findTile(frames: ReadonlyMap<string, Frame>): Frame | null {
    const moving = unionAll(frames.values());
    if (!moving) return null;
    const others = obstacles(this.board, frames);
    const alone = frames.size === 1 ? this.grabbed : null; // the tile may change the size of a lone card only
    const size = alone ? { minSize: alone.minSize } : {};
    const reach = MAGNET_PX / this.board.cam.zoom;
    return tileTarget(moving, others, reach, { ...size, resizable: alone !== null, current: this.tile });
  }

  private folderUnder(): CardView | null {
    if (!this.options.intoFolders || !this.grabbed || this.duplicating || this.tile || !has('folders')) return null;
    return tabsUnderGrab(this.board, this.grabbed, this.ids);
  }

  private aim(target: CardView | null): void {
    if (target === this.target) return;
    this.target?.setDropTarget(false);
    this.target = target;
    target?.setDropTarget(true);
  }

  private end(): void {
    this.unwatch();
    if (this.waiting) this.released = true;
    else this.finish();
  }

  private finish(): void {
    const { canvas, board, ids, grabbed, target } = this;
    document.body.classList.remove('dragging');
    for (const id of ids) board.cards.get(id)?.el.classList.remove('magnet');
    if (!this.moved) {
      const several = board.chosen.selection.size > 1;
      if (this.options.collapseOnClick && grabbed && several) canvas.select([grabbed.id]);
      return;
    }
    if (target && grabbed) {
      this.aim(null);
      board.release(ids);
      const nodes = [...ids.filter((id) => id !== grabbed.id), grabbed.id]; // the last one becomes the open card
      canvas.hooks.intent(board, { kind: 'addToFolder', nodes, target: target.id });
      if (board.cards.has(grabbed.id)) canvas.select([grabbed.id]);
      return;
    }
    const moves = ids.flatMap((id) => {
      const card = board.cards.get(id);
      return card ? [{ node: id, frame: this.tile ? this.settle(card) : canvas.land(card) }] : [];
    });
    board.release(ids);
    if (moves.length > 0) canvas.hooks.intent(board, { kind: 'moveNodes', moves });
  }

  private settle(card: CardView): Frame {
    const frame = roundFrame(card.frame);
    const start = this.start.get(card.id);
    card.setFrame(frame);
    if (frame.w !== start?.w || frame.h !== start.h) card.resized();
    return frame;
  }
}

/** The frames that tiles and edges stick to: every other card that stands on the canvas. */
export function obstacles(board: Board, moving: { has(id: string): boolean }): Frame[] {
  return [...board.cards.values()]
    .filter((card) => !moving.has(card.id) && !board.away.isAway(card.id) && isCard(card.node))
    .map((card) => card.frame);
}
