// The text of a file card, edited in the card: the file pane's page on the engine's own copy of the file.

import type { FilesChanged } from '../../shared/files.ts';
import { report } from '../../shared/report.ts';
import { LOCAL } from '../../shared/target.ts';
import { fieldsOf } from '../../shared/validate.ts';
import type { FileInfo } from '../../shared/workspace.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { has } from '../base/features.ts';
import type { Toast } from '../ui/toasts.ts';
import { FilePage, type FilePageHost } from '../viewer/file-page.ts';
import { readContent, shownContent, unread } from '../viewer/shown-content.ts';
import { ViewerPane } from '../viewer/viewer-pane.ts';
import type { FileCard } from './card.ts';

export interface TextEditorHost extends EngineApi {
  readonly toast: Toast;
  /** The person used the card. */
  touched(card: FileCard): void;
  /** Ctrl and the wheel over the page; the point is one of the window. */
  zoom(card: FileCard, deltaY: number, deltaMode: number, x: number, y: number): void;
  quickLook(card: FileCard): void;
  /** The card shows its file again. */
  close(card: FileCard): void;
}

export class TextEditor {
  /** Those that the cards of this window show now. */
  static readonly all = new Set<TextEditor>();
  readonly page: FilePage;
  private readonly card: FileCard;
  private readonly host: TextEditorHost;
  private path: string | null = null;
  private asset: string | null;
  private readings = 0;
  private watch: string | null = null;
  private disposed = false;

  constructor(card: FileCard, host: TextEditorHost) {
    this.card = card;
    this.host = host;
    this.asset = card.file.asset;
    this.page = new FilePage(new ViewerPane(true), this.pageHost());
    TextEditor.all.add(this);
    this.read(false);
  }

  private pageHost(): FilePageHost {
    const { card, host } = this;
    const path = () => this.path;
    return {
      card: card.id,
      request: host.request,
      toast: host.toast,
      target: LOCAL,
      get path() {
        return path();
      },
      get fileName() {
        return card.file.name;
      },
      reload: () => this.read(true),
      close: () => host.close(card),
      quickLook: () => host.quickLook(card),
      touched: () => host.touched(card),
      zoom: (...wheel) => host.zoom(card, ...wheel),
      dirtyChanged: (dirty) => card.setUnsaved(dirty),
    };
  }

  // Reading.

  /** The card's record changed: the engine may have made its copy only now. */
  follow({ asset }: FileInfo): void {
    if (asset === this.asset) return;
    this.asset = asset;
    this.release();
    if (!this.page.isDirty) this.read(true);
  }

  /** `keep`: the text stays where it is scrolled to. */
  private read(keep: boolean): void {
    void this.readNow(keep).catch(report);
  }

  private async readNow(keepPosition: boolean): Promise<void> {
    const { card, host, page } = this;
    const { editing } = page;
    const number = ++this.readings;
    const { id: node, workspaceId: workspace } = card;
    const place = await host.request('attachments.locate', { workspace, node });
    const { path } = fieldsOf('ok' in place ? place.ok : null);
    const known = typeof path === 'string' ? path : '';
    const content = 'err' in place ? unread(place.err.msg) : await readContent(host, LOCAL, known);
    if (number !== this.readings || this.disposed) return;
    this.path = known;
    const unchanged = editing.unchanged(content);
    if (!keepPosition || !unchanged) {
      editing.read(content, known);
      const { name } = card.file;
      const shown = await shownContent(content, known, unchanged);
      if (number !== this.readings || this.disposed) return;
      const plain = { name, relative: name, dir: '', mode: 'file', agents: [], branch: '' } as const;
      page.show({ ...shown, ...plain, keepPosition });
    }
    if (this.watch === null && known) await this.follows(known);
  }

  // Changes by other programs.

  private async follows(file: string): Promise<void> {
    if (!has('files.watch')) return;
    const reply = await this.host.request('files.watch', { target: LOCAL, folders: [], file });
    const { watch } = fieldsOf('ok' in reply ? reply.ok : null);
    if (typeof watch !== 'string') return;
    this.release();
    this.watch = watch;
    if (this.disposed) this.release();
  }

  private release(): void {
    if (this.watch !== null) void this.host.request('files.unwatch', { watch: this.watch });
    this.watch = null;
  }

  /** False when it is about another watch. */
  watchEvent({ file, watch }: FilesChanged): boolean {
    if (watch !== this.watch) return false;
    const { dirty, version } = this.page.editing;
    const same = file !== undefined && ('missing' in file ? version === null : file.version === version);
    if (file && !same && !dirty) this.read(true);
    return true;
  }

  /** The link to the engine came back, and the watch went with the old one. */
  engineChanged(): void {
    this.watch = null;
    if (!this.page.isDirty) this.read(true);
    else if (this.path) void this.follows(this.path).catch(report);
  }

  focus(): void {
    this.page.view.focus();
  }

  type(text: string): void {
    this.page.view.call('type', text);
  }

  dispose(): void {
    this.disposed = true;
    this.release();
    this.page.dispose();
    TextEditor.all.delete(this);
  }
}
