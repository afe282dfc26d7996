// Copy, paste and "select all" go to whatever has the keyboard: a field, a terminal, a framed page, or the canvas. The
// first owner in order takes the key.
import { report } from '../../shared/report.ts';
import { native } from '../base/native.ts';
import type { Canvas } from '../canvas/canvas.ts';
import type { CardView } from '../cards/card.ts';
import { allNotes, type NoteCard } from '../notes/card.ts';
import type { TerminalCard } from '../terminals/card.ts';
import { claim, listen } from '../ui/element.ts';
import { currentSheet } from '../ui/sheet.ts';
import { typesAhead } from '../ui/type-ahead.ts';
import type { CardCopies } from './copies.ts';

type TextField = HTMLInputElement | HTMLTextAreaElement;

/** The focused field. The hidden one that receives a terminal's keys is no field of the person's. */
export function focusedField(focused = document.activeElement): TextField | null {
  const field = focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement ? focused : null;
  return field && !field.closest('.xterm') ? field : null;
}

// Inputs such as checkboxes and numbers hold no text selection: reading one gives null, and replacing it throws.

function selectedText(field: TextField): string {
  const { selectionStart: start, selectionEnd: end } = field;
  return start === null || end === null ? '' : field.value.slice(start, end);
}

function insertText(field: TextField, text: string): void {
  const { selectionStart: start, selectionEnd: end } = field;
  if (field.readOnly || field.disabled || start === null || end === null) return;
  field.setRangeText(text, start, end, 'end');
  field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertFromPaste', data: text }));
}

/** What becomes of a paste that is no text for a field. */
export interface Pasting {
  intoTerminal(terminal: TerminalCard): Promise<void>;
  /** Files and pictures become cards. */
  files(): Promise<unknown>;
}

export class Clipboard {
  private readonly canvas: Canvas;
  private readonly copies: Pick<CardCopies, 'copy' | 'paste'>;
  private readonly paster: Pasting;

  constructor(canvas: Canvas, copies: Clipboard['copies'], paster: Pasting) {
    this.canvas = canvas;
    this.copies = copies;
    this.paster = paster;
    listen(window, 'paste', (event) => this.pastedInPage(event), { capture: true });
  }

  /** The canvas itself has the keyboard, not something in it or around it. */
  get canvasHasKeyboard(): boolean {
    const focused = document.activeElement;
    return !focused || focused === document.body || focused === this.canvas.viewport;
  }

  private get note(): NoteCard | null {
    return [...allNotes].find((card) => card.hasFocus) ?? null;
  }

  /** The terminal with the keyboard, else the active card when it is one. */
  get terminal(): TerminalCard | null {
    const board = this.canvas.current;
    const terminals = board?.terminals.filter((card) => !card.showsChat) ?? [];
    return (
      terminals.find((card) => card.keyboardInside) ??
      terminals.find((card) => card.id === board?.chosen.activeId) ??
      null
    );
  }

  /** The card that has the keyboard may take it: it knows files, or what is chosen in a page. */
  private cardTakes(take: (card: CardView) => boolean): boolean {
    const card = this.canvas.cardOf(document.activeElement);
    return card !== null && take(card);
  }

  /** `items`: files are copied themselves, not their paths. */
  async copy(items = false): Promise<void> {
    if (this.cardTakes((card) => card.copyChosen(items))) return;
    if (document.activeElement instanceof HTMLIFrameElement) return native().editInPage('copy');
    const field = focusedField();
    if (field?.type === 'password') return; // a masked secret does not go to the clipboard in the clear
    const { note } = this;
    const chosen = (field && selectedText(field)) || note?.editor?.selectedText;
    const text = chosen || this.terminal?.copySelection() || String(getSelection() ?? '');
    if (text) return native().writeClipboard(text);
    const board = this.canvas.current;
    if (board && board.chosen.selection.size > 0 && this.canvasHasKeyboard)
      await this.copies.copy(board, [...board.chosen.selection]);
  }

  async paste(): Promise<void> {
    const { note } = this;
    if (note?.editor) {
      if (!note.editable) return;
      const text = await native().readClipboard();
      if (text) note.editor.insert(text);
      else await this.paster.files();
      return;
    }
    if (this.cardTakes((card) => card.pasteHere())) return;
    const field = focusedField();
    if (field) return insertText(field, await native().readClipboard());
    if (currentSheet()) return;
    const hasKeyboard = (card: TerminalCard) => (card.showsChat ? card.chat?.hasFocus : card.keyboardInside);
    const terminal = this.canvas.current?.terminals.find(hasKeyboard);
    if (terminal) return this.paster.intoTerminal(terminal);
    if (document.activeElement instanceof HTMLIFrameElement) return native().editInPage('paste');
    const board = this.canvas.current;
    const active = board?.terminals.find((card) => card.id === board.chosen.activeId);
    if (active && !this.canvasHasKeyboard) return this.paster.intoTerminal(active);
    const pasted = board && this.canvasHasKeyboard && (await this.copies.paste(board));
    if (!pasted) await this.paster.files();
  }

  /** The browser itself pastes texts into notes. Pictures and files become cards, as they do when they are dropped there. */
  private pastedInPage(event: ClipboardEvent): void {
    const { clipboardData: data } = event;
    if (typesAhead() && !data?.getData('text/plain')) {
      claim(event); // cards for the workspace that the person is on the way to
      this.canvas.whenThere(() => void this.paste().catch(report));
      return;
    }
    if (!this.note?.editable || !data?.types.includes('Files') || data.getData('text/plain')) return;
    claim(event);
    this.paster.files().catch(report);
  }

  selectAll(): void {
    const { note } = this;
    if (note) note.editor?.selectAll();
    else this.terminal?.selectAll();
  }
}
