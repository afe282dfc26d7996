// The window's end of an edit in the file pane: it keeps what the page would lose with itself, here and in the engine, and
// writes the text when the page hands it over. Only the version that the edit began from may be written over.

import { FilePath } from '../../shared/file-paths.ts';
import { parseFileWritten, parseVersionNow, type TextFormat, type ViewerContent } from '../../shared/files.ts';
import type { ErrorRecord } from '../../shared/protocol.ts';
import { report } from '../../shared/report.ts';
import type { Target } from '../../shared/target.ts';
import type { EditedText, PaneFile, ViewerCalls, ViewerMessage } from '../../shared/viewer.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { editable } from './content-facts.ts';
import { KeptDraft } from './kept-draft.ts';

const SAVE_MS = 20_000;

export interface PaneEditingHost extends EngineApi {
  readonly target: Target;
  /** The open file. */
  readonly path: string | null;
  readonly ready: boolean;
  call<F extends 'save' | 'saved' | 'notSaved' | 'changed' | 'discard'>(fn: F, arg: ViewerCalls[F]): void;
  dirtyChanged(dirty: boolean): void;
  focusChanged(focused: boolean): void;
  /** A file of that folder was written. */
  saved(folder: string): void;
  /** Reads the file again, in place. */
  reload(): void;
}

export class PaneEditing {
  /** The page came anew and has no text yet. */
  lost = false;
  editsText = false;
  dirty = false;
  focused = false;
  findOpen = false;
  draft: EditedText | null = null;
  /** The version that the page holds. */
  version: string | null = null;
  readonly stats = { saves: 0, conflicts: 0, failures: 0 };
  private readonly host: PaneEditingHost;
  private readonly kept: KeptDraft;
  private format: TextFormat = {};
  /** The path under which the page knows its text: what it says of any other comes too late. */
  private pagePath: string | null = null;
  /** What the engine may have kept of this file has been taken up. */
  private hasDraft = false;
  private wrote = false;
  private waiting: ((written: boolean) => void)[] = [];

  constructor(host: PaneEditingHost) {
    this.host = host;
    this.kept = new KeptDraft(host);
  }

  /** False for what is not about editing. */
  message(message: ViewerMessage): boolean {
    switch (message.type) {
      case 'dirty':
        if (message.path === this.pagePath) this.heardDirty(message.dirty === true);
        return true;
      case 'draft':
        if (message.path === this.pagePath) this.keep(edited(message));
        return true;
      case 'save':
        if (message.path === this.pagePath) void this.write(edited(message), message.force === true).catch(report);
        return true;
      case 'focus':
        this.focused = message.focused === true;
        this.host.focusChanged(this.focused);
        return true;
      case 'find':
        this.findOpen = message.open === true;
        return true;
      default:
        return false;
    }
  }

  private keep(draft: EditedText): void {
    const { path, target } = this.host;
    this.draft = draft;
    if (path !== null) this.kept.keep({ ...draft, path, target });
  }

  private heardDirty(dirty: boolean): void {
    if (!dirty) this.forgetDraft().catch(report);
    this.setDirty(dirty);
    if (!dirty) this.answer(true);
    else if (this.wrote && this.waiting.length > 0) this.host.call('save', null); // something was typed meanwhile
    this.wrote = false;
  }

  private forgetDraft(): Promise<void> {
    this.draft = null;
    return this.kept.drop();
  }

  private setDirty(dirty: boolean): void {
    if (dirty === this.dirty) return;
    this.dirty = dirty;
    this.host.dirtyChanged(dirty);
  }

  // Reading.

  /** What the disk holds. An unsaved edit keeps the version and the format that it began from. */
  read(content: ViewerContent, path: string): void {
    if (this.dirty && path === this.pagePath) return;
    if (path !== this.pagePath) this.hasDraft = false;
    this.pagePath = path;
    this.editsText = editable(content);
    this.version = content.version ?? null;
    const { bom, encoding, eol } = content;
    this.format = { ...(encoding && { encoding }), ...(bom !== undefined && { bom }), ...(eol && { eol }) };
    if (this.hasDraft || (content.kind !== 'text' && content.kind !== 'missing')) return;
    this.hasDraft = true;
    this.takeUp(content, path);
  }

  /** An editor of this file closed, or died, before its edit was saved: the edit goes on here. */
  private takeUp({ drafts = [], text }: ViewerContent, path: string): void {
    const left = this.kept.takeUp(drafts);
    if (!left) return;
    if (left.text === text) return void this.kept.drop().catch(report);
    this.draft = { path, text: left.text, base: left.base };
    this.lost = true;
    this.setDirty(true);
  }

  /** The page has this very text. */
  unchanged({ kind, version }: ViewerContent): boolean {
    return this.editsText && !this.lost && kind === 'text' && version !== undefined && version === this.version;
  }

  /** The page has no editor for its text any more. */
  needText(): void {
    this.lost = true;
    if (this.dirty && !this.draft) this.setDirty(false);
  }

  /** Gives a page that came anew its edit back. */
  showDraft(file: PaneFile): PaneFile {
    const { draft, lost } = this;
    if (!lost || !draft) return file;
    const edit = { draft: draft.text, ...(draft.base !== null && { draftBase: draft.base }) };
    // the file has gone from the disk: the edit is all that is left of it
    return file.kind === 'missing'
      ? { ...file, ...edit, kind: 'text', text: '', editable: true }
      : { ...file, ...edit };
  }

  /** Another file, or none. An edit that nobody settled stays with the engine. */
  reset(): void {
    this.kept.leave();
    this.lost = this.editsText = this.findOpen = this.hasDraft = false;
    this.draft = this.version = this.pagePath = null;
    this.format = {};
    this.setDirty(false);
    this.answer(false);
  }

  // Saving.

  /** Answers whether the edit is on the disk. */
  saveNow(): Promise<boolean> {
    if (!this.dirty) return Promise.resolve(true);
    const { draft, host } = this;
    const written = new Promise<boolean>((settle) => {
      this.waiting.push(settle);
      setTimeout(() => settle(false), SAVE_MS);
    });
    if (host.ready && !this.lost) host.call('save', null);
    else if (draft) void this.writeDraft(draft).catch(report);
    else this.answer(false);
    return written;
  }

  private async writeDraft(draft: EditedText): Promise<void> {
    if (await this.write(draft, false)) this.heardDirty(false);
  }

  private async write({ base, text }: EditedText, force: boolean): Promise<boolean> {
    const { host, pagePath } = this;
    const { path, target } = host;
    if (path === null) return false;
    this.keep({ path, text, base });
    const params = { target, path, text, ...this.format, ...(base !== null && { base }), ...(force && { force }) };
    const reply = await host.request('files.write', params);
    const stays = pagePath === this.pagePath;
    if ('err' in reply) {
      if (stays) this.refused(reply.err);
      return false;
    }
    const { version } = parseFileWritten(reply.ok);
    this.stats.saves++;
    host.saved(FilePath.parent(path));
    if (!stays) return true;
    this.version = version;
    this.wrote = true;
    host.call('saved', { version }); // the page says what is unsaved now
    return true;
  }

  private refused(failure: ErrorRecord): void {
    if (failure.code === 'stale') {
      this.stats.conflicts++;
      const now = parseVersionNow(failure.current);
      this.host.call('changed', now && 'missing' in now ? { missing: true } : {});
    } else {
      this.stats.failures++;
      this.host.call('notSaved', { message: failure.msg });
    }
    this.answer(false);
  }

  private answer(written: boolean): void {
    const { waiting } = this;
    this.waiting = [];
    for (const settle of waiting) settle(written);
  }

  /** The edit goes, and the page shows what the disk has. */
  async discard(): Promise<void> {
    if (!this.dirty) return;
    const forgotten = this.forgetDraft();
    this.setDirty(false);
    if (this.host.ready && !this.lost) this.host.call('discard', null);
    else this.host.reload();
    await forgotten;
  }
}

/** The message comes from a page: only texts count. */
function edited({ base, path, text }: EditedText): EditedText {
  if (typeof text !== 'string') throw new TypeError('the page sent no text');
  return { path, text, base: typeof base === 'string' ? base : null };
}
