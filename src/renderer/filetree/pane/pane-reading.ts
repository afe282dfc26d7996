// When the file beside a tree is read, and what was last read of it. Every reading has a number: only the newest one shows.

import type { Entry, ViewerContent } from '../../../shared/files.ts';
import { report } from '../../../shared/report.ts';
import { readContent } from '../../viewer/shown-content.ts';
import type { FileTreeCard } from '../card.ts';
import type { ConflictMark } from './conflicts.ts';
import type { FilePane } from './file-pane.ts';
import { gitKey, paneFile, readGit } from './pane-file.ts';

/** So long the reading that began with a press counts: a double click takes up to half a second. */
const EARLY_MS = 700;
/** A press is no promise: what would take long is read only when it is wanted. */
const EARLY_BYTES = 512 * 1024;

const isHeavy = ({ kind }: ViewerContent): boolean => kind === 'binary' || kind === 'toobig';

export class PaneReading {
  isHeavy = false;
  conflicts: readonly ConflictMark[] = [];
  private readonly card: FileTreeCard;
  private readonly pane: FilePane;
  private count = 0;
  /** How the file looked in its folder, and in git, when it was last shown. */
  private stamp: string | null = null;
  private gitKey: string | null = null;
  private failed = false;
  private early: { readonly path: string; readonly at: number; readonly content: Promise<ViewerContent> } | null = null;
  /** Something changed while an edit was unsaved. */
  private isDue = false;

  constructor(card: FileTreeCard, pane: FilePane) {
    this.card = card;
    this.pane = pane;
  }

  /** The person presses on a file, and may be about to open it: it is read while the finger is still down. */
  expect({ path, size }: Entry): void {
    if (path === this.pane.path || this.earlyOf(path) || size > EARLY_BYTES) return;
    const content = readContent(this.card.host, this.card.spec.target, path);
    content.catch(() => {}); // told when the file is opened
    this.early = { path, at: performance.now(), content };
  }

  private earlyOf(path: string): Promise<ViewerContent> | null {
    const { early } = this;
    return early?.path === path && performance.now() - early.at < EARLY_MS ? early.content : null;
  }

  private content(path: string): Promise<ViewerContent> {
    const { host, spec } = this.card;
    const early = this.earlyOf(path);
    this.early = null;
    return early ?? readContent(host, spec.target, path);
  }

  /** Nothing that was read holds, nor what is being read. */
  forget(): void {
    this.count++;
    this.stamp = this.gitKey = null;
    this.isHeavy = this.failed = this.isDue = false;
    this.conflicts = [];
  }

  /** The file shows again, even when nothing changed. */
  again(): void {
    this.gitKey = null;
    this.now(true);
  }

  /** `keep`: the same file, which stays where it is scrolled to. */
  now(keep: boolean): void {
    void this.read(keep).catch(report);
  }

  /** An unsaved edit is never replaced, so reading waits for it. */
  soon(): void {
    if (this.pane.isDirty) this.isDue = true;
    else this.now(true);
  }

  /** The edit is no longer unsaved. */
  edited(): void {
    if (this.isDue) this.now(true);
  }

  private async read(keepPosition: boolean): Promise<void> {
    const { card, pane } = this;
    const { page, path } = pane;
    if (!page || pane.keepsOldPath) return;
    const { editing } = page;
    const number = ++this.count;
    const isLate = () => number !== this.count || page !== pane.page || path !== pane.path;
    this.isDue = false;
    const content = await this.content(path);
    if (isLate()) return;
    const { model } = card;
    const key = gitKey(model.git, model.repoPath(path));
    const unchanged = editing.unchanged(content);
    const stamp = this.stampNow;
    if (keepPosition && unchanged && key !== null && key === this.gitKey) {
      this.stamp = stamp;
      return;
    }
    const git = await readGit(card, path, content);
    if (isLate()) return;
    editing.read(content, path);
    card.poll.editingChanged();
    this.conflicts = git.conflicts;
    this.isHeavy = isHeavy(content);
    this.failed = content.kind === 'error';
    this.stamp = stamp;
    this.gitKey = key;
    const file = await paneFile(card, { path, content, git, keepPosition, unchanged });
    if (isLate()) return;
    page.show(file);
    card.watch.sync(); // only now: it keeps the engine busy while the person waits
  }

  /** The file's row, as its folder was last listed. */
  private get stampNow(): string | null {
    const entry = this.card.model.items.get(this.pane.path)?.entry;
    return entry ? `${entry.size}-${entry.modified ?? 0}` : null;
  }

  /** New listings are on screen. */
  listed(folders: ReadonlySet<string>, git: boolean): void {
    const { model } = this.card;
    const { page, path } = this.pane;
    if (!page) return;
    const written = folders.has(model.folderOf(path)) && this.stamp !== null && this.stampNow !== this.stamp;
    const committed = git && gitKey(model.git, model.repoPath(path)) !== this.gitKey;
    if (written || committed) this.soon();
  }

  /** Who answers for the file is there again: what could not be read is read now. */
  retry(): void {
    if (this.pane.page && this.failed) this.soon();
  }
}
