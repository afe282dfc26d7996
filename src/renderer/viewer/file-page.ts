// A file open in a page: beside its tree, where the page shows one file after the other, or in its own card. It holds what
// both need of the page, and is what the window asks about when something would close an unsaved edit.

import type { Target } from '../../shared/target.ts';
import { FONT_SIZES, type PaneFile, type ViewerMessage } from '../../shared/viewer.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { t } from '../base/i18n.ts';
import type { Toast } from '../ui/toasts.ts';
import { PaneEditing } from './pane-editing.ts';
import type { UnsavedPane } from './settle-unsaved.ts';
import { viewerFont } from './viewer-font.ts';
import type { ViewerPane } from './viewer-pane.ts';

/** What a file's page asks of its card. */
export interface FilePageHost extends EngineApi {
  /** The card's id. */
  readonly card: string;
  readonly target: Target;
  /** The open file; null before it is known. */
  readonly path: string | null;
  readonly fileName: string;
  readonly toast: Toast;
  /** Reads the file again, in place. */
  reload(): void;
  close(): void;
  quickLook(): void;
  /** The person used the card. */
  touched(): void;
  /** Ctrl and the wheel over the page; the point is one of the window. */
  zoom(deltaY: number, deltaMode: number, x: number, y: number): void;
  /** An edit began, or there is none any more. */
  dirtyChanged(dirty: boolean): void;
  focusChanged?(): void;
  /** A file of that folder was written. */
  saved?(folder: string): void;
  /** What only this card's page asks for. */
  heard?(message: ViewerMessage): void;
}

export class FilePage implements UnsavedPane {
  /** Every file that is open in this window. */
  static readonly all = new Set<FilePage>();
  readonly view: ViewerPane;
  readonly editing: PaneEditing;
  private readonly host: FilePageHost;

  constructor(view: ViewerPane, host: FilePageHost) {
    this.view = view;
    this.host = host;
    this.editing = new PaneEditing({
      request: (method, params) => host.request(method, params),
      get target() {
        return host.target;
      },
      get path() {
        return host.path;
      },
      get ready() {
        return view.isReady;
      },
      call: (fn, arg) => view.call(fn, arg),
      dirtyChanged: (dirty) => host.dirtyChanged(dirty),
      focusChanged: () => host.focusChanged?.(),
      saved: (folder) => host.saved?.(folder),
      reload: () => host.reload(),
    });
    view.onMessage = (message) => this.heard(message);
    view.onTouch = () => host.touched();
    view.onZoom = (...wheel) => host.zoom(...wheel);
    FilePage.all.add(this);
  }

  private heard(message: ViewerMessage): void {
    const { editing, host, view } = this;
    if (editing.message(message)) return;
    switch (message.type) {
      case 'ready':
        if (view.stats.readies === 1) break;
        editing.lost = editing.editsText = editing.dirty; // a page that comes again has lost everything
        host.reload();
        break;
      case 'needText':
        if (message.path !== host.path) break;
        editing.needText();
        host.reload();
        break;
      case 'close':
        return host.close();
      case 'quickLook':
        return host.quickLook();
      case 'fontSize':
        if (message.value >= FONT_SIZES.least && message.value <= FONT_SIZES.most) viewerFont.size = message.value;
    }
    host.heard?.(message);
  }

  /** Hands over what was read. A page that has no text yet gets the unsaved edit with it. */
  show(file: PaneFile): void {
    this.view.show(this.editing.showDraft(file));
    this.editing.lost = false;
  }

  // Unsaved edits.

  get card(): string {
    return this.host.card;
  }

  get isDirty(): boolean {
    return this.editing.dirty;
  }

  get fileName(): string {
    return this.host.fileName;
  }

  saveNow(): Promise<boolean> {
    return this.editing.saveNow();
  }

  discardEdits(): Promise<void> {
    return this.editing.discard();
  }

  failedToSave(): void {
    const { host } = this;
    host.touched();
    host.toast(t('Não salvei %@: veja o aviso no painel do arquivo. Nada foi fechado.', this.fileName), 'error');
  }

  /** An edit that nobody settled is there again when the file is next opened. */
  dispose(): void {
    FilePage.all.delete(this);
    this.editing.reset();
    this.view.dispose();
  }
}
