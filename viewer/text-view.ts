// The editor of one text after the other. A text that the window sends again is put in place of the old one, which keeps
// the place, the marks and the way back; an unsaved edit is never replaced.
import { isolateHistory } from '@codemirror/commands';
import {
  Compartment,
  EditorState,
  StateEffect,
  StateField,
  Text,
  Transaction,
  type Extension,
} from '@codemirror/state';
import { EditorView, lineNumbers } from '@codemirror/view';
import type { FileVersion } from '../src/shared/files.ts';
import type { PaneFile, ViewerMessage } from '../src/shared/viewer.ts';
import { conflictLines, setConflicts } from './conflict-lines.ts';
import { editing, indentationOf, reading } from './editor-setup.ts';
import { grammarOf } from './languages.ts';
import { pickLines, type Picked } from './picked-lines.ts';
import { TextEdit } from './text-edit.ts';

/** Nothing can be typed. */
const setLocked = StateEffect.define<boolean>();
const locked = StateField.define<boolean>({
  create: () => false,
  update: (now, { effects }) => effects.findLast((effect) => effect.is(setLocked))?.value ?? now,
  provide: (field) => EditorState.readOnly.from(field),
});

/** Written to be read, with lines as long as paragraphs. */
const PROSE = /\.(md|mdx|markdown|txt|rst|adoc|org|tex)$/i;

const textOf = (text: string): Text => Text.of(text.split('\n'));

export interface TextViewHost {
  post(message: ViewerMessage): void;
  picked(lines: Picked | null): void;
  dirtyChanged(dirty: boolean): void;
}

export class TextView {
  readonly view: EditorView;
  edit: TextEdit | null = null;
  language = '';
  private readonly host: TextViewHost;
  private readonly grammar = new Compartment();
  private wraps = false;
  private wasDirty = false;
  /** Where the cursor was when the keyboard last came or went. */
  private place = 0;

  constructor(host: TextViewHost) {
    this.host = host;
    this.view = new EditorView({ state: this.fresh(Text.empty, false) });
    const keepPlace = () => (this.place = this.view.state.selection.main.from);
    for (const type of ['focus', 'blur']) addEventListener(type, keepPlace);
  }

  get el(): HTMLElement {
    return this.view.dom;
  }

  get isDirty(): boolean {
    return this.edit?.isDirty === true;
  }

  private fresh(doc: Text, editable: boolean, grammar: Extension = []): EditorState {
    return EditorState.create({
      doc,
      extensions: [
        lineNumbers({ domEventHandlers: { mousedown: pickLines } }),
        reading,
        editing,
        conflictLines,
        this.grammar.of(grammar),
        locked.init(() => !editable),
        this.wraps ? EditorView.lineWrapping : [],
        indentationOf(doc.iterLines()),
        EditorView.updateListener.of((update) => {
          if (update.docChanged && this.edit) {
            this.edit.changed(update.state.doc);
            this.tellDirty();
          }
          if (update.docChanged || update.selectionSet) this.tellPicked();
          if (update.focusChanged) this.focusChanged(update.view.hasFocus);
        }),
      ],
    });
  }

  /** False when the window has to send the text. */
  show(file: PaneFile): boolean {
    const { draft, path, text, version = null } = file;
    const held = this.edit?.path === path ? this.edit : null;
    const behind = held !== null && !held.isDirty && held.base !== version;
    if (text === undefined && draft === undefined && (!held || behind)) return false;
    if (!held || draft !== undefined) this.open(file, version);
    else if (text !== undefined && !held.isDirty) this.replace(held, textOf(text), version);
    this.lock(!file.editable);
    const { conflicts = [] } = file;
    if (conflicts.length > 0 || this.view.state.field(conflictLines).size > 0) {
      this.view.dispatch({ effects: setConflicts.of(conflicts) });
    }
    this.tellDirty();
    return true;
  }

  private open(
    { draft, draftBase, editable, keepPosition, name, path, text = '' }: PaneFile,
    version: FileVersion | null,
  ): void {
    const disk = textOf(text);
    this.edit?.dispose();
    this.edit = new TextEdit(path, disk, version, this.host.post);
    const doc = draft === undefined ? disk : textOf(draft);
    if (draft !== undefined) this.edit.restore(doc, draftBase ?? null, disk, version);
    const { later, name: language, now } = grammarOf(name);
    this.language = language;
    if (!keepPosition) this.view.scrollDOM.scrollTo(0, 0); // before the new text, which has not been laid out yet
    this.wraps = PROSE.test(name);
    this.view.setState(this.fresh(doc, editable, now ?? []));
    if (now) return;
    void later.then((support) => {
      if (support && this.edit?.path === path) this.view.dispatch({ effects: this.grammar.reconfigure(support) });
    });
  }

  /** Only what differs is written, so that everything around it stays as it is. */
  private replace(edit: TextEdit, next: Text, version: FileVersion | null): void {
    const { doc } = this.view.state;
    const { givenUp } = edit;
    edit.read(next, version);
    if (doc.eq(next)) return;
    const [now, then] = [doc.toString(), next.toString()];
    let from = 0;
    const shorter = Math.min(now.length, then.length);
    while (from < shorter && now[from] === then[from]) from++;
    let end = 0;
    while (end < shorter - from && now.at(-1 - end) === then.at(-1 - end)) end++;
    const insert = next.slice(from, then.length - end);
    // an undo takes back what the person did, such as giving up an edit, never what somebody else wrote
    const annotations = givenUp ? isolateHistory.of('full') : Transaction.addToHistory.of(false);
    this.view.dispatch({ changes: { from, to: now.length - end, insert }, annotations });
  }

  /** The person wants the disk's text instead of theirs: the window has to send it. */
  giveUp(): void {
    this.edit?.giveUp();
    this.lock(true); // what is typed now would be lost
    this.tellDirty();
  }

  /** The text goes, and its edit. */
  drop(): void {
    this.edit?.dispose();
    this.edit = null;
    this.view.setState(this.fresh(Text.empty, false));
    this.tellDirty();
  }

  goTo(number: number): void {
    const { doc } = this.view.state;
    const { from } = doc.line(Math.min(number, doc.lines));
    this.view.dispatch({ selection: { anchor: from }, effects: EditorView.scrollIntoView(from, { y: 'center' }) });
    this.view.focus();
  }

  /** What the person typed on their way back to the page, whose first keys may have overtaken it. */
  type(text: string): void {
    const { doc, readOnly, selection } = this.view.state;
    if (readOnly) return;
    const from = Math.min(this.place, doc.length);
    const to = selection.main.from === from ? selection.main.to : from;
    const changes = this.view.state.changes({ from, to, insert: text });
    this.view.dispatch({
      changes,
      selection: selection.map(changes, 1),
      userEvent: 'input.type',
      scrollIntoView: true,
    });
  }

  lock(on: boolean): void {
    if (this.view.state.readOnly !== on) this.view.dispatch({ effects: setLocked.of(on) });
  }

  private tellDirty(): void {
    if (this.isDirty === this.wasDirty) return;
    this.wasDirty = this.isDirty;
    this.host.dirtyChanged(this.isDirty);
  }

  /** After a save the text did not change, only what the disk has. */
  written(version: FileVersion): void {
    this.edit?.written(version);
    this.tellDirty();
  }

  private focusChanged(focused: boolean): void {
    this.host.post({ type: 'focus', focused });
    if (!focused) this.edit?.keepDraft();
  }

  private tellPicked(): void {
    const { doc, selection } = this.view.state;
    const { empty, from, to } = selection.main;
    if (empty) return this.host.picked(null);
    const first = doc.lineAt(from);
    const end = doc.lineAt(to);
    const last = end.from === to && end.number > first.number ? doc.line(end.number - 1) : end;
    this.host.picked({ from: first.number, to: last.number, excerpt: () => doc.sliceString(first.from, last.to) });
  }
}
