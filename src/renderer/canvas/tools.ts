import type { Frame, Size } from '../../shared/workspace.ts';
import { NOTE_SIZE } from '../cards/card.ts';
import type { Canvas } from './canvas.ts';
import type { BoardTool, Tool, CardTool } from './gestures/card-tools.ts';

/** What a card tool makes: a card drawn as a rectangle, or one of its own size where the person clicked. */
export interface CardMaker {
  size(): Size;
  create(frame: Frame): void;
}

export type CardMakers = Readonly<Partial<Record<CardTool, CardMaker>>>;

/** The buttons of the tool bar, by the canvas tool that each stands for. */
const BUTTONS = {
  select: 'tool-select',
  hand: 'tool-hand',
  terminal: 'tool-terminal',
  note: 'tool-note',
  fileTree: 'tool-tree',
  portal: 'tool-portal',
  draw: 'tool-draw',
  text: 'tool-text',
  rectangle: 'tool-rectangle',
  diamond: 'tool-diamond',
  ellipse: 'tool-ellipse',
  arrow: 'tool-arrow',
  line: 'tool-line',
} satisfies Record<Tool, string>;

function* buttons(): Generator<[Tool, HTMLElement]> {
  for (const [tool, id] of Object.entries(BUTTONS)) {
    const button = document.getElementById(id);
    if (button) yield [tool as Tool, button];
  }
}

export class Tools {
  /** Every card asked for by drawing, in order. */
  readonly drawn: { tool: CardTool; frame: Frame }[] = [];
  private readonly canvas: Canvas;
  private readonly makers: CardMakers;
  private marked: Tool | null = null;

  constructor(canvas: Canvas, makers: CardMakers) {
    this.canvas = canvas;
    this.makers = makers;
  }

  makes(tool: CardTool): boolean {
    return this.makers[tool] !== undefined;
  }

  size(tool: CardTool): Size {
    return this.makers[tool]?.size() ?? NOTE_SIZE;
  }

  /** The person drew the rectangle of a card, or clicked its place. */
  draw(tool: CardTool, frame: Frame): void {
    this.drawn.push({ tool, frame });
    if (this.canvas.current) this.makers[tool]?.create(frame);
  }

  /** The pointer or the hand. */
  set(tool: 'select' | 'hand'): void {
    const canvas = this.canvas;
    canvas.cancelLinking();
    canvas.setTool(tool);
  }

  /** A second press on a card tool's button goes back to the pointer. */
  toggle(tool: CardTool | BoardTool): void {
    this.choose(tool, this.canvas.tool === tool ? 'select' : tool);
  }

  choose(tool: CardTool | BoardTool, next: Tool = tool): void {
    const canvas = this.canvas;
    if (!canvas.current || !canvas.toolAvailable(tool)) return;
    canvas.cancelLinking();
    canvas.setTool(next);
    canvas.viewport.focus({ preventScroll: true }); // Enter places the card, Escape gives it up
  }

  /** The engine, or what this window can show, has changed. */
  offer(): void {
    for (const [tool, button] of buttons()) button.hidden = !this.canvas.toolAvailable(tool);
    if (!this.canvas.toolAvailable(this.canvas.tool)) this.canvas.setTool('select');
  }

  /** Marks the button of the tool in use. */
  refresh(): void {
    const { tool } = this.canvas;
    if (tool === this.marked) return;
    this.marked = tool;
    for (const [name, button] of buttons()) button.setAttribute('aria-pressed', String(name === tool));
  }
}
