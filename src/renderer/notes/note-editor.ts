// The editor of a note: markdown that looks written while it is typed. With its library this module is a file of its own
// for the browser, so it uses nothing of the window around it.

import { history, historyKeymap, indentLess, indentMore, isolateHistory, standardKeymap } from '@codemirror/commands';
import { deleteMarkupBackward, insertNewlineContinueMarkup } from '@codemirror/lang-markdown';
import { Annotation, Compartment, EditorSelection, EditorState, Transaction } from '@codemirror/state';
import { EditorView, keymap } from '@codemirror/view';
import { changeBetween, changesBetween, takesAway } from '../../shared/text-changes.ts';
import { drawnMarkdown, TASK_PHRASE } from './drawn-markdown.ts';
import type { NoteEdit, TextRange } from './markdown-edits.ts';
import { dictationMarks, NoteDictation } from './note-dictation.ts';
import { findMarks, NoteFind, type FoundText } from './note-find.ts';
import { noteMarkdown } from './note-language.ts';
import { styledText } from './styled-text.ts';

/** The text comes from the workspace, not from the person. */
const given = Annotation.define<true>();

const ITEM_MARK = /^\s*[-*+] +(?:\[[ xX]\] +)?/;

/** In a list the line begins behind its mark; the next press goes before it. */
function toItemStart(view: EditorView, extend: boolean): boolean {
  const { main } = view.state.selection;
  const { from, text } = view.state.doc.lineAt(main.head);
  const start = from + (ITEM_MARK.exec(text)?.[0].length ?? 0);
  if (start === from || main.head <= start || view.moveToLineBoundary(main, false).head > start) return false;
  view.dispatch({ selection: { anchor: extend ? main.anchor : start, head: start }, scrollIntoView: true });
  return true;
}

/** What a screen reader says. The window has the words, and this file nothing of the window. */
export interface NoteWords {
  readonly note: string;
  readonly task: string;
}

export class NoteEditor {
  readonly view: EditorView;
  readonly dictation: NoteDictation;
  private readonly drawing = new Compartment();
  private readonly access = new Compartment();
  private readonly finder: NoteFind;
  private showsRaw = false;
  private editable = true;

  /** `canvasUndoes`: the keys for it are not the editor's now. */
  constructor(
    parent: HTMLElement,
    text: string,
    { note, task }: NoteWords,
    typed: () => void,
    canvasUndoes = () => false,
  ) {
    const undoKeys = historyKeymap.map((key) => ({
      ...key,
      preventDefault: false,
      run: (view: EditorView) => !canvasUndoes() && (key.run!(view), true),
    }));
    const extensions = [
      history(),
      noteMarkdown,
      this.drawing.of(drawnMarkdown),
      this.access.of([]),
      findMarks,
      dictationMarks,
      EditorView.lineWrapping,
      EditorView.contentAttributes.of({ 'aria-label': note }),
      EditorState.phrases.of({ [TASK_PHRASE]: task }),
      // a file dropped here becomes a card, as anywhere on the canvas
      EditorView.domEventHandlers({ drop: ({ dataTransfer }) => dataTransfer?.types.includes('Files') === true }),
      keymap.of([
        { key: 'Enter', run: insertNewlineContinueMarkup },
        { key: 'Backspace', run: deleteMarkupBackward },
        { key: 'Tab', run: indentMore, shift: indentLess },
        { key: 'Home', run: (view) => toItemStart(view, false), shift: (view) => toItemStart(view, true) },
        ...undoKeys,
        ...standardKeymap,
      ]),
      EditorView.updateListener.of(({ docChanged, transactions }) => {
        if (docChanged && transactions.some((one) => one.docChanged && !one.annotation(given))) typed();
      }),
    ];
    this.view = new EditorView({ state: EditorState.create({ doc: text, extensions }) });
    parent.append(this.view.dom); // made in the page, each editor would have all of it laid out
    this.finder = new NoteFind(this.view);
    this.dictation = new NoteDictation(this.view);
    for (const type of ['copy', 'cut'] as const) {
      this.view.dom.addEventListener(type, ({ clipboardData: copied }) => {
        const styled = styledText(copied?.getData('text/plain') ?? '');
        if (styled) copied!.setData('text/html', styled);
      });
    }
    // The canvas may have been zoomed since the editor last measured itself.
    parent.addEventListener('pointerdown', () => this.view.requestMeasure(), true);
  }

  get text(): string {
    return this.view.state.doc.toString();
  }

  get selection(): TextRange {
    const { from, to } = this.view.state.selection.main;
    return { from, to };
  }

  get selectedText(): string {
    const { from, to } = this.selection;
    return this.view.state.sliceDoc(from, to);
  }

  /** The markdown shows as it is written. */
  get raw(): boolean {
    return this.showsRaw;
  }

  set raw(on: boolean) {
    this.showsRaw = on;
    const look = EditorView.editorAttributes.of({ class: 'raw' });
    this.view.dispatch({ effects: this.drawing.reconfigure(on ? look : drawnMarkdown) });
  }

  setEditable(on: boolean): void {
    if (on === this.editable) return;
    this.editable = on;
    const closed = [EditorState.readOnly.of(true), EditorView.editable.of(false)];
    this.view.dispatch({ effects: this.access.reconfigure(on ? [] : closed) });
  }

  /** Takes a text from elsewhere. Undo goes on with what the person typed, unless much of the text has gone. */
  setText(text: string): void {
    const { text: before, view } = this;
    if (text === before) return;
    const changes = changesBetween(before, text);
    const mapped = view.state.changes(changes);
    // who is about to begin a line begins it after the lines that come there
    const behind = new Set(
      changes.flatMap(({ from, to, insert }) => (from === to && insert.endsWith('\n') ? from : [])),
    );
    const placed = (at: number): number =>
      mapped.mapPos(at, behind.has(at) && view.state.doc.lineAt(at).from === at ? 1 : -1);
    const { anchor, head } = view.state.selection.main;
    view.dispatch({
      changes: mapped,
      selection: EditorSelection.single(placed(anchor), placed(head)),
      annotations: [
        given.of(true),
        takesAway(before, text) ? isolateHistory.of('full') : Transaction.addToHistory.of(false),
      ],
    });
  }

  focus(): void {
    this.view.focus();
  }

  select(from: number, to = from): void {
    this.view.dispatch({ selection: EditorSelection.single(from, to) });
  }

  selectAll(): void {
    this.select(0, this.view.state.doc.length);
  }

  insert(text: string): void {
    const { view } = this;
    view.dispatch(view.state.replaceSelection(text), { scrollIntoView: true, userEvent: 'input.paste' });
  }

  /** One change for undo. The editor has the keyboard afterwards. */
  perform(edit: NoteEdit): void {
    const { text: before, view } = this;
    const { text, selection } = edit(before, this.selection);
    view.dispatch({
      changes: changeBetween(before, text),
      selection: EditorSelection.single(selection.from, selection.to),
      scrollIntoView: true,
      userEvent: 'input.format',
    });
    view.focus();
  }

  find(text: string, forward: boolean, fresh: boolean): FoundText {
    return this.finder.find(text, forward, fresh);
  }

  clearFind(): void {
    this.finder.clear();
  }

  dispose(): void {
    this.dictation.dispose();
    this.view.destroy();
  }
}
