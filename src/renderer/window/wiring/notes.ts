// What the window does with notes: their bar and menu, and keeping what was typed when the window is left.

import { has } from '../../base/features.ts';
import { native } from '../../base/native.ts';
import { allNotes, NOTE_FONT, NoteCard } from '../../notes/card.ts';
import { codeBlock, toggleInline, toggleLines, type NoteEdit } from '../../notes/markdown-edits.ts';
import { NoteBar, NOTE_SIZE_RANGE, type NoteBarHost, type NoteBarState } from '../../notes/note-bar.ts';
import { noteFormatEntries } from '../../notes/note-menu.ts';
import { byId, h, listen } from '../../ui/element.ts';
import type { MenuEntry } from '../../ui/menu.ts';
import { followBarWidths } from '../fixed-buttons.ts';
import type { Parts } from '../parts.ts';

/**
 * One bar follows the selection on the canvas, and each note in a pane gets a bar of its own; all
 * of them share one host. State goes from the note to a bar through `state`, and a press comes
 * back through the host with the note's id, which is looked up again before most actions.
 */
export class Notes {
  readonly bar: NoteBar;
  private readonly app: Parts<'canvas' | 'canvasChanged' | 'deleteSelection' | 'intents' | 'unsaved'>;
  private readonly host: NoteBarHost;
  /** Each note keeps the bar of its pane. */
  private readonly paneBars = new WeakMap<NoteCard, NoteBar>();

  constructor(app: Parts<'canvas' | 'canvasChanged' | 'deleteSelection' | 'intents' | 'unsaved'>) {
    this.app = app;
    // Needs `app` set already, and must come before the bar, which is given this host.
    this.host = this.makeHost();
    this.bar = new NoteBar(byId('app'), this.host);
    followBarWidths(this.bar.el.id);
    // Covers the notes in `allNotes`, not just those of the current board. Through `unsaved` a
    // caller can wait for it; the listeners below start it without waiting.
    const flush = async () => {
      await Promise.all([...allNotes].map((note) => note.flush()));
    };
    app.unsaved.add({ flush });
    for (const type of ['blur', 'pagehide'] as const) listen(window, type, () => void flush());
    // Fires on coming back as well as on leaving, so notes are flushed both times.
    listen(document, 'visibilitychange', () => void flush());
    this.update();
  }

  /** The selection may be another one, or the note looks different. Runs on every frame of a camera move. */
  update(): void {
    // The bar gets a note only when exactly one card is selected and no group is chosen by name.
    // With two cards `id` is undefined, `note` gives null and the bar is updated with the empty
    // state.
    const board = this.app.canvas.current;
    const [id] =
      board?.chosen.selection.size === 1 && board.chosen.selectedGroup === null ? board.chosen.selection : [];
    this.bar.update(this.state(this.note(id)));
  }

  /** The bar in the header of the note's pane, as the note is now. */
  paneBar(note: NoteCard): HTMLElement {
    // Made at the first request and reused after. The weak map does not keep a note alive just for
    // its bar.
    let bar = this.paneBars.get(note);
    if (!bar) this.paneBars.set(note, (bar = new NoteBar(h('div'), this.host, true)));
    bar.update({ ...this.state(note), id: note.id, lifted: false });
    return bar.el;
  }

  menu(note: NoteCard): MenuEntry[] {
    // Giving `id` again narrows it from nullable to the id of a note that surely exists here.
    return noteFormatEntries(this.host, { ...this.state(note), id: note.id });
  }

  /**
   * Gives null for a missing id, a card that is gone and a card of another kind, so callers need
   * one check.
   */
  private note(id: string | undefined): NoteCard | null {
    const card = this.app.canvas.current?.cards.get(id ?? '');
    return card instanceof NoteCard ? card : null;
  }

  /**
   * Without a note the defaults stand in and `editable` is false. A note whose editor is not there
   * yet counts as not raw.
   */
  private state(note: NoteCard | null): NoteBarState {
    return {
      id: note?.id ?? null,
      color: note?.color ?? 'yellow',
      fontSize: note?.fontSize ?? NOTE_FONT,
      lifted: note !== null && this.app.canvas.current?.away.liftedId === note.id,
      raw: note?.editor?.raw ?? false,
      editable: note?.editable ?? false,
      style: has('notes.style'),
    };
  }

  private makeHost(): NoteBarHost {
    const { canvas } = this.app;
    // Finds the note at the moment of the press; if it has gone from the current board, the action
    // is skipped.
    const onNote = (run: (note: NoteCard) => void) => (id: string) => {
      const note = this.note(id);
      if (note) run(note);
    };
    return {
      setColor: (id, color) => this.style(id, { color }),
      setSize: (id, size) => {
        const { min, max } = NOTE_SIZE_RANGE;
        // Clamps to the range: with limits of 10 and 40, a size of 50 would become 40 and 5 would
        // become 10.
        this.style(id, { fontSize: Math.min(max, Math.max(min, size)) });
      },
      inline: (id, marker) => this.format(id, toggleInline(marker)),
      lines: (id, style) => this.format(id, toggleLines(style)),
      codeBlock: (id) => this.format(id, codeBlock),
      copy: onNote((note) => native().writeClipboard(note.text)),
      focus: onNote((note) => canvas.focus.toggle(note)),
      toggleRaw: onNote(({ editor }) => {
        if (editor) editor.raw = !editor.raw;
        this.app.canvasChanged();
      }),
      // Acts on the whole selection and takes no note of the id.
      remove: () => this.app.deleteSelection(),
    };
  }

  /**
   * Only the fields present in `change` enter the intent, so setting a colour leaves the size out
   * of it.
   */
  private style(node: string, change: { color?: string; fontSize?: number }): void {
    const board = this.app.canvas.current;
    if (board && has('notes.style')) this.app.intents.send(board, { kind: 'setNoteStyle', node, ...change });
  }

  private format(id: string, edit: NoteEdit): void {
    const note = this.note(id);
    if (!note?.editable) return;
    // The note gets the focus before the edit runs; one that already has it is not focused again.
    if (!note.hasFocus) this.app.canvas.focusCard(note);
    note.editor?.perform(edit);
  }
}
