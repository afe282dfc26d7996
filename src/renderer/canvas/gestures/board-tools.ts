// The canvas's gestures with texts, shapes, lines and arrows. The canvas offers every press, double click and key here.

import { isLinear, lineFrame, routedEnds } from '../../../shared/arrows.ts';
import { drawnNodes } from '../../../shared/folders.ts';
import type { Frame, Node, Point } from '../../../shared/workspace.ts';
import { has } from '../../base/features.ts';
import { BareCard } from '../../board-items/bare-card.ts';
import { DrawingCard } from '../../board-items/drawing-card.ts';
import { type LineStyle, type TextStyle, ShapeDrawing } from '../../board-items/item-look.ts';
import type { CardView } from '../../cards/card.ts';
import { toWorld } from '../../geometry/camera.ts';
import { claim, placeAt } from '../../ui/element.ts';
import type { Board } from '../board.ts';
import type { Canvas } from '../canvas.ts';
import type { BoardTool } from './card-tools.ts';
import { followPointer, pointOf, travelled } from './pointer.ts';

/**
 * What the tools need from outside to turn a finished gesture into an item. The points handed over
 * are in board coordinates, rounded to whole units.
 */
export interface BoardToolsHost {
  /** How the next items look. */
  readonly defaults: { readonly text: TextStyle; readonly shape: LineStyle };
  addText(board: Board, at: Point): void;
  addShape(board: Board, shape: DrawnShape): void;
}

/**
 * A shape in board coordinates, from the press to the pointer. The targets are ids of the cards
 * under the two ends; they are set for arrows and lines only, and endTarget is left out when both
 * ends are on the same card.
 */
export interface DrawnShape {
  readonly shape: Exclude<BoardTool, 'text'>;
  readonly from: Point;
  readonly to: Point;
  readonly startTarget?: string;
  readonly endTarget?: string;
}

/**
 * Keys are in lower case, as toolKey lowers what was typed. The line tool has no key here.
 */
const KEYS: ReadonlyMap<string, BoardTool> = new Map([
  ['l', 'text'],
  ['b', 'rectangle'],
  ['r', 'rectangle'],
  ['d', 'diamond'],
  ['o', 'ellipse'],
  ['a', 'arrow'],
]);

export const BOARD_TOOLS: readonly string[] = ['text', 'rectangle', 'diamond', 'ellipse', 'arrow', 'line'];

const isBoardTool = (tool: string): tool is BoardTool => BOARD_TOOLS.includes(tool);

/** What a plain click makes. */
const CLICKED = { w: 160, h: 100 };
/**
 * Compared with the hand's travel on the screen, not on the board, so the zoom does not change
 * what counts as a click. CLICKED is in board units.
 */
const STILL_PX = 4;

const rounded = ({ x, y }: Point): Point => ({ x: Math.round(x), y: Math.round(y) });

export class BoardTools {
  /** The shape being drawn. */
  drawing: DrawnShape | null = null;
  /** The card that a line's end would stick to. */
  highlighted: CardView | null = null;
  private readonly canvas: Canvas;
  private readonly host: BoardToolsHost;

  constructor(canvas: Canvas, host: BoardToolsHost) {
    this.canvas = canvas;
    this.host = host;
  }

  /** A press on the empty canvas; true when it makes an item. */
  emptyDown(event: PointerEvent): boolean {
    const { canvas, host } = this;
    const board = canvas.current;
    const { tool } = canvas;
    // Refuses before touching the event, so that the next rule gets the press as it came.
    if (!board || !isBoardTool(tool) || !has('board')) return false;
    event.preventDefault();
    if (tool === 'text') {
      // The text tool is done with one press, so the tool goes back at once; the shapes do this at
      // the end of draw.
      canvas.setTool('select');
      host.addText(board, rounded(toWorld(board.cam, event.clientX, event.clientY)));
    } else this.draw(board, tool, event);
    return true;
  }

  /** A press on a card; true when it is on an item being edited, on the end of a line, or begins a new item. */
  cardDown(card: CardView, target: Element, event: PointerEvent): boolean {
    // True without a claim: the canvas applies no further rule, yet the press still reaches the
    // editor and can place the caret.
    if (card instanceof BareCard && card.editing) return true;
    const end = target.closest<HTMLElement>('.arrow-end')?.dataset.end;
    if (end !== undefined && card instanceof DrawingCard) {
      claim(event);
      this.dragEnd(card, end === '0' ? 0 : 1, event);
      return true;
    }
    if (!isBoardTool(this.canvas.tool)) return false;
    // A new item may begin on top of a card, which is how an arrow gets its start target. The
    // claim keeps the card from acting on the press, which then goes the same way as one on the
    // empty canvas.
    claim(event);
    this.canvas.viewport.focus({ preventScroll: true });
    return this.emptyDown(event);
  }

  /**
   * With Ctrl no card is looked up, so the double click is left to others. Reading editing back
   * after edit() gives false for a card that did not go into editing.
   */
  doubleClick({ target, ctrlKey }: MouseEvent): boolean {
    const card = ctrlKey ? null : this.canvas.cardOf(target);
    if (!(card instanceof BareCard) || !has('board')) return false;
    card.edit();
    return card.editing;
  }

  /**
   * Looks at the key alone and not at Ctrl or other modifiers, so the caller has to keep shortcuts
   * away from here.
   */
  toolKey(event: KeyboardEvent): boolean {
    const tool = KEYS.get(event.key.toLowerCase());
    if (!tool || !has('board')) return false;
    event.preventDefault();
    this.canvas.setTool(tool);
    return true;
  }

  /**
   * Follows the pointer until release. Each event builds the whole shape anew from the press and
   * the current position. The start is fixed in board coordinates while the camera is read each
   * time, so the start keeps its place on the board if the view moves meanwhile.
   */
  private draw(board: Board, shape: DrawnShape['shape'], event: PointerEvent): void {
    const linear = shape === 'arrow' || shape === 'line';
    const from = toWorld(board.cam, event.clientX, event.clientY);
    const first = linear ? this.cardUnder(event) : null;
    const preview = new Preview(board);
    const drawn = (moved: PointerEvent): DrawnShape => {
      const last = linear ? this.cardUnder(moved) : null;
      // The start card is not lit when the line comes back to it, because no end target would be
      // set there.
      this.highlight(last === first ? null : last);
      return {
        shape,
        from: rounded(from),
        to: rounded(toWorld(board.cam, moved.clientX, moved.clientY)),
        ...(first && { startTarget: first.id }),
        ...(last && last !== first && { endTarget: last.id }),
      };
    };
    const press = pointOf(event);
    followPointer(event, {
      move: (moved) => {
        this.drawing = drawn(moved);
        preview.show(this.drawing, this.host.defaults.shape);
      },
      end: (released) => {
        const made = drawn(released);
        // Has to be read before setTool('select') below, after which the tool would no longer
        // match the shape and nothing would be added.
        const given = this.canvas.tool === shape && released.type !== 'pointercancel'; // Escape changes the tool
        preview.remove();
        this.drawing = null;
        this.highlight(null);
        this.canvas.setTool('select');
        if (!given) return;
        const clicked = travelled(press, released) < STILL_PX;
        // A click at (100, 50) gives a rectangle that ends at (260, 150), or a level line that
        // ends at (260, 50).
        const to = { x: made.from.x + CLICKED.w, y: made.from.y + (linear ? 0 : CLICKED.h) };
        this.host.addShape(board, clicked ? { ...made, to } : made);
      },
    });
  }

  /**
   * Moves one end of an existing line. Until release only the card's look changes; then a single
   * intent carries the new point. A cancelled pointer sends no intent and has the board render
   * again, after the card is released from its hold.
   */
  private dragEnd(card: DrawingCard, end: 0 | 1, event: PointerEvent): void {
    const { canvas } = this;
    const board = canvas.current!;
    const { frame } = card;
    // The points are fractions of the frame: with x 100 and width 200, a point at 0.25 lies at x
    // 150.
    const ends = card.info.points.map(({ x, y }) => ({ x: frame.x + x * frame.w, y: frame.y + y * frame.h }));
    board.hold([card.id]);
    followPointer(event, {
      move: (moved) => {
        this.highlight(this.cardUnder(moved));
        // with() gives a copy, so ends keeps the positions from the press and the other end stays
        // where it was.
        const [from, to] = ends.with(end, toWorld(board.cam, moved.clientX, moved.clientY));
        const line = lineFrame(from!, to!, card.info.width);
        card.showLive(line.frame, line.points);
      },
      end: (released) => {
        const target = this.cardUnder(released);
        this.highlight(null);
        board.release([card.id]);
        if (released.type === 'pointercancel') return board.render();
        const point = rounded(toWorld(board.cam, released.clientX, released.clientY));
        // With no card below, target is null and the spread adds nothing: the intent then holds
        // the point alone.
        const bound = target && { target: target.id };
        canvas.hooks.intent(board, { kind: 'moveArrowEnd', node: card.id, end, point, ...bound });
      },
    });
  }

  /** Lines stick to cards and shapes, not to each other. */
  private cardUnder({ clientX, clientY }: PointerEvent): CardView | null {
    // The elements come topmost first, so the uppermost card that is not a line wins. A line lying
    // over a card does not hide that card.
    const cards = document.elementsFromPoint(clientX, clientY).map((el) => this.canvas.cardOf(el));
    return cards.find((card) => card && !(card instanceof DrawingCard && card.linear)) ?? null;
  }

  private highlight(card: CardView | null): void {
    // Runs on every move, so the classes are touched only when the card changes. Passing null puts
    // the light out, which both gestures do at their end.
    if (card === this.highlighted) return;
    this.highlighted?.el.classList.remove('link-target');
    card?.el.classList.add('link-target');
    this.highlighted = card;
  }
}

/** The shape under the hand, before it is one of the board's. */
class Preview {
  private readonly shape = new ShapeDrawing();
  private readonly board: Board;
  private readonly nodes: ReadonlyMap<string, Node>;

  constructor(board: Board) {
    this.board = board;
    // Looked up once at the press and used for every move of this drawing.
    this.nodes = drawnNodes(board.store.view);
    this.shape.svg.classList.add('shape-preview');
  }

  show({ shape, from, to, startTarget, endTarget }: DrawnShape, style: LineStyle): void {
    // The anchor is the place inside the card as a fraction: x 150 on a card at x 100 with width
    // 200 gives 0.25. A missing or unknown id gives null, which leaves that end unbound.
    const bound = (id: string | undefined, at: Point) => {
      const frame = this.nodes.get(id ?? '')?.frame;
      return frame ? { node: id!, anchor: { x: (at.x - frame.x) / frame.w, y: (at.y - frame.y) / frame.h } } : null;
    };
    const drawing = {
      ...style,
      shape,
      text: '',
      points: [],
      start: bound(startTarget, from),
      end: bound(endTarget, to),
    };
    // Holds for any drawing direction: from x 300 to x 100 gives x 100 and w 200.
    let frame: Frame = {
      x: Math.min(from.x, to.x),
      y: Math.min(from.y, to.y),
      w: Math.abs(from.x - to.x),
      h: Math.abs(from.y - to.y),
    };
    let points: readonly Point[] = [];
    // An arrow or line takes its frame from its routed ends and its stroke width instead of the
    // plain rectangle between the two points.
    if (isLinear(drawing)) {
      const [start, end] = routedEnds(drawing, [from, to], (id) => this.nodes.get(id));
      ({ frame, points } = lineFrame(start!, end!, style.width));
    }
    // Added at the first move, so a press that never moves puts nothing on the board.
    if (!this.shape.svg.isConnected) this.board.el.append(this.shape.svg);
    placeAt(this.shape.svg as unknown as HTMLElement, frame);
    this.shape.draw({ ...drawing, points }, frame);
  }

  remove(): void {
    this.shape.svg.remove();
  }
}
