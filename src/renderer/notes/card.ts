// A note on the canvas: paper of its colour with markdown on it. Its editor is a library of its own and comes when the note
// is first near the view, or has to take the keyboard.

import { Disposers } from '../../shared/disposers.ts';
import { report } from '../../shared/report.ts';
import { changeBetween } from '../../shared/text-changes.ts';
import type { Node, NoteSpec } from '../../shared/workspace.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { CardView } from '../cards/card.ts';
import { micButton } from '../cards/card-buttons.ts';
import { cardHooks } from '../cards/card-hooks.ts';
import { openingQueue } from '../cards/opening.ts';
import { claim, h, listen } from '../ui/element.ts';
import { FindBar, isFindKey } from '../ui/find-bar.ts';
import { whenWhole } from '../ui/half-typed.ts';
import { noteColor } from './colors.ts';
import type { NoteEditor } from './note-editor.ts';
import { NoteText } from './note-text.ts';

export const NOTE_FONT = 14;

// The build script makes a file of its own of this module and finds it by its whole path.
export const loadNoteEditor = () => import('../../../src/renderer/notes/note-editor.ts');

/** Every note of the window, whatever its workspace. */
export const allNotes = new Set<NoteCard>();

export class NoteCard extends CardView {
  /** Holds the editor: a press there belongs to it. */
  readonly area = h('div', 'note-area');
  editor: NoteEditor | null = null;
  private readonly noticeEl = h('div', 'note-notice', t('mudou em outra janela'));
  private readonly owned = new Disposers();
  private readonly sync: NoteText;
  private readonly nearView = new IntersectionObserver(
    (entries) => entries.some(({ isIntersecting }) => isIntersecting) && this.open(),
    { rootMargin: '25%' },
  );
  private find: FindBar | null = null;
  /** Takes what is typed before the editor is there. */
  private early: HTMLTextAreaElement | null = null;
  private shownLook = '';
  private opened = false;
  private disposed = false;

  /** `onEdit` keeps the text that the person made from another one; false when it was refused. */
  constructor(node: Node, onEdit: (text: string, on: string) => Promise<boolean>) {
    super(node);
    this.sync = new NoteText(this.spec?.text ?? '', {
      read: () => this.text,
      write: (text) => !this.disposed && this.write(text),
      whenWhole,
      send: onEdit,
      notice: (on) => (this.noticeEl.hidden = !on),
    });
    this.noticeEl.hidden = true;
    this.noticeEl.role = 'status';
    this.closeEl.before(micButton(this, 'tab-mic'));
    this.content.append(this.area, this.noticeEl);
    this.owned.add(listen(this.area, 'focusout', () => queueMicrotask(() => this.hasFocus || void this.flush())));
    this.owned.add(listen(this.area, 'keydown', (event) => this.keyDown(event)));
    this.showLook();
    allNotes.add(this);
  }

  /** As in every other text: what is typed next is for the search. */
  private keyDown(event: KeyboardEvent): void {
    if (!isFindKey(event)) return;
    claim(event);
    this.showFind();
    cardHooks.openedAtTop?.(this);
  }

  private get spec(): NoteSpec | undefined {
    return this.node.note;
  }

  get text(): string {
    return this.editor?.text ?? this.early?.value ?? this.spec?.text ?? '';
  }

  get editable(): boolean {
    return has('notes.edit');
  }

  get fontSize(): number {
    return this.spec?.fontSize ?? NOTE_FONT;
  }

  get color(): string | null {
    return this.spec?.color ?? null;
  }

  get hasFocus(): boolean {
    return this.area.contains(document.activeElement);
  }

  /** The note was changed elsewhere while the person types in it. */
  get notice(): boolean {
    return !this.noticeEl.hidden;
  }

  /** As if it were typed at the cursor. */
  insert(text: string): void {
    if (text === '' || !this.editable) return;
    if (this.editor) return this.editor.insert(text);
    this.early ??= this.makeEarly(); // without the keyboard, or not on screen yet
    this.early.setRangeText(text, this.early.selectionStart, this.early.selectionEnd, 'end');
    this.sync.typed();
  }

  override goOnTyping(text: string): void {
    this.insert(text);
  }

  /** Ends when the engine has what was typed. */
  flush(): Promise<void> {
    return this.sync.flush();
  }

  override mounted(): void {
    this.nearView.observe(this.el);
  }

  protected override get micOnTab(): boolean {
    return has('voice');
  }

  override updated(): void {
    this.showLook();
    this.measureTab();
    this.editor?.setEditable(this.editable);
    this.sync.arrived(this.spec?.text ?? '');
  }

  override ownsPointer(target: Element): boolean {
    return this.editable && this.area.contains(target);
  }

  override activeChanged(): void {
    if (!this.active) void this.flush();
  }

  override focusContent(): void {
    if (this.editor) return this.editor.focus();
    this.open();
    if (!this.editable) return;
    this.early ??= this.makeEarly();
    this.early.focus({ preventScroll: true });
  }

  override showFind(): void {
    const { editor } = this;
    if (!editor) return;
    this.find ??= this.makeFind(editor);
    const chosen = editor.selectedText;
    this.find.show(chosen.includes('\n') ? '' : chosen);
  }

  override dispose(): void {
    this.disposed = true;
    allNotes.delete(this);
    this.nearView.disconnect();
    void this.flush(); // the workspace may only have left the window
    this.owned.dispose();
    this.editor?.dispose();
    super.dispose();
  }

  private showLook(): void {
    const look = `${this.color} ${this.fontSize}`;
    if (look === this.shownLook) return;
    this.shownLook = look;
    const { fill, header } = noteColor(this.color);
    this.el.style.setProperty('--card', fill);
    this.el.style.setProperty('--card-tab', header);
    this.el.style.setProperty('--card-border', header);
    this.area.style.fontSize = `${this.fontSize}px`;
  }

  private open(): void {
    if (this.opened) return;
    this.opened = true;
    this.nearView.disconnect();
    loadNoteEditor()
      .then(({ NoteEditor }) => openingQueue.add({ el: this.el, open: () => whenWhole(() => this.edit(NoteEditor)) }))
      .catch((error: unknown) => {
        this.opened = false; // the next one who needs it tries again
        report(error);
      });
  }

  private edit(Editor: typeof NoteEditor): void {
    const typed = () => this.sync.typed();
    const canvasUndoes = () => this.undoByTab;
    if (!this.disposed)
      this.show(new Editor(this.area, this.text, { note: t('Nota'), task: t('Tarefa') }, typed, canvasUndoes));
  }

  private show(editor: NoteEditor): void {
    const { early } = this;
    const focused = this.hasFocus;
    this.editor = editor;
    editor.setEditable(this.editable);
    if (early) editor.select(early.selectionStart, early.selectionEnd);
    if (focused) editor.focus();
    early?.remove();
    this.early = null;
  }

  private write(text: string): void {
    const { early, editor } = this;
    if (editor) return editor.setText(text);
    if (!early) return;
    const { from, to, insert } = changeBetween(early.value, text);
    early.setRangeText(insert, from, to, 'preserve');
  }

  private makeEarly(): HTMLTextAreaElement {
    const el = h('textarea', 'note-early');
    el.value = this.text;
    el.spellcheck = false;
    listen(el, 'input', () => this.sync.typed());
    this.area.append(el);
    return el;
  }

  private makeFind(editor: NoteEditor): FindBar {
    const hooks = {
      find: (text: string, forward: boolean, fresh: boolean) => bar.say(editor.find(text, forward, fresh)),
      closed: () => {
        editor.clearFind();
        editor.focus();
      },
    };
    const bar: FindBar = new FindBar(hooks, t('Buscar na nota'), 'note-find');
    this.content.append(bar.el);
    return bar;
  }
}
