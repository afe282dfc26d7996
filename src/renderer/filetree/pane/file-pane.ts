// The file beside a tree: opening and closing it, and settling its edits. The page is made once and shows one file after the
// other.

import type { FileTree } from '../../../shared/card-specs.ts';
import type { Disposer } from '../../../shared/disposers.ts';
import { FilePath } from '../../../shared/file-paths.ts';
import type { VersionNow } from '../../../shared/files.ts';
import { report } from '../../../shared/report.ts';
import type { Frame } from '../../../shared/workspace.ts';
import { listen } from '../../ui/element.ts';
import { FilePage } from '../../viewer/file-page.ts';
import { settleUnsaved } from '../../viewer/settle-unsaved.ts';
import { takePane, warmPane } from '../../viewer/warm-pane.ts';
import type { FileTreeCard } from '../card.ts';
import type { OpenFile } from './open-file.ts';
import { PaneColumns } from './pane-columns.ts';
import { paneHost } from './pane-host.ts';
import { PaneReading } from './pane-reading.ts';

export class FilePane implements OpenFile {
  readonly columns: PaneColumns;
  readonly reading: PaneReading;
  page: FilePage | null = null;
  path = '';
  private readonly card: FileTreeCard;
  /** The file has another path now, and the page still edits it under the old one. */
  private following = false;
  /** The file is read once its page has come into sight. */
  private unread = false;
  /** Those that the page offers, as a text. */
  private agents = '';
  /** The record from elsewhere that would have closed an unsaved edit. */
  private refused: FileTree | undefined;
  /** The keyboard was last in the file, not in the tree. */
  private wasIn = false;
  /** Takes the view back to where it was before the pane opened. */
  private goBack: (() => void) | undefined;

  constructor(card: FileTreeCard) {
    this.card = card;
    this.columns = new PaneColumns(card);
    this.reading = new PaneReading(card, this);
  }

  // The card.

  wire(): Disposer[] {
    const { card, columns } = this;
    const warm = () => {
      if (!this.page && !card.disposed) warmPane(card.content);
    };
    return [
      columns.wire(),
      listen(card.column, 'focusin', () => (this.wasIn = false)),
      listen(card.rows.el, 'pointerenter', () => requestIdleCallback(warm, { timeout: 300 })),
      card.listing.applied.on(({ folders, git }) => this.reading.listed(folders, git)),
    ];
  }

  /**
   * The card's record came from elsewhere: from another window, from the last start, or from another machine. Answers the
   * card's new frame when that closed the file.
   */
  follow(next: FileTree, before: FileTree): Frame | undefined {
    const { openFile, showsDiff } = next;
    const same = this.page !== null && openFile === this.path;
    if (!same && this.isDirty) this.insist({ ...next, openFile: this.path, showsDiff: before.showsDiff });
    else if (openFile === null) return this.shut(false);
    else if (!same) this.show(openFile, showsDiff, false);
    else if (showsDiff !== before.showsDiff) this.reading.again();
    return undefined;
  }

  /** Nobody closes an unsaved edit from elsewhere: the card goes on with this record, and says so once. */
  insist(spec: FileTree): void {
    const { card } = this;
    card.model.spec = spec;
    if (this.refused === card.node.fileTree) return;
    this.refused = card.node.fileTree;
    card.save();
  }

  /** Whom the page offers, when that changed: a cable came or went, or a terminal has another name. */
  showAgents(): void {
    if (!this.page) return;
    const { host, id } = this.card;
    const agents = host.askable(id);
    const mark = JSON.stringify(agents);
    if (mark === this.agents) return;
    this.agents = mark;
    this.page.view.call('setAgents', agents);
  }

  /** An edit began, or there is none any more. */
  dirtyChanged(dirty: boolean): void {
    const { card } = this;
    if (card.disposed) return;
    card.setUnsaved(dirty);
    card.rows.render();
    card.poll.editingChanged();
    if (dirty) return;
    queueMicrotask(() => {
      if (!this.page || this.isDirty) return;
      if (this.following) this.followNow();
      else this.reading.edited();
    });
  }

  // Opening and closing.

  /** Asks first when another file holds an unsaved edit. */
  async open(path: string, diff = false): Promise<void> {
    const another = path !== this.path;
    if (another && this.isDirty && !(await this.settle())) return;
    if (!this.card.disposed) this.show(path, diff, true);
  }

  private show(path: string, showsDiff: boolean, byHand: boolean): void {
    const { card, columns } = this;
    const another = path !== this.path;
    let frame: Frame | undefined;
    if (!this.page) {
      this.begin(!byHand);
      if (byHand) frame = columns.widen();
      this.goBack = byHand ? card.host.bringIn(card.id) : undefined;
    }
    const { openFile, showsDiff: showed } = card.spec;
    this.path = path;
    card.openFile = this;
    card.model.spec = { ...card.spec, openFile: path, showsDiff };
    if (another) {
      this.forget();
      const { view } = this.page!;
      if (view.isReady) view.call('leaving', { name: FilePath.name(path) });
    }
    this.unread = !byHand && !this.page!.view.isReady;
    // before anything else is asked of the engine: the person waits for it
    if (!this.unread) {
      if (!another && showed !== showsDiff) this.reading.again();
      else this.reading.now(!another);
    }
    if (byHand && (frame || openFile !== path || showed !== showsDiff)) card.save(frame);
    columns.layout();
    if (this.unread) card.watch.sync();
  }

  /** `lazy`: the last start left it open, perhaps far out of sight. */
  private begin(lazy: boolean): void {
    this.page = new FilePage(takePane(this.card.content, lazy), paneHost(this.card, this));
  }

  /** Nothing that was known of the last file holds. */
  private forget(): void {
    this.following = false;
    this.reading.forget();
    this.page?.editing.reset();
  }

  async closeByHand(): Promise<void> {
    if (!this.isDirty || (await this.settle())) this.shut(true);
  }

  close(): void {
    this.shut(true);
  }

  private shut(save: boolean): Frame | undefined {
    const { card, columns, page } = this;
    if (!page) return undefined;
    const hadKeyboard = page.view.hasKeyboard;
    this.page = null;
    this.wasIn = false;
    page.dispose();
    this.forget();
    this.path = this.agents = '';
    card.openFile = null;
    card.model.spec = { ...card.spec, openFile: null, showsDiff: false };
    const frame = columns.narrow();
    if (save) card.save(frame);
    columns.layout();
    this.goBack?.();
    card.poll.editingChanged();
    card.watch.sync();
    if (hadKeyboard) card.focusContent();
    return frame;
  }

  dispose(): void {
    this.page?.dispose();
    this.page = null;
  }

  // What the card hears of the file.

  versionNow(now: VersionNow): void {
    const { card, page } = this;
    if (!page?.editing.editsText) return;
    const { editing } = page;
    if ('missing' in now ? editing.version === null : now.version === editing.version) return;
    card.stats.outsideLoads++;
    this.reading.soon();
  }

  // Unsaved edits.

  get isHeavy(): boolean {
    return this.reading.isHeavy;
  }

  get editsText(): boolean {
    return this.page?.editing.editsText === true;
  }

  get isDirty(): boolean {
    return this.page?.isDirty === true;
  }

  get hasKeyboard(): boolean {
    return this.page?.editing.focused === true;
  }

  focusChanged(): void {
    this.wasIn ||= this.hasKeyboard;
    this.card.poll.editingChanged();
  }

  /** False when the person was not in the file. */
  goOn(): boolean {
    if (this.wasIn) this.page?.view.focus();
    return this.wasIn;
  }

  type(text: string): void {
    if (this.wasIn) this.page?.view.call('type', text);
  }

  get fileName(): string {
    return this.path && FilePath.name(this.path);
  }

  settle(): Promise<boolean> {
    return settleUnsaved(this.page ? [this.page] : []);
  }

  /** An unsaved edit stays in the page as it is, and is saved under the new path. */
  movedTo(path: string): void {
    const { card } = this;
    this.path = path;
    card.change({ openFile: path });
    this.following = true;
    if (this.isDirty) void this.settle().catch(report);
    else this.followNow();
  }

  /** The page still edits the text under the path that it had: nothing else may show. */
  get keepsOldPath(): boolean {
    return this.following && this.isDirty;
  }

  private followNow(): void {
    this.forget();
    this.card.poll.editingChanged();
    this.card.watch.sync();
    this.reading.now(true);
  }

  // What its page tells.

  /** It has no text any more. */
  reload(): void {
    this.following = this.unread = false;
    this.reading.now(true);
  }

  /** The page of a card that came into sight can show its file now. */
  pageReady(): void {
    if (this.unread) this.reading.now(false);
    this.unread = false;
  }
}
