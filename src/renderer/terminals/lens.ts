// How a terminal is drawn: its renderer, its size in cells, and the lens.
//
// On a canvas zoomed to z the lens draws with a font z times the setting, in a host element z times larger that is
// scaled back by 1 / z. On the screen the terminal keeps its place and size, but its text is drawn at the screen's own
// resolution. Columns and rows never depend on the zoom: zooming resizes no session.
//
// Text is sharp only on whole device pixels, so cells and the terminal's corner are brought there. Rows round up to whole
// pixels, and at some zooms all of them together would push the last one out of the card: there the GPU renderer gets a
// slightly smaller font, and the document renderer, whose text stays sharp at any scale, is pressed together.

import type { WebglAddon } from '@xterm/addon-webgl';
import type { Terminal } from '@xterm/xterm';
import type { Size } from '../../shared/frame.ts';
import { letterSize } from '../cards/text-width.ts';
import { canUseWebgl, makeGpuRenderer } from './gpu.ts';
import { lensQueue } from './lens-queue.ts';
import { TERM_FAMILY, termSettings } from './look.ts';
import { cellSize, characterSize } from './private.ts';

export type TerminalRenderer = 'dom' | 'webgl';

/** The card around the terminal, as far as its size matters. */
export interface TerminalPane {
  readonly el: HTMLElement;
  readonly shownSize: Size;
  readonly headerHeight: number;
  readonly footerHeight: number;
}

/** Between the text and the card's edges, in the card's own units. */
const SIDE = 8;
const TOP = 4;

/** The cell at the font size of the settings and zoom 1: one measure for all terminals, so that equal cards agree. */
let baseCell: Size | undefined;

export function forgetBaseCell(): void {
  baseCell = undefined;
}

const pixelRatio = () => window.devicePixelRatio || 1;

const wholePixels = (length: number) => Math.round(length * pixelRatio()) / pixelRatio();

/** From a place in the window to the nearest whole device pixel. */
function beside(at: number): number {
  const distance = wholePixels(at) - at;
  return Math.abs(distance) > 0.001 ? distance : 0;
}

/** As an emulator measures it, which may not be there yet: a session that got another size first would draw itself twice. */
function measureCell(): Size {
  const ratio = pixelRatio();
  const { w, h } = letterSize(`${termSettings.fontSize}px ${TERM_FAMILY}`);
  return { w, h: Math.ceil(h * ratio) / ratio };
}

/** The room for the text in the card's own units. */
function roomIn({ shownSize, headerHeight, footerHeight }: TerminalPane): Size {
  return { w: shownSize.w - 2 - 2 * SIDE, h: shownSize.h - headerHeight - footerHeight - 2 - TOP };
}

/** How many columns and rows the card has room for. */
export function cellsIn(pane: TerminalPane): { cols: number; rows: number } {
  const ratio = pixelRatio();
  const cell = (baseCell ??= measureCell());
  const width = Math.max(1, Math.round(cell.w * ratio)) / ratio;
  const { w, h } = roomIn(pane);
  return { cols: Math.max(2, Math.floor(w / width)), rows: Math.max(1, Math.floor(h / cell.h)) };
}

export class TerminalLens {
  renderer: TerminalRenderer = 'dom';
  /** The zoom that the emulator draws for. */
  zoom = 1;
  contextLosses = 0;

  private readonly term: Terminal;
  private readonly host: HTMLElement;
  readonly pane: TerminalPane;
  /** Runs before the terminal changes its cells: what lies over it no longer fits. */
  private readonly changing: () => void;
  private opened = false;
  private webgl: WebglAddon | undefined;
  private banned = false;
  /** What `transform` says now, in canvas units. */
  private placed = { x: 0, y: 0, scale: 1 };
  private transform = '';
  private textPlace = '';

  constructor(term: Terminal, host: HTMLElement, pane: TerminalPane, changing: () => void) {
    this.term = term;
    this.host = host;
    this.pane = pane;
    this.changing = changing;
  }

  /** The emulator stands in the document and can measure. */
  mounted(): void {
    this.opened = true;
    this.fit();
  }

  get cell(): Size {
    return cellSize(this.term) ?? (baseCell ??= measureCell());
  }

  private get room(): Size {
    return roomIn(this.pane);
  }

  fit(): void {
    const { cols, rows } = cellsIn(this.pane);
    if (cols !== this.term.cols || rows !== this.term.rows) {
      this.changing();
      this.term.resize(cols, rows);
    }
    this.align();
  }

  fontChanged(): void {
    this.changing();
    this.term.options.fontSize = termSettings.fontSize * this.zoom;
    if (this.opened) this.fit();
  }

  setRenderer(wanted: TerminalRenderer): void {
    const renderer = wanted === 'webgl' && !this.banned && canUseWebgl() ? 'webgl' : 'dom';
    if (renderer === this.renderer) return;
    if (renderer === 'webgl') this.startWebgl();
    else this.stopWebgl();
    this.align();
  }

  private startWebgl(): void {
    const addon = makeGpuRenderer();
    try {
      addon.onContextLoss(() => {
        this.contextLosses++;
        this.banned = true;
        if (this.webgl === addon) this.stopWebgl();
        this.align();
      });
      this.term.loadAddon(addon);
      this.webgl = addon;
      this.renderer = 'webgl';
    } catch (error) {
      console.warn('WebGL indisponível neste terminal:', error);
      this.banned = true;
      addon.dispose();
    }
  }

  /** The context is given back at once; left to the garbage collector it would count against the others. */
  private stopWebgl(): void {
    const canvases = [...this.host.querySelectorAll('canvas')];
    this.webgl?.dispose();
    this.webgl = undefined;
    this.renderer = 'dom';
    for (const canvas of canvases) canvas.getContext('webgl2')?.getExtension('WEBGL_lose_context')?.loseContext();
  }

  /** Draws for this zoom of the canvas from now on. Answers whether that draws the terminal again. */
  lensNow(zoom: number): boolean {
    const { fontSize, letterSpacing } = this.term.options;
    const rounded = Math.round(zoom * 1000) / 1000;
    if (rounded !== this.zoom) this.changing();
    this.zoom = rounded;
    this.align();
    return fontSize !== this.term.options.fontSize || letterSpacing !== this.term.options.letterSpacing;
  }

  /** Brings host, font, cells and corner to where text is sharp. Cheap when nothing has changed. */
  private align(): void {
    this.sizeFont();
    this.spaceLetters();
    this.placeHost();
  }

  private sizeFont(): void {
    const exact = termSettings.fontSize * this.zoom;
    const character = characterSize(this.term).h * (exact / this.term.options.fontSize!) * pixelRatio();
    const row = Math.floor((this.room.h * this.zoom * pixelRatio()) / this.term.rows);
    const smaller = this.renderer === 'webgl' && Math.ceil(character) > row ? row / character : 1;
    const size = exact * smaller;
    if (size !== this.term.options.fontSize) this.term.options.fontSize = size;
  }

  /**
   * The GPU renderer cuts the character's width down to whole device pixels; where half a pixel or more would go, it
   * gets that pixel back as letter spacing, if the line still fits.
   */
  private spaceLetters(): void {
    const width = characterSize(this.term).w * pixelRatio();
    if (width === 0) return;
    const room = this.room.w * this.zoom * pixelRatio();
    const wider = Math.round(width) > Math.floor(width) && (Math.floor(width) + 1) * this.term.cols <= room;
    const spacing = this.renderer === 'webgl' && wider ? 1 : 0;
    if (this.term.options.letterSpacing !== spacing) this.term.options.letterSpacing = spacing;
  }

  /** Gives the host its size and scale, and moves it by the part of a device pixel that its corner lies beside the grid. */
  private placeHost(): void {
    const { host, placed, zoom } = this;
    const [side, top] = [wholePixels(SIDE * zoom), wholePixels(TOP * zoom)];
    const w = this.room.w + 2 * SIDE + 1;
    const h = this.room.h + TOP + 1;
    const height = zoom === 1 ? h : Math.max(h * zoom, this.term.rows * this.cell.h + top);
    const text = `${top}px 0 0 ${side}px`;
    if (text !== this.textPlace) host.style.setProperty('--text-place', (this.textPlace = text));
    host.style.width = zoom === 1 ? '' : `${w * zoom}px`;
    host.style.height = zoom === 1 ? '' : `${height}px`;
    const box = host.getBoundingClientRect();
    const canvas = box.width / host.offsetWidth / placed.scale || 1; // how the canvas scales the card
    const x = beside(box.left - placed.x * canvas) / canvas;
    const y = beside(box.top - placed.y * canvas) / canvas;
    this.placed = { x, y, scale: 1 / zoom };
    const move = x || y ? `translate(${x}px, ${y}px) ` : '';
    const transform = zoom === 1 ? move : `${move}scale(${1 / zoom}, ${h / height})`;
    if (transform !== this.transform) host.style.transform = this.transform = transform;
  }

  dispose(): void {
    lensQueue.remove(this);
    this.stopWebgl();
  }
}
