// The file beside a tree: opening and closing it, and settling its edits. The page is made once and shows one file after the
// other.

import type { FileTree } from '../../../shared/card-specs.ts';
import type { Disposer } from '../../../shared/disposers.ts';
import { FilePath } from '../../../shared/file-paths.ts';
import type { VersionNow } from '../../../shared/files.ts';
import { report } from '../../../shared/report.ts';
import type { Frame } from '../../../shared/workspace.ts';
import { t } from '../../base/i18n.ts';
import { listen } from '../../ui/element.ts';
import { PaneEditing } from '../../viewer/pane-editing.ts';
import { settleUnsaved, type UnsavedPane } from '../../viewer/settle-unsaved.ts';
import type { ViewerPane } from '../../viewer/viewer-pane.ts';
import { takePane, warmPane } from '../../viewer/warm-pane.ts';
import type { FileTreeCard } from '../card.ts';
import { lookFiles } from '../look-files.ts';
import type { OpenFile } from './open-file.ts';
import { PaneColumns } from './pane-columns.ts';
import { editingHost } from './pane-editing-host.ts';
import { heardFromPage } from './pane-messages.ts';
import { PaneReading } from './pane-reading.ts';

export class FilePane implements OpenFile, UnsavedPane {
  readonly columns: PaneColumns;
  readonly editing: PaneEditing;
  readonly reading: PaneReading;
  view: ViewerPane | null = null;
  path = '';
  private readonly card: FileTreeCard;
  /** The file has another path now, and the page still edits it under the old one. */
  private following = false;
  /** The file is read once its page has come into sight. */
  private unread = false;
  /** Those that the page offers, as a text. */
  private agents = '';
  /** Takes the view back to where it was before the pane opened. */
  private goBack: (() => void) | undefined;

  constructor(card: FileTreeCard) {
    this.card = card;
    this.columns = new PaneColumns(card);
    this.editing = new PaneEditing(editingHost(card, this));
    this.reading = new PaneReading(card, this);
  }

  // The card.

  wire(): Disposer[] {
    const { card, columns } = this;
    card.actions.openFile = ({ entry }, diff) => void this.open(entry.path, diff).catch(report);
    card.actions.expectFile = ({ entry }) => this.reading.expect(entry);
    card.actions.quickLook = (refs) =>
      void lookFiles(card, refs).then((files) => files.length > 0 && card.host.quickLook(files), report);
    const warm = () => {
      if (!this.view && !card.disposed) warmPane(card.content);
    };
    return [
      columns.wire(),
      listen(card.rows.el, 'pointerenter', () => requestIdleCallback(warm, { timeout: 300 })),
      card.listing.applied.on(({ folders, git }) => this.reading.listed(folders, git)),
    ];
  }

  /** The card's record came from elsewhere: from another window, or from the last start. */
  follow({ openFile, showsDiff }: FileTree, before: FileTree): void {
    const same = this.view !== null && openFile === this.path;
    if (openFile === null) this.shut(false);
    else if (!same) this.show(openFile, showsDiff, false);
    else if (showsDiff !== before.showsDiff) this.reading.again();
  }

  /** Whom the page offers, when that changed: a cable came or went, or a terminal has another name. */
  showAgents(): void {
    if (!this.view) return;
    const { host, id } = this.card;
    const agents = host.agents(id);
    const mark = JSON.stringify(agents);
    if (mark === this.agents) return;
    this.agents = mark;
    this.view.call('setAgents', agents);
  }

  /** An edit began, or there is none any more. */
  dirtyChanged(dirty: boolean): void {
    const { card } = this;
    card.setUnsaved(dirty);
    card.rows.render();
    card.poll.editingChanged();
    if (dirty) return;
    queueMicrotask(() => {
      if (!this.view || this.isDirty) return;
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
    if (!this.view) {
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
      if (this.view?.isReady) this.view.call('leaving', { name: FilePath.name(path) });
    }
    this.unread = !byHand && !this.view!.isReady;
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
    const { card } = this;
    const view = takePane(card.content, lazy);
    const touched = () => card.host.touched(card.id);
    this.view = view;
    view.onMessage = (message) => void heardFromPage(card, this, message).catch(report);
    view.onTouch = touched;
    view.onZoom = (...wheel) => card.host.zoom(card.id, ...wheel);
  }

  /** Nothing that was known of the last file holds. */
  private forget(): void {
    this.following = false;
    this.reading.forget();
    this.editing.reset();
  }

  async closeByHand(): Promise<void> {
    if (!this.isDirty || (await this.settle())) this.shut(true);
  }

  close(): void {
    this.shut(true);
  }

  /** Unsaved edits go with it. */
  private shut(save: boolean): void {
    const { card, columns, view } = this;
    if (!view) return;
    const hadKeyboard = view.hasKeyboard;
    this.view = null;
    view.dispose();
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
  }

  dispose(): void {
    this.view?.dispose();
    this.view = null;
  }

  // What the card hears of the file.

  versionNow(now: VersionNow): void {
    const { card, editing } = this;
    if (!this.view || !editing.editsText) return;
    if ('missing' in now ? editing.version === null : now.version === editing.version) return;
    card.stats.outsideLoads++;
    this.reading.soon();
  }

  // Unsaved edits.

  get isHeavy(): boolean {
    return this.reading.isHeavy;
  }

  get editsText(): boolean {
    return this.editing.editsText;
  }

  get isDirty(): boolean {
    return this.view !== null && this.editing.dirty;
  }

  get hasKeyboard(): boolean {
    return this.editing.focused;
  }

  get fileName(): string {
    return this.path && FilePath.name(this.path);
  }

  settle(): Promise<boolean> {
    return settleUnsaved([this]);
  }

  saveNow(): Promise<boolean> {
    return this.editing.saveNow();
  }

  discardEdits(): void {
    this.editing.discard();
  }

  failedToSave(): void {
    const { host, id } = this.card;
    host.touched(id);
    host.toast(t('Não salvei %@: veja o aviso no painel do arquivo. Nada foi fechado.', this.fileName), 'error');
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

  /** A page that comes again has lost everything. */
  pageReady({ stats }: ViewerPane): void {
    const { editing } = this;
    const again = stats.readies > 1;
    if (again) {
      this.following = false;
      editing.lost = editing.editsText = editing.dirty;
    }
    if (again || this.unread) this.reading.now(again);
    this.unread = false;
  }

  pageNeedsText(): void {
    this.following = false;
    this.editing.needText();
    this.reading.now(true);
  }
}
