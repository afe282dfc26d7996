// The page as a whole: what the window calls, and which of its parts shows the file.
import { closeSearchPanel, openSearchPanel, searchPanelOpen } from '@codemirror/search';
import { FONT_SIZES, type PaneFile } from '../src/shared/viewer.ts';
import { AskBox } from './ask-box.ts';
import { ConflictBar } from './conflict-bar.ts';
import { DiffView } from './diff-view.ts';
import { el } from './element.ts';
import { Head } from './head.ts';
import { post, type PageCalls } from './link.ts';
import { Notice } from './notice.ts';
import { still } from './still.ts';
import { t } from './texts.ts';
import { TextView } from './text-view.ts';

/** Long enough for the fonts to come. */
const REHEARSAL_MS = 150;

/**
 * The window drives the page through calls; show takes in a file, and setMode then decides which
 * of the text, the diff or the still is seen. What the person does goes back through post. The
 * parts do not know each other: the pane passes picked lines, sizes and the unsaved state between
 * them.
 */
export class Pane {
  readonly el = el('main');
  private readonly head = new Head({
    save: () => this.text.edit?.save(),
    setMode: (mode) => this.setMode(mode, true),
    setFontSize: (size) => this.setFontSize(size),
  });
  private readonly notice = new Notice();
  private readonly body = el('div', 'body');
  private readonly still = el('div', 'still');
  /**
   * The language is asked for through a function because text is set only after this field.
   */
  private readonly ask = new AskBox(() => this.text.language);
  private readonly text = new TextView({
    // Saves from the button, the keyboard and the notices all pass here, so the spinner needs no
    // call at those places.
    post: (message) => {
      if (message.type === 'save') this.head.saves(true);
      post(message);
    },
    // Both views report picked lines, but only the one in sight may set them for the ask box.
    picked: (lines) => this.mode === 'file' && this.ask.setPicked(lines),
    dirtyChanged: (dirty) => this.head.showUnsaved(dirty),
  });
  private readonly diff = new DiffView((lines) => this.mode === 'diff' && this.ask.setPicked(lines));
  private readonly conflicts = new ConflictBar((line) => this.goTo(line));
  private file: PaneFile | null = null;
  private mode: 'file' | 'diff' = 'file';
  /**
   * Zero until the first file, so that its size differs and is applied.
   */
  private fontSize = 0;

  readonly calls: PageCalls = {
    show: (file) => this.show(file),
    leaving: ({ name }) => {
      this.text.lock(true); // what is typed now would be lost
      this.head.leaving(name);
    },
    setAgents: (agents) => {
      this.ask.setAgents(agents);
      this.conflicts.setAgents(agents);
    },
    asked: ({ message, reached }) => this.ask.answered(reached, message),
    save: () => this.text.edit?.save(),
    saved: ({ version }) => {
      this.head.saves(false);
      this.notice.hide();
      this.text.written(version);
    },
    notSaved: ({ message }) => {
      this.head.saves(false);
      this.text.edit?.refused();
      this.notice.show(t('Não salvei: {0}', message), {
        label: t('Tentar de novo'),
        run: () => this.text.edit?.save(),
      });
    },
    changed: ({ missing }) => this.changed(missing === true),
    discard: () => this.discard(),
    type: (text) => this.type(text),
  };

  constructor() {
    this.body.append(this.text.el, this.diff.el, this.still, this.ask.el);
    this.el.append(this.head.el, this.notice.el, this.conflicts.el, this.body);
    this.el.hidden = true;
    addEventListener('keydown', (event) => this.key(event));
    addEventListener('focus', () => this.takeKeyboard());
  }

  /**
   * The first file takes longest: fonts load, and the editor meets the browser. A page that still waits for its file shows
   * one to nobody.
   */
  rehearse(): void {
    // A real file is already there, and the sample must not replace it.
    if (this.file) return;
    const nothing = { path: '', name: 'a.ts', relative: '', dir: '', size: '', limit: '', branch: '', agents: [] };
    const sample: PaneFile = {
      ...{ ...nothing, kind: 'text', mode: 'file', fontSize: FONT_SIZES.usual, keepPosition: false, editable: false },
      text: 'const sample = (line: number): string => `text ${line}`; // 0\n'.repeat(80),
    };
    // Hidden by visibility and not by the hidden attribute, because the browser lays out only what
    // takes up room.
    this.el.style.visibility = 'hidden';
    this.show(sample);
    const measure = () => this.text.view.coordsAtPos(0); // nothing else lays out a page that nobody sees
    measure();
    setTimeout(() => {
      // A real file may have come while the timer ran; then it stays, and only the visibility is
      // put back.
      if (this.file === sample) {
        measure(); // the fonts are there now
        this.text.drop();
        this.file = null;
        this.el.hidden = true;
      }
      this.el.style.visibility = '';
    }, REHEARSAL_MS);
  }

  private show(file: PaneFile): void {
    // With no file yet the path compared is undefined, so the first one counts as another.
    const another = file.path !== this.file?.path;
    const isText = file.kind === 'text';
    // A text that went from the disk under the person's hands stays as long as it is their only copy.
    const stays = !isText && !another && this.text.isDirty;
    // When the text view turns the file down, the window is asked for its text, and the head, the
    // mode and this.file stay as they were.
    if (isText && !this.text.show(file)) {
      post({ type: 'needText', path: file.path });
      return;
    }
    if (!isText && !stays) this.text.drop();
    // A notice, an open ask box and picked lines belong to the file before. This comes ahead of
    // offerDraft, whose notice would otherwise be hidden at once.
    if (another) {
      this.notice.hide();
      this.ask.close();
      this.ask.setPicked(null);
    }
    if (file.draft !== undefined) this.offerDraft();
    // A text that stays is still called text, so setMode keeps the editor in sight, while the head
    // gets the file as it was sent. setMode reads this.file, so it must be set before that call.
    this.file = stays ? { ...file, kind: 'text' } : file;
    this.el.hidden = false;
    // The sample has an empty path and stays invisible; a real file ends a rehearsal early.
    if (file.path) this.el.style.visibility = '';
    this.head.show(file);
    this.applyFontSize(file.fontSize);
    this.conflicts.show(file.conflicts ?? []);
    this.calls.setAgents(file.agents);
    // Not by hand, so the window is not told of a mode it has just sent. takeKeyboard comes after,
    // because it asks whether the text is in sight.
    this.setMode(file.mode, false);
    this.takeKeyboard();
  }

  /** What the person typed on their way back to the page: for the text, unless they were in a field, such as the search's. */
  private type(text: string): void {
    if (document.activeElement?.matches('input, textarea')) document.execCommand('insertText', false, text);
    else if (!this.text.el.hidden) this.text.type(text);
  }

  /** The editor of this text closed before it was saved. */
  private offerDraft(): void {
    const back = { label: t('Ver o do disco'), run: () => this.discard() };
    this.notice.show(t('Suas alterações ainda não foram salvas.'), back);
  }

  /** The window gave the page the keyboard: the text has it, unless something else in the page does. */
  private takeKeyboard(): void {
    const isFree = document.hasFocus() && document.activeElement === document.body;
    if (isFree && !this.text.el.hidden) this.text.view.focus();
  }

  private setMode(wanted: 'file' | 'diff', byHand: boolean): void {
    const { file } = this;
    if (!file) return;
    // A file without a diff falls back to its text, whatever was wanted.
    const mode = file.diff ? wanted : 'file';
    const changed = mode !== this.mode;
    this.mode = mode;
    const isText = file.kind === 'text';
    if (mode === 'diff' && file.diff) this.showDiff(file);
    const binary = mode === 'diff' && file.diff?.binary === true;
    this.diff.el.hidden = mode !== 'diff' || binary;
    this.text.el.hidden = mode === 'diff' || !isText;
    // One of the three parts is in sight. A diff that can be shown hides the other two, a binary
    // diff leaves the still, and in file mode a text shows the editor and anything else the still.
    this.still.hidden = !binary && (mode === 'diff' || isText);
    if (!this.still.hidden) {
      // The still of a text whose diff is binary is drawn as for a binary file.
      this.still.replaceChildren(still(binary && isText ? { ...file, kind: 'binary' } : file));
    }
    this.head.showMode(mode);
    // Picked lines count in the view they were picked in and mean nothing in the other.
    if (changed) this.ask.setPicked(null);
    if (byHand) post({ type: 'mode', diff: mode === 'diff' });
  }

  private showDiff(file: PaneFile): void {
    // An empty text is kept as it is; only one that was not sent is taken from the editor.
    const text = file.text ?? (file.kind === 'text' ? this.text.view.state.doc.toString() : '');
    this.diff.show(file, file.diff!, text);
  }

  private goTo(number: number): void {
    // The editor must be in sight before it can go to the line.
    this.setMode('file', false);
    this.text.goTo(number);
  }

  private setFontSize(wanted: number): void {
    // The head adds its step without a check, so the limits are applied here.
    const size = Math.min(FONT_SIZES.most, Math.max(FONT_SIZES.least, wanted));
    this.applyFontSize(size);
    this.head.showFontSize(size);
    post({ type: 'fontSize', value: size });
  }

  private applyFontSize(size: number): void {
    if (size === this.fontSize) return;
    this.fontSize = size;
    this.el.style.setProperty('--code-size', `${size}px`);
    // The editors measure their lines themselves and do not notice a changed style property, so
    // both are asked to measure again.
    this.text.view.requestMeasure();
    this.diff.view.requestMeasure();
  }

  private changed(missing: boolean): void {
    const { edit } = this.text;
    this.head.saves(false);
    edit?.refused();
    // The button keeps the edit that was open when the notice came.
    const over = { label: t('Salvar por cima'), run: () => edit?.save(true) };
    if (missing) this.notice.show(t('O arquivo não está mais no disco.'), { ...over, label: t('Salvar de novo') });
    else
      this.notice.show(t('O arquivo mudou no disco.'), over, { label: t('Ver o do disco'), run: () => this.discard() });
  }

  /** The window sends what the disk has. An undo brings the edit back. */
  private discard(): void {
    const { edit } = this.text;
    if (!edit) return;
    this.notice.hide();
    this.text.giveUp();
    // The edit was read before giveUp, so its path is still at hand here.
    post({ type: 'needText', path: edit.path });
  }

  private key(event: KeyboardEvent): void {
    const { altKey, code, ctrlKey, key, metaKey, shiftKey } = event;
    // Alt is ruled out because AltGr can arrive as Ctrl with Alt, and would then save while a
    // character is typed.
    const control = (ctrlKey || metaKey) && !altKey && !shiftKey;
    const view = this.mode === 'diff' ? this.diff.view : this.text.view;
    if (control && code === 'KeyS') this.text.edit?.save();
    else if (control && code === 'KeyF' && this.still.hidden) openSearchPanel(view);
    else if (key === 'Escape' && !event.defaultPrevented && searchPanelOpen(view.state)) closeSearchPanel(view);
    else if (key === 'Escape' && !event.defaultPrevented && this.ask.isOpen) this.ask.close();
    else return;
    // Reached only by the keys above. Ctrl+S gets here even with nothing to save, so the browser's
    // own dialog stays shut. An Escape closes the search first and the ask box on the next press.
    event.preventDefault();
  }
}
