// What the window shows of a workspace: the engine's last confirmed state, plus the intents still on their way. An intent
// shows at once and is sent when the one before it has been answered:
//
//   ok: it stays | stale: checked against the engine's state, sent again | any other error: taken back
//
// Answers and patches carry revisions and may come in either order. A gap means that one was missed, so the whole
// workspace is read again. What a person has written is not taken back when the link is lost or the disk is full: it waits for
// the reload that follows, or for room. It is also sent until it arrives, however often the engine has moved on.

import {
  parseIntentResult,
  parseOpened,
  parsePatch,
  parseUndoState,
  type Arranged,
  type IntentResult,
  type UndoState,
} from '../../shared/answers.ts';
import { applyIntent } from '../../shared/apply-intent.ts';
import { nodeOf } from '../../shared/folders.ts';
import type { Intent, IntentOf } from '../../shared/intents.ts';
import { patchWorkspace } from '../../shared/patch-workspace.ts';
import { EngineError, type ErrorRecord } from '../../shared/protocol.ts';
import { provisionalIds, withEngineIds } from '../../shared/provisional.ts';
import { attempt, report } from '../../shared/report.ts';
import { stillMakesSense } from '../../shared/still-makes-sense.ts';
import { joined, originOf } from '../../shared/text-changes.ts';
import { ProtocolError } from '../../shared/validate.ts';
import type { Workspace } from '../../shared/workspace.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { isMerged, merged } from './merged-intents.ts';

export const MAX_STALE_RETRIES = 3;
/** Before a text is sent again that a full disk did not take. */
export const ROOM_MS = 3000;

/** Notes, texts of the board, and those in its shapes. */
export type WrittenIntent = IntentOf<'setNoteText' | 'setText' | 'setDrawing'>;

const WRITTEN: ReadonlySet<Intent['kind']> = new Set<WrittenIntent['kind']>(['setNoteText', 'setText', 'setDrawing']);
const NAMING: ReadonlySet<Intent['kind']> = new Set(['renameNode', 'renameGroup']);
const isWritten = (intent: Intent): boolean =>
  NAMING.has(intent.kind) || (WRITTEN.has(intent.kind) && 'text' in intent && intent.text !== undefined);

export type ChangeReason = 'optimistic' | 'patch' | 'refresh' | 'stale' | 'rollback' | 'confirmed';

export type Outcome =
  | {
      readonly status: 'ok';
      /** The ids of what the intent made: cards, or a cable, or a group. */
      readonly created: readonly string[];
      readonly arranged?: Arranged;
      /** The step that an `undo` or `redo` took. */
      readonly action?: string | null;
    }
  /** It no longer made sense when the engine had moved on. */
  | { readonly status: 'dropped' }
  | { readonly status: 'failed'; readonly error: ErrorRecord };

/** What the person has written and the engine has not taken yet. */
export interface Unsent {
  readonly intent: Intent;
  /** What a note may say below its new text: what it said when that was written, and what may have arrived of it since. */
  readonly on: readonly string[];
}

interface PendingIntent extends Unsent {
  intent: Intent;
  /** How many stale answers it was sent again after. */
  tries: number;
  /** The person knows that there was no room for it. */
  isFullTold: boolean;
  /** Those who wait for its outcome. */
  readonly done: ((outcome: Outcome) => void)[];
  /** "held": the link was lost, or the disk is full, and it waits for the next reload or for room. */
  state: 'queued' | 'sent' | 'held';
  /** The nodes before it was sent: what the engine makes is new beside them. */
  before: ReadonlySet<string>;
  /** The ids that the window gave to what it makes. */
  readonly provisional: Set<string>;
  on: readonly string[];
}

export type PatchOutcome = 'other' | 'old' | 'gap' | 'applied';

export class WorkspaceStore {
  readonly api: EngineApi;
  /** As the engine last confirmed it. */
  base: Workspace;
  /** The revision of `base`. */
  rev: number;
  /** What the screen shows. */
  view: Workspace;
  /** What Undo and Redo would do now. */
  undo: UndoState | null = null;
  readonly pending: PendingIntent[] = [];

  onChange: ((view: Workspace, reason: ChangeReason) => void) | null = null;
  /** An intent was refused, or (without one) a reload failed. */
  onError: ((error: ErrorRecord, intent: Intent | null) => void) | null = null;
  /** The disk has no room for what the person has written, which goes there as soon as it has. Told once for each text. */
  onFull: (() => void) | null = null;
  /** Completes an intent just before it is sent for the first time. */
  prepare: ((intent: Intent, base: Workspace) => Intent) | null = null;

  private sending = false;
  private reloading: Promise<void> | null = null;
  private room: ReturnType<typeof setTimeout> | undefined;
  /** The newest revision that the engine is known to have reached. */
  private newest: number;
  /** The engine's ids of things whose provisional ids a caller may still hold. */
  private readonly named = new Map<string, string>();

  constructor(api: EngineApi, workspace: Workspace, rev: number) {
    this.api = api;
    this.base = workspace;
    this.view = workspace;
    this.rev = rev;
    this.newest = rev;
  }

  static async open(api: EngineApi, id: string): Promise<WorkspaceStore> {
    const reply = await api.request('workspace.open', { id });
    if ('err' in reply) throw new EngineError(reply.err.code, reply.err.msg, reply.err.current);
    const { workspace, rev, undo } = parseOpened(reply.ok);
    const store = new WorkspaceStore(api, workspace, rev);
    if (undo) store.setUndo(undo);
    return store;
  }

  get id(): string {
    return this.base.id;
  }

  get busy(): boolean {
    return this.pending.length > 0;
  }

  /** What a person has written and the engine has not taken yet, oldest first. */
  get unsent(): Unsent[] {
    return this.pending.filter(({ intent }) => isWritten(intent)).map(({ intent, on }) => ({ intent, on }));
  }

  /** The engine has answered everything that was under way. */
  async answered(): Promise<void> {
    for (let last = this.pending.at(-1); last; last = this.pending.at(-1)) {
      const { done } = last;
      await new Promise((resolve) => done.push(resolve));
    }
  }

  /** Whether text of this note is still on its way. */
  notePending(node: string): boolean {
    return this.pending.some(({ intent }) => intent.kind === 'setNoteText' && intent.node === node);
  }

  setUndo(raw: unknown): boolean {
    let state: UndoState;
    try {
      state = parseUndoState(raw);
    } catch (error) {
      return unreadable(error, false);
    }
    if (state.workspace.toLowerCase() !== this.id.toLowerCase()) return false;
    if (this.undo && state.rev < this.undo.rev) return false;
    this.undo = state;
    return true;
  }

  /** Never rejects. `on`: as in `Unsent`. */
  intent(given: Intent, on: readonly string[] = []): Promise<Outcome> {
    return new Promise((done) => {
      const intent = withEngineIds(given, this.named);
      const waiting = this.mergeable(intent, on);
      if (waiting) {
        waiting.intent = merged(waiting.intent, intent);
        waiting.done.push(done);
        this.recompute('optimistic');
        return;
      }
      const entry: PendingIntent = {
        intent,
        tries: 0,
        isFullTold: false,
        done: [done],
        state: 'queued',
        before: new Set(),
        provisional: new Set(),
        on,
      };
      this.pending.push(entry);
      this.show(this.overlay(this.view, entry), 'optimistic');
      void this.pump();
    });
  }

  /** Throws a `ProtocolError` when the patch does not read. */
  applyPatch(raw: unknown): PatchOutcome {
    const patch = parsePatch(raw);
    if (patch.id !== this.id) return 'other';
    if (patch.rev <= this.rev) return 'old';
    this.newest = Math.max(this.newest, patch.rev);
    if (patch.rev > this.rev + 1) {
      this.reload().catch(report);
      return 'gap';
    }
    const groups = new Set([...Object.keys(this.base.groups), ...this.base.nodes.map((node) => node.group)]);
    this.base = patchWorkspace(this.base, patch);
    this.rev = patch.rev;
    this.recompute('patch');
    const nameMissing = !patch.groups && patch.nodes.some(({ group }) => group !== null && !groups.has(group));
    if (nameMissing) this.reload().catch(report);
    return 'applied';
  }

  /** `force` takes the engine's state even when its revision is lower: after a reconnection it may be another engine. */
  reload(force = false): Promise<void> {
    this.reloading ??= this.readAgain(force).finally(() => {
      this.reloading = null;
    });
    return this.reloading;
  }

  private async readAgain(force: boolean): Promise<void> {
    for (;;) {
      const expected = this.newest;
      const reply = await this.api.request('workspace.open', { id: this.id });
      if ('err' in reply) {
        attempt(() => this.onError?.(reply.err, null));
        if (reply.err.code === 'timeout' && this.pending.some(({ state }) => state === 'held')) continue;
        return;
      }
      const { workspace, rev, undo } = parseOpened(reply.ok);
      if (force || rev >= this.rev) {
        this.base = workspace;
        this.rev = rev;
        this.newest = force ? rev : Math.max(this.newest, rev);
        if (undo) {
          if (force) this.undo = null;
          this.setUndo(undo);
        }
        this.release();
        this.recompute('refresh');
      }
      // a change that was announced while the question was under way may be missing in its answer
      if (this.rev >= this.newest || this.newest === expected) return;
    }
  }

  recompute(reason: ChangeReason): void {
    this.show(
      this.pending.reduce((view, entry) => this.overlay(view, entry), this.base),
      reason,
    );
  }

  private show(view: Workspace, reason: ChangeReason): void {
    this.view = view;
    attempt(() => this.onChange?.(view, reason));
  }

  /** Notes the ids that the intent makes up, so that the engine's can take their place in later intents. */
  private overlay(view: Workspace, entry: PendingIntent): Workspace {
    const next = applyIntent(view, onTop(view, entry));
    for (const id of provisionalIds(next, view)) {
      entry.provisional.add(id);
      this.named.delete(id);
    }
    return next;
  }

  /**
   * The entry that takes in a newer intent of the same kind for the same card; never past a step back. After a loss of the
   * link several may wait, and the last of them has the last word. A text that was made from another one goes by itself.
   */
  private mergeable(intent: Intent, on: readonly string[]): PendingIntent | undefined {
    if (!isMerged(intent)) return undefined;
    const step = this.pending.findLastIndex(({ intent: { kind } }) => kind === 'undo' || kind === 'redo');
    const last = this.pending
      .slice(step + 1)
      .findLast(
        (entry) => entry.state !== 'sent' && entry.intent.kind === intent.kind && entry.intent.node === intent.node,
      );
    const mayHaveArrived = 'text' in intent && on.includes(intent.text);
    return last && (on.length === 0 || (isMadeFrom({ intent, on }, last) && !mayHaveArrived)) ? last : undefined;
  }

  private async pump(): Promise<void> {
    if (this.sending) return;
    this.sending = true;
    try {
      for (let head = this.next(); head; head = this.next()) await this.send(head);
    } finally {
      this.sending = false;
    }
  }

  private next(): PendingIntent | undefined {
    return this.pending.find((entry) => entry.state !== 'held');
  }

  private async send(head: PendingIntent): Promise<void> {
    head.before = new Set(this.base.nodes.map((node) => node.id));
    if (head.state === 'queued' && this.prepare) head.intent = this.prepare(head.intent, this.base);
    head.state = 'sent';
    const reply = await this.api.request('workspace.intent', {
      id: this.id,
      rev: this.rev,
      intent: onTop(this.base, head),
    });
    if ('ok' in reply) return this.confirmed(head, reply.ok);
    const { err } = reply;
    const goesOn = head.tries < MAX_STALE_RETRIES || isWritten(head.intent); // agents may change much at once
    if (err.code === 'stale' && goesOn && this.adoptCurrent(err.current)) {
      head.tries++;
      const intent = stillMakesSense(head.intent, this.base);
      if (intent) head.intent = intent;
      else this.remove(head);
      this.recompute('stale');
      if (!intent) finish(head, { status: 'dropped' });
    } else if (err.code === 'lost' && isWritten(head.intent)) {
      head.on = withSent(head);
      this.hold(head);
    } else if (err.code === 'full' && isWritten(head.intent)) {
      this.room ??= setTimeout(() => this.release(), ROOM_MS);
      if (!head.isFullTold) attempt(() => this.onFull?.());
      head.isFullTold = true;
      this.hold(head);
    } else if (err.code === 'timeout' && isWritten(head.intent)) {
      head.state = 'queued'; // the engine stands still, and may go on
      head.on = withSent(head);
    } else {
      this.remove(head);
      for (const entry of this.pending) if (isMadeFrom(entry, head)) entry.on = head.on;
      this.recompute('rollback');
      attempt(() => this.onError?.(err, head.intent));
      finish(head, { status: 'failed', error: err });
    }
  }

  /** A later text that was made from it takes its place. */
  private hold(head: PendingIntent): void {
    head.state = 'held';
    const later = this.pending.find((entry) => entry !== head && isMadeFrom(entry, head));
    if (!later) return;
    this.remove(head);
    later.on = [...new Set([...head.on, ...later.on])];
    later.isFullTold = head.isFullTold;
    later.done.unshift(...head.done);
  }

  /** Lets intents go on that waited, but for those whose card has gone. */
  private release(): void {
    clearTimeout(this.room);
    this.room = undefined;
    for (const entry of this.pending.filter(({ state }) => state === 'held')) {
      entry.state = 'queued';
      if (stillMakesSense(entry.intent, this.base)) continue;
      this.remove(entry);
      finish(entry, { status: 'dropped' });
    }
    void this.pump();
  }

  /** Takes the state that came with a stale answer, unless a newer one is held already. */
  private adoptCurrent(current: unknown): boolean {
    try {
      const { workspace, rev, undo } = parseOpened(current, 'current');
      if (rev >= this.rev) {
        this.base = workspace;
        this.rev = rev;
        this.newest = Math.max(this.newest, rev);
      }
      if (undo) this.setUndo(undo);
      return true;
    } catch (error) {
      return unreadable(error, false);
    }
  }

  private async confirmed(head: PendingIntent, answer: unknown): Promise<void> {
    const result = this.readResult(answer);
    if (result.rev > this.rev) {
      this.newest = Math.max(this.newest, result.rev);
      const next = applyIntent(this.base, onTop(this.base, head), result);
      const complete = next !== this.base && provisionalIds(next, this.base).length === 0;
      if (complete && result.rev === this.rev + 1) {
        this.base = next;
        this.rev = result.rev;
      } else {
        // The change was made, whatever becomes of the reload: its callers hear so, and the next intent is sent.
        await this.reload().catch(report);
      }
    }
    this.remove(head);
    this.adoptIds(head, result);
    this.recompute('confirmed');
    finish(head, {
      status: 'ok',
      created: this.created(head, result),
      ...(result.arranged && { arranged: result.arranged }),
      ...(result.action !== undefined && { action: result.action }),
    });
  }

  private readResult(answer: unknown): IntentResult {
    try {
      return parseIntentResult(answer);
    } catch (error) {
      return unreadable(error, { rev: this.rev + 1 });
    }
  }

  private adoptIds(head: PendingIntent, { connection, group, folder }: IntentResult): void {
    const id = connection ?? group ?? folder;
    if (id === undefined || head.provisional.size === 0) return;
    for (const provisional of head.provisional) this.named.set(provisional, id);
    for (const entry of this.pending) entry.intent = withEngineIds(entry.intent, this.named);
  }

  private created(head: PendingIntent, { node, nodes, connection, group }: IntentResult): string[] {
    const named = group ?? connection;
    if (named !== undefined) return [named];
    if (applyIntent(this.base, head.intent) !== this.base) return []; // no kind that makes cards
    const held = new Set(this.base.nodes.map((card) => card.id));
    if (node !== undefined && held.has(node)) return [node];
    if (nodes && nodes.length > 0) return nodes.filter((id) => held.has(id));
    return [...held].filter((id) => !head.before.has(id));
  }

  private remove(entry: PendingIntent): void {
    const index = this.pending.indexOf(entry);
    if (index >= 0) this.pending.splice(index, 1);
  }
}

/** What the person wrote in a note joins what others have written there meanwhile. */
function onTop(workspace: Workspace, { intent, on }: PendingIntent): Intent {
  if (intent.kind !== 'setNoteText' || on.length === 0) return intent;
  const text = nodeOf(workspace, intent.node)?.note?.text;
  return text === undefined ? intent : { ...intent, text: joined(originOf(text, on), intent.text, text) };
}

const isMadeFrom = ({ intent, on }: Unsent, { intent: other }: Unsent): boolean =>
  intent.kind === 'setNoteText' &&
  other.kind === 'setNoteText' &&
  intent.node === other.node &&
  on.includes(other.text);

/** What a text may stand on that may have arrived already. */
export const withSent = ({ intent, on }: Unsent): readonly string[] =>
  intent.kind !== 'setNoteText' || on.length === 0 || on.includes(intent.text) ? on : [...on, intent.text];

function finish(entry: PendingIntent, outcome: Outcome): void {
  for (const done of entry.done.splice(0)) done(outcome);
}

/** A record that does not read gives the fallback; any other fault is a fault of ours. */
function unreadable<T>(error: unknown, fallback: T): T {
  if (!(error instanceof ProtocolError)) throw error;
  return fallback;
}
