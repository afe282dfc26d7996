import type { Frame, Point, Size } from '../../../shared/workspace.ts';
import { toWorld } from '../../geometry/camera.ts';
import { snap } from '../../geometry/rects.ts';
import { MIN_SIZE } from '../../geometry/resize.ts';
import { claim, listen } from '../../ui/element.ts';
import type { Board } from '../board.ts';
import { hideMarquee, paintMarquee } from './marquee.ts';
import { followPointer } from './pointer.ts';

// With a card tool the person makes a card by drawing its rectangle, or by clicking its place.

export const CARD_TOOLS = ['terminal', 'note', 'fileTree', 'portal', 'draw'] as const;
export type CardTool = (typeof CARD_TOOLS)[number];

export const isCardTool = (tool: string): tool is CardTool => (CARD_TOOLS as readonly string[]).includes(tool);

/** A rectangle narrower or lower than this is a click. */
export const CLICK_SIDE = 40;
export const CLICK_TREE: Size = { w: 340, h: 460 };
export const CLICK_PORTAL: Size = { w: 1000, h: 700 };
export const CLICK_DRAW: Size = { w: 840, h: 600 };

export function dragRect(start: Point, end: Point): Frame {
  return {
    x: Math.min(start.x, end.x),
    y: Math.min(start.y, end.y),
    w: Math.abs(end.x - start.x),
    h: Math.abs(end.y - start.y),
  };
}

export function drawnFrame(start: Point, end: Point, clickSize: Size): Frame {
  const drawn = dragRect(start, end);
  const clicked = drawn.w < CLICK_SIDE || drawn.h < CLICK_SIDE;
  const { x, y, w, h } = clicked ? { ...start, ...clickSize } : drawn;
  return { x: snap(x), y: snap(y), w: Math.max(MIN_SIZE.w, snap(w)), h: Math.max(MIN_SIZE.h, snap(h)) };
}

export interface CardDrawHost {
  current(): Board | null;
  tool(): Tool;
  setTool(tool: Tool): void;
  readonly marquee: HTMLElement;
  clickSize(tool: CardTool): Size;
  freeFrame(size: Size): Frame;
  /** Moves the view so that the frame can be read. */
  bringIn(frame: Frame): void;
  create(tool: CardTool, frame: Frame): void;
}

export class CardDraw {
  /** The rectangle being drawn, between two canvas points. */
  drawing: { tool: CardTool; start: Point; end: Point } | null = null;
  last: { tool: CardTool; frame: Frame } | null = null;
  private readonly host: CardDrawHost;
  private stop: (() => void) | null = null;

  constructor(host: CardDrawHost) {
    this.host = host;
  }

  /** Offered every press on the empty canvas; true when a card tool takes it. */
  emptyDown(event: PointerEvent): boolean {
    const { host } = this;
    const tool = host.tool();
    const board = host.current();
    if (!board || !isCardTool(tool)) return false;
    event.preventDefault();
    const cam = () => (host.current() ?? board).cam;
    const boardPoint = ({ clientX, clientY }: PointerEvent) => toWorld(cam(), clientX, clientY);
    const start = boardPoint(event);
    this.drawing = { tool, start, end: start };
    const unfollow = followPointer(event, {
      move: (moved) => {
        this.drawing = { tool, start, end: boardPoint(moved) };
        paintMarquee(host.marquee, cam(), start, this.drawing.end);
      },
      end: (released) => {
        this.stop?.();
        if (released.type === 'pointercancel' || host.tool() !== tool || host.current() !== board) return;
        this.create(tool, drawnFrame(start, boardPoint(released), host.clickSize(tool)));
      },
    });
    const unlisten = listen(window, 'keydown', (key) => this.keyDown(key), true);
    this.stop = () => {
      unfollow();
      unlisten();
      hideMarquee(host.marquee);
      this.drawing = this.stop = null;
    };
    return true;
  }

  /** Without a mouse the card finds its own place; false when no card tool is in use. */
  place(): boolean {
    const { host } = this;
    const tool = host.tool();
    if (!isCardTool(tool) || this.drawing) return false;
    const frame = host.freeFrame(host.clickSize(tool));
    host.bringIn(frame);
    this.create(tool, frame);
    return true;
  }

  private create(tool: CardTool, frame: Frame): void {
    this.host.setTool('select');
    this.last = { tool, frame };
    this.host.create(tool, frame);
  }

  private keyDown(event: KeyboardEvent): void {
    if (event.key !== 'Escape') return;
    claim(event);
    this.cancel();
  }

  /** Gives the drawing up and goes back to the pointer; false when there is none. */
  cancel(): boolean {
    if (!this.stop) return false;
    this.stop();
    this.host.setTool('select');
    return true;
  }
}

/** Tools for what lies on the board without a card around it. */
export type BoardTool = 'text' | 'rectangle' | 'diamond' | 'ellipse' | 'arrow' | 'line';

export type Tool = 'select' | 'hand' | CardTool | BoardTool;
