// An unsaved edit as the engine keeps it. It is there again when the file is next opened, whatever closed its editor.

import type { FileDraft } from '../../shared/files.ts';
import { report } from '../../shared/report.ts';
import type { Target } from '../../shared/target.ts';
import type { EditedText } from '../../shared/viewer.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { has } from '../base/features.ts';

/** The person types on meanwhile. */
const PAUSE_MS = 300;
/** Without its engine the window asks again. */
const AGAIN_MS = 2000;

interface Edit extends EditedText {
  readonly target: Target;
}

/** Those that editors of this window hold: no other editor of the file takes them up. */
const held = new Set<string>();
/** What the engine has not confirmed yet. */
const unsent = new Map<string, Edit>();

async function send(api: EngineApi, id: string): Promise<void> {
  const edit = unsent.get(id);
  if (!edit) return;
  const reply = has('files.drafts') ? await api.request('files.keepDraft', { id, ...edit }) : { ok: null };
  if (unsent.get(id) !== edit) return; // there is a newer text, or none any more
  if ('err' in reply && (reply.err.code === 'lost' || reply.err.code === 'timeout')) {
    setTimeout(() => void send(api, id).catch(report), AGAIN_MS);
  } else unsent.delete(id);
}

export class KeptDraft {
  private readonly api: EngineApi;
  private id: string = crypto.randomUUID();
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(api: EngineApi) {
    this.api = api;
  }

  /** Takes over the latest edit that no editor holds any more. */
  takeUp(drafts: readonly FileDraft[]): FileDraft | null {
    const left = drafts.find(({ id }) => !held.has(id));
    if (!left) return null;
    this.id = left.id;
    held.add(this.id);
    return left;
  }

  keep(edit: Edit): void {
    held.add(this.id);
    unsent.set(this.id, edit);
    this.timer ??= setTimeout(() => this.send(), PAUSE_MS);
  }

  private send(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    void send(this.api, this.id).catch(report);
  }

  /** The edit is on the disk, or was given up. */
  async drop(): Promise<void> {
    const { id } = this;
    if (!held.has(id)) return;
    unsent.delete(id);
    this.leave();
    if (has('files.drafts')) await this.api.request('files.dropDraft', { id });
  }

  /** Its editor closes: whoever opens the file next takes the edit up. */
  leave(): void {
    this.send();
    held.delete(this.id);
    this.id = crypto.randomUUID();
  }
}
