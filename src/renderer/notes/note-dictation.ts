// What the voice does in a note's editor: it shows the phrase being heard at the cursor, writes finished phrases, and puts
// polished texts in the place of what was chosen. Each text it writes is one step for undo.
import { isolateHistory } from '@codemirror/commands';
import { EditorSelection, StateEffect, StateField, type Extension, type Range } from '@codemirror/state';
import { Decoration, EditorView, WidgetType, type DecorationSet, type Rect } from '@codemirror/view';
import type { Frame } from '../../shared/frame.ts';
import { goingOn } from '../../shared/voice/phrase.ts';

const MARKED_MS = 4000;
/** Below the cursor, for the lines that are still being heard. */
const HEARD_ROOM = 48;
const MARK = Decoration.mark({ class: 'note-polished' });

class Heard extends WidgetType {
  private readonly text: string;

  constructor(text: string) {
    super();
    this.text = text;
  }

  override eq({ text }: Heard): boolean {
    return text === this.text;
  }

  toDOM(): HTMLElement {
    const el = document.createElement('span');
    el.className = 'note-heard';
    el.textContent = this.text;
    return el;
  }
}

const showHeard = StateEffect.define<string>();
const markWords = StateEffect.define<readonly Range<Decoration>[]>();

/** The phrase being heard follows the cursor. */
const heard = StateField.define<{ text: string; drawn: DecorationSet }>({
  create: () => ({ text: '', drawn: Decoration.none }),
  update: (shown, { effects, newSelection, selection, docChanged }) => {
    const text = effects.reduce((last, effect) => (effect.is(showHeard) ? effect.value : last), shown.text);
    if (text === shown.text && !selection && !docChanged) return shown;
    if (text === '') return { text, drawn: Decoration.none };
    const widget = Decoration.widget({ widget: new Heard(text), side: 1 });
    return { text, drawn: Decoration.set(widget.range(newSelection.main.head)) };
  },
  provide: (field) => EditorView.decorations.from(field, ({ drawn }) => drawn),
});

const marks = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update: (shown, { effects, changes }) => {
    for (const effect of effects) if (effect.is(markWords)) return Decoration.set([...effect.value]);
    return shown.map(changes);
  },
  provide: (field) => EditorView.decorations.from(field),
});

/** The person has written in this note, or put the cursor somewhere. */
const begun = StateField.define<boolean>({
  create: () => false,
  update: (was, change) => was || ['select', 'input', 'delete'].some((event) => change.isUserEvent(event)),
});

export const dictationMarks: Extension = [heard, marks, begun];

const frame = ({ left, top, bottom }: Rect, width = 2): Frame => ({ x: left, y: top, w: width, h: bottom - top });

export interface ChosenText {
  readonly from: number;
  readonly to: number;
  readonly text: string;
  /** Where it begins in the window, down to its last line. */
  readonly rect: Frame;
}

export class NoteDictation {
  private readonly view: EditorView;
  private unmark: ReturnType<typeof setTimeout> | undefined;

  constructor(view: EditorView) {
    this.view = view;
  }

  /** Until the person has chosen a place, the voice goes on at the end. */
  begin(): void {
    const { state } = this.view;
    if (!state.field(begun)) this.view.dispatch({ selection: { anchor: state.doc.length }, scrollIntoView: true });
  }

  /** An empty text removes what shows. */
  showInterim(text: string): void {
    const { head } = this.view.state.selection.main;
    const inView = EditorView.scrollIntoView(head, { yMargin: HEARD_ROOM });
    this.view.dispatch({ effects: text ? [showHeard.of(goingOn(this.before, text)), inView] : showHeard.of('') });
  }

  /** Answers what was written and where; null when there was nothing to write. */
  insertAtCursor(text: string): { text: string; at: number } | null {
    const insert = goingOn(this.before, text);
    if (insert === '') return null;
    const { from, to } = this.view.state.selection.main;
    this.write(from, to, insert, from + insert.length);
    return { text: insert, at: from };
  }

  /** Only while the note still holds the old text there. */
  replaceDictated(at: number, before: string, text: string): boolean {
    const { doc, selection } = this.view.state;
    const end = at + before.length;
    if (end > doc.length || doc.sliceString(at, end) !== before) return false;
    const { head, empty } = selection.main;
    this.write(at, end, text, empty && head === end ? at + text.length : null);
    return true;
  }

  caretRect(): Frame | null {
    const { head } = this.view.state.selection.main;
    const rect = this.view.coordsAtPos(head);
    return rect && frame(rect);
  }

  /** Where the phrase being heard ends. */
  interimEnd(): Frame | null {
    const lines = this.view.contentDOM.querySelector('.note-heard')?.getClientRects() ?? [];
    const last = [...lines].at(-1);
    return last ? { x: last.right - 2, y: last.top, w: 2, h: last.height } : this.caretRect();
  }

  chosen(): ChosenText | null {
    const { state } = this.view;
    const { from, to, empty } = state.selection.main;
    if (empty) return null;
    const start = this.view.coordsAtPos(from, 1);
    const end = this.view.coordsAtPos(to, -1);
    if (!start || !end) return null;
    const left = Math.min(start.left, end.left);
    const bottom = Math.max(start.bottom, end.bottom);
    const rect = frame({ ...start, left, bottom }, Math.max(2, end.right - left));
    return { from, to, text: state.sliceDoc(from, to), rect };
  }

  /** Marks these words, in this order, for a moment. */
  markPolished(from: number, to: number, words: readonly string[]): void {
    const text = this.view.state.sliceDoc(from, to);
    const found: Range<Decoration>[] = [];
    let at = 0;
    for (const word of words) {
      const start = text.indexOf(word, at);
      if (start < 0) continue;
      at = start + word.length;
      found.push(MARK.range(from + start, from + at));
    }
    this.mark(found);
    clearTimeout(this.unmark);
    this.unmark = setTimeout(() => this.mark([]), MARKED_MS);
  }

  dispose(): void {
    clearTimeout(this.unmark);
  }

  private mark(ranges: readonly Range<Decoration>[]): void {
    this.view.dispatch({ effects: markWords.of(ranges) });
  }

  /** The character before the cursor. */
  private get before(): string {
    const { doc, selection } = this.view.state;
    const { from } = selection.main;
    return doc.sliceString(Math.max(0, from - 2), from);
  }

  private write(from: number, to: number, insert: string, cursor: number | null): void {
    this.view.dispatch({
      changes: { from, to, insert },
      ...(cursor !== null && { selection: EditorSelection.cursor(cursor), scrollIntoView: true }),
      effects: showHeard.of(''),
      annotations: isolateHistory.of('full'),
      userEvent: 'input.dictate',
    });
  }
}
