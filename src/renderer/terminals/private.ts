// What the terminal card needs of the emulator and its public interface does not give. The emulator's version is
// pinned; everything that reaches inside stands here.

import type { Terminal } from '@xterm/xterm';
import type { Size } from '../../shared/frame.ts';

interface WidthTable {
  readonly version: string;
  wcwidth(codePoint: number): 0 | 1 | 2;
}

interface Core {
  unicodeService: { _activeProvider: WidthTable; activeVersion: string; register(table: WidthTable): void };
  _selectionService?: { shouldForceSelection(event: MouseEvent): boolean };
  _renderService?: {
    dimensions: { css: { cell: { width: number; height: number } } };
    /** Forgets how wide each sign is. */
    handleDevicePixelRatioChange(): void;
  };
  _charSizeService?: { width: number; height: number };
}

const core = (terminal: Terminal) => (terminal as unknown as { _core: Core })._core;

/** The size of one cell in CSS pixels; none before the emulator has measured it. */
export function cellSize(terminal: Terminal): Size | undefined {
  const cell = core(terminal)._renderService?.dimensions.css.cell;
  return cell && cell.width > 0 && cell.height > 0 ? { w: cell.width, h: cell.height } : undefined;
}

/** The measured size of one character in CSS pixels, before any rounding; 0 before it is measured. */
export function characterSize(terminal: Terminal): Size {
  const { width = 0, height = 0 } = core(terminal)._charSizeService ?? {};
  return { w: width, h: height };
}

/** Measures and draws again what was first drawn without its font. */
export function drawAnew(terminal: Terminal): void {
  core(terminal)._renderService?.handleDevicePixelRatioChange();
  terminal.clearTextureAtlas();
}

/**
 * Puts a rule before the emulator's own about which mouse events select text although the program asked for the
 * mouse. Call it once, after the emulator was opened.
 */
export function forceSelection(terminal: Terminal, rule: (event: MouseEvent, own: boolean) => boolean): void {
  const service = core(terminal)._selectionService;
  if (!service) throw new Error('the emulator is not open');
  const own = service.shouldForceSelection.bind(service);
  service.shouldForceSelection = (event) => rule(event, own(event));
}

/** The element that holds the cells, and receives the events that the card makes. */
export function screenElement(terminal: Terminal): HTMLElement | null {
  return terminal.element?.querySelector<HTMLElement>('.xterm-screen') ?? null;
}

const EMOJI_FROM = 0x231a;

function emojiSet(): Set<number> {
  const set = new Set<number>();
  const ranges = [
    [EMOJI_FROM, 0x2b55],
    [0x1f004, 0x1faff],
  ] as const;
  for (const [from, to] of ranges) {
    for (let code = from; code <= to; code++) {
      if (/^\p{Emoji_Presentation}$/u.test(String.fromCodePoint(code))) set.add(code);
    }
  }
  return set;
}

let wideTable: WidthTable | undefined;

/**
 * The emulator's own table is older than most emoji and gives them one column. Programs and tmux count two: everything
 * behind an emoji would stand one column off.
 *
 * All terminals share one table: with one for each, the browser could no longer compile the look-up into the code that
 * prints, and five terminals would print a third slower than one.
 */
export function useWideEmoji(terminal: Terminal): void {
  const { unicodeService } = core(terminal);
  wideTable ??= makeWideTable(unicodeService._activeProvider);
  unicodeService.register(wideTable);
  unicodeService.activeVersion = wideTable.version;
}

function makeWideTable(own: WidthTable): WidthTable {
  const wide = emojiSet();
  return Object.assign(Object.create(own) as WidthTable, {
    version: 'emoji',
    wcwidth: (code: number) => (code >= EMOJI_FROM && wide.has(code) ? 2 : own.wcwidth(code)),
  });
}
