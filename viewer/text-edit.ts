// What a text's editor holds against what the disk has. A save is always about one certain text and the version that it
// began from, so nobody else's change is written over unseen.
import type { Text } from '@codemirror/state';
import type { FileVersion } from '../src/shared/files.ts';
import type { ViewerMessage } from '../src/shared/viewer.ts';

/** A long text takes its time on the way to the window; any other goes there with every key, since the page may end at once. */
const LONG = 100_000;
const DRAFT_MS = 1000;

export class TextEdit {
  readonly path: string;
  /** The version that the text on disk had when the edit began. */
  base: FileVersion | null;
  private readonly post: (message: ViewerMessage) => void;
  private now: Text;
  /** What the disk has; null when nobody knows it any more. */
  private saved: Text | null;
  /** What the person gave up for the disk's text, until an undo brings it back. */
  private left: { text: Text; base: FileVersion | null } | null = null;
  /** The disk's text is on its way. */
  givenUp = false;
  private sent: Text | null = null;
  private saveAgain = false;
  private told = false;
  private draftTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(path: string, text: Text, base: FileVersion | null, post: (message: ViewerMessage) => void) {
    this.path = path;
    this.now = this.saved = text;
    this.base = base;
    this.post = post;
  }

  get isDirty(): boolean {
    return this.saved === null || !this.now.eq(this.saved);
  }

  /** The person, or an undo, changed the text. */
  changed(text: Text): void {
    this.now = text;
    if (this.left?.text.eq(text)) {
      this.base = this.left.base;
      this.left = null;
    }
    this.tell();
    if (text.length < LONG) this.keepDraft();
    else this.draftTimer ??= setTimeout(() => this.keepDraft(), DRAFT_MS);
  }

  /** The disk has this text now, and the editor shows it. */
  read(text: Text, version: FileVersion | null): void {
    this.now = this.saved = text;
    this.base = version;
    if (this.left?.text.eq(text)) this.left = null;
    this.givenUp = false;
    this.tell();
  }

  giveUp(): void {
    this.dispose();
    this.refused();
    const left = { text: this.now, base: this.base };
    this.read(this.now, null);
    this.left = left;
    this.givenUp = true;
  }

  /** The window gave back an edit that this page had lost. `disk` is what the file holds, at `version`. */
  restore(draft: Text, base: FileVersion | null, disk: Text, version: FileVersion | null): void {
    this.now = draft;
    this.saved = base === version ? disk : null;
    this.base = base;
    this.told = true;
    this.tell(true);
  }

  /** Lets the window keep the edit, for the case that this page is lost. */
  keepDraft(): void {
    clearTimeout(this.draftTimer);
    this.draftTimer = undefined;
    if (this.isDirty) this.post({ type: 'draft', ...this.text(this.now) });
  }

  save(force = false): void {
    if (this.sent) this.saveAgain = true;
    else if (!this.isDirty && !force) this.tell(true);
    else {
      this.sent = this.now;
      this.post({ type: 'save', ...this.text(this.now), ...(force && { force }) });
    }
  }

  /** The text that was sent is on the disk. What was typed since is not. */
  written(version: FileVersion): void {
    if (!this.sent) return;
    this.saved = this.sent;
    this.base = version;
    this.sent = null;
    this.tell(true);
    const again = this.saveAgain && this.isDirty;
    this.saveAgain = false;
    if (again) this.save();
  }

  refused(): void {
    this.sent = null;
    this.saveAgain = false;
  }

  dispose(): void {
    clearTimeout(this.draftTimer);
    this.draftTimer = undefined;
  }

  private text(text: Text) {
    return { path: this.path, text: text.toString(), base: this.base };
  }

  private tell(always = false): void {
    const { isDirty, path } = this;
    if (isDirty === this.told && !always) return;
    this.told = isDirty;
    this.post({ type: 'dirty', path, dirty: isDirty });
  }
}
