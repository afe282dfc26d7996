import type { Frame } from '../../shared/workspace.ts';
import type { CardView } from '../cards/card.ts';
import { centred, clampZoom, focusCamera, screenFrame, visibleRect, type ViewArea } from '../geometry/camera.ts';
import { readingArea } from '../geometry/card-reading.ts';
import { encloses, inset, intersects, midX, midY, sameFrame, unionAll } from '../geometry/rects.ts';
import type { Board } from './board.ts';
import type { Canvas } from './canvas.ts';
import { onDevicePixels } from './view-camera.ts';

/** The zoom at which a box fits an area, never above 100 %. */
const fit = (box: Frame, area: Frame): number => Math.min(1, clampZoom(Math.min(area.w / box.w, area.h / box.h)));

/** How far a length must move to lie in a room; of one that is too long the end shows. */
const into = (start: number, length: number, from: number, room: number): number =>
  Math.min(Math.max(0, from - start), from + room - start - length);

const frameOf = ({ left, top, w, h }: ViewArea): Frame => ({ x: left, y: top, w, h });

/** Takes the view to cards. In tabs mode the card's tab opens instead. */
export class ViewMoves {
  private readonly canvas: Canvas;

  constructor(canvas: Canvas) {
    this.canvas = canvas;
  }

  /** All cards, or these, whole in the free area. */
  zoomToFit(ids?: readonly string[]): void {
    const { canvas } = this;
    const board = canvas.current;
    if (!board) return;
    canvas.view.touches++;
    const cards = ids ? ids.flatMap((id) => board.cards.get(id) ?? []) : [...board.cards.values()];
    const union = unionAll(cards.map((card) => card.frame));
    if (!union) return;
    const box = inset(union, -60, -60);
    const free = canvas.areas.canvasArea;
    canvas.view.animate(centred(box, free, fit(box, free)));
  }

  /** Undo or redo has taken cards away from before the person's eyes: the view goes along. */
  follow(board: Board, before: ReadonlyMap<string, Frame>): void {
    const { canvas } = this;
    if (canvas.current !== board || canvas.tabsMode) return;
    const moved = [...board.cards.values()].filter(({ id, frame }) => !sameFrame(before.get(id) ?? frame, frame));
    const view = visibleRect(canvas.view.goal, canvas.areas.area);
    const wereSeen = moved.some(({ id }) => intersects(before.get(id)!, view));
    if (wereSeen && !moved.some(({ frame }) => intersects(frame, view))) this.zoomToFit(moved.map(({ id }) => id));
  }

  centerOnPoint(x: number, y: number): void {
    const { areas, view } = this.canvas;
    view.animate(centred({ x, y, w: 0, h: 0 }, areas.canvasArea, view.cam.zoom));
  }

  /** Lifted and docked cards are in view wherever the view is. */
  private isInReach(card: CardView): boolean {
    return this.canvas.current?.away.isAway(card.id) === true;
  }

  /** Shows the card whole and gives it the keyboard. */
  focusOn(card: CardView): void {
    const { canvas } = this;
    if (!canvas.holds(card)) return;
    if (canvas.tabsMode) {
      canvas.hooks.showTab?.(card.id, true);
      return;
    }
    if (!this.isInReach(card)) canvas.view.animate(focusCamera(card.frame, canvas.areas.canvasArea));
    canvas.focusCard(card);
  }

  /** Keeps the zoom where the card fits and can be read at it. */
  centerOn(card: CardView): void {
    const { canvas } = this;
    if (canvas.tabsMode) {
      canvas.hooks.showTab?.(card.id, false);
      return;
    }
    if (this.isInReach(card)) return;
    const area = frameOf(canvas.areas.area);
    const { w, h } = card.frame;
    const whole = clampZoom(Math.min(1, (area.w - 80) / Math.max(1, w), (area.h - 80) / Math.max(1, h)));
    const zoom = Math.min(whole, Math.max(canvas.view.cam.zoom, Math.min(0.6, whole)));
    canvas.view.set(centred(card.frame, area, zoom), true);
  }

  /** Shows a group's cards, or loose ones, to be read; the group is selected whole, loose cards are not. */
  frameCards(ids: readonly string[], group: string | null): void {
    const { canvas } = this;
    const board = canvas.current;
    const cards = board ? ids.flatMap((id) => (board.away.isAway(id) ? [] : (board.cards.get(id) ?? []))) : [];
    const union = unionAll(cards.map((card) => card.frame));
    if (!board || !union) return;
    const box = inset(union, -12, -12);
    const reading = readingArea(canvas.areas.canvasArea);
    const area = { x: reading.x + 28, y: reading.y + 12, w: reading.w - 56, h: reading.h - 12 };
    const { x, y, zoom } = centred(box, area, fit(box, area));
    canvas.view.animate({ x: onDevicePixels(x), y: onDevicePixels(y), zoom });
    if (group === null) board.chosen.select([]);
    else
      board.chosen.select(
        cards.map((card) => card.id),
        group,
      );
    canvas.planTerminals();
    canvas.hooks.changed();
  }

  /**
   * Moves the view only as far as a rectangle of the canvas needs to be read; of one that is too wide the right side
   * shows. Answers how to go back, which does nothing when the view has moved since.
   */
  bringIn(frame: Frame): () => void {
    const { canvas } = this;
    const from = canvas.view.goal;
    const area = readingArea(canvas.areas.canvasArea);
    const { x, y, w, h } = screenFrame(from, frame);
    const right = into(x, w, area.x, area.w);
    const down = h > area.h ? 0 : into(y, h, area.y, area.h);
    const to = { x: from.x + right, y: from.y + down, zoom: from.zoom };
    canvas.view.animate(to);
    return () => {
      const now = canvas.view.goal;
      if (now.x === to.x && now.y === to.y && now.zoom === to.zoom) canvas.view.animate(from);
    };
  }

  /** Goes away from the canvas, or aside, just so far that these cards are in view together. */
  keepTogether(ids: readonly string[]): void {
    const { canvas } = this;
    const cards = ids.flatMap((id) => canvas.current?.cards.get(id) ?? []).filter((card) => !this.isInReach(card));
    const union = unionAll(cards.map((card) => card.frame));
    if (!union) return;
    const area = readingArea(canvas.areas.canvasArea);
    const { w, h } = screenFrame(canvas.view.goal, union);
    if (w <= area.w && h <= area.h) this.bringIn(union);
    else canvas.view.animate(centred(union, area, fit(union, area)));
  }

  /** A new card that the person goes on in. */
  revealNew(card: CardView): void {
    this.reveal(card);
    this.clearOfBars(card);
  }

  /** What is written at the top of the card must not lie under the window's bars. A card with no room there stays. */
  clearOfBars(card: CardView): void {
    const { canvas } = this;
    const area = readingArea(canvas.areas.canvasArea);
    const { w, h } = screenFrame(canvas.view.goal, card.frame);
    if (!canvas.tabsMode && !this.isInReach(card) && w <= area.w && h <= area.h) this.bringIn(card.frame);
  }

  /** Moves the view only when the card is not wholly in it. The card that it belongs to stays in view when both fit. */
  reveal(card: CardView, owner?: CardView): void {
    const { canvas } = this;
    if (canvas.tabsMode) {
      canvas.hooks.showTab?.(card.id, false);
      return;
    }
    if (this.isInReach(card)) return;
    const { frame } = card;
    const view = visibleRect(canvas.view.cam, canvas.areas.area);
    if (encloses(view, frame)) return;
    const both = owner && unionAll([owner.frame, frame]);
    const area = readingArea(canvas.areas.canvasArea);
    if (both && both.w * canvas.view.cam.zoom <= area.w && both.h * canvas.view.cam.zoom <= area.h) {
      this.bringIn(both);
      return;
    }
    const middle = { x: midX(frame), y: midY(frame), w: 0, h: 0 };
    canvas.view.set(centred(middle, frameOf(canvas.areas.area), canvas.view.cam.zoom), true);
  }
}
