// What a dictation needs of a terminal: where its cursor is in the window, what stands before it, and the phrase being
// heard, drawn over the cells that it will take.
import type { Frame } from '../../shared/frame.ts';
import type { TerminalCard } from '../terminals/card.ts';
import { currentTheme } from '../terminals/look.ts';
import { screenElement } from '../terminals/private.ts';
import { h } from '../ui/element.ts';

/** A phrase at the end of a line shows at least this much. */
const FEWEST = 4;

/** Null while the emulator stands in no page, or is scrolled away from the cursor. */
export function cursorRect({ term, lens }: TerminalCard): Frame | null {
  const screen = screenElement(term);
  const { cursorX, cursorY, baseY, viewportY } = term.buffer.active;
  const row = baseY + cursorY - viewportY;
  if (!screen?.isConnected || row < 0 || row >= term.rows) return null;
  const box = screen.getBoundingClientRect();
  const { cell } = lens;
  const k = box.width / (term.cols * cell.w) || 1;
  const column = Math.min(cursorX, term.cols - 1);
  return { x: box.x + column * cell.w * k, y: box.y + row * cell.h * k, w: cell.w * k, h: cell.h * k };
}

/** Null at the start of a line. */
export function charBeforeCursor({ term }: TerminalCard): string | null {
  const { cursorX, cursorY, baseY } = term.buffer.active;
  if (cursorX === 0) return null;
  const cell = term.buffer.active.getLine(baseY + cursorY)?.getCell(cursorX - 1);
  if (cell?.getWidth() !== 0) return cell?.getChars() || ' ';
  return (
    term.buffer.active
      .getLine(baseY + cursorY)
      ?.getCell(cursorX - 2)
      ?.getChars() || ' '
  ); // the letter is two wide
}

/** The phrase being heard, grey over the cells from the cursor. It follows the cursor: the last phrase may not be echoed yet. */
export class VoiceGhost {
  private readonly el = h('span', 'voice-ghost');
  private text = '';
  private following: { dispose(): void } | null = null;

  show(card: TerminalCard, text: string): void {
    this.text = text;
    if (text === '') return this.remove();
    this.following ??= card.term.onRender(() => this.place(card));
    this.place(card);
  }

  remove(): void {
    this.following?.dispose();
    this.following = null;
    this.el.remove();
  }

  /** Its right end in the window; null while it does not show. */
  get end(): Frame | null {
    if (!this.el.isConnected) return null;
    const { right, top, height } = this.el.getBoundingClientRect();
    return { x: right - 2, y: top, w: 2, h: height };
  }

  private place({ term, lens: { cell } }: TerminalCard): void {
    const { cursorX, cursorY, baseY, viewportY } = term.buffer.active;
    const column = Math.min(cursorX, term.cols - 1);
    const letters = [...this.text];
    const room = Math.max(FEWEST, term.cols - column);
    const { background, foreground } = currentTheme();
    this.el.textContent = letters.length > room ? `…${letters.slice(1 - room).join('')}` : this.text;
    Object.assign(this.el.style, {
      left: `${column * cell.w}px`,
      top: `${(baseY + cursorY - viewportY) * cell.h}px`,
      height: `${cell.h}px`,
      lineHeight: `${cell.h}px`,
      fontFamily: term.options.fontFamily,
      fontSize: `${term.options.fontSize}px`,
      background,
      color: `color-mix(in srgb, ${foreground} 50%, ${background})`,
    });
    if (!this.el.isConnected) screenElement(term)?.append(this.el);
  }
}
