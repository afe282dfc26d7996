// All workspaces as they stand, with what can be taken back. A change is stored, then held, then told: to the other areas
// of the engine, and to the window.

import type { Database } from 'better-sqlite3';
import type { Patch, UndoState } from '../../shared/answers.ts';
import type { Intent } from '../../shared/intents.ts';
import { Signal } from '../../shared/signal.ts';
import type { Node, Workspace } from '../../shared/workspace.ts';
import { told, type Events } from '../method.ts';
import { Announcements } from './announcements.ts';
import { growsTooLarge } from './largest.ts';
import { patchBetween } from './patch-between.ts';
import { Steps, type StepName } from './steps.ts';
import { Storage, type Launch, type Stored } from './storage.ts';

export interface WorkspaceChange {
  readonly id: string;
  readonly before: Workspace;
  readonly after: Workspace;
  /** What the person asked for; null when the engine itself made the change. */
  readonly intent: Intent | null;
  /** The step that was made, taken back or done again. */
  readonly step: StepName | null;
  /** Cards that are no longer anywhere. (One that went to another workspace is not among them.) */
  readonly gone: readonly Node[];
  /** Cards that were not in this workspace before. */
  readonly come: readonly Node[];
}

export interface Edit {
  readonly id: string;
  readonly after: Workspace;
  /** Keeps account of the step that can be taken back. */
  readonly step?: (steps: Steps) => void;
}

interface Reason {
  readonly intent?: Intent | null;
  readonly name?: StepName | null;
  /** How new terminals start, by card. */
  readonly launches?: ReadonlyMap<string, Launch>;
}

interface Held extends Stored {
  readonly steps: Steps;
}

/** These answers name something that the window shows under an id of its own until then. */
const ANSWERED_FIRST: ReadonlySet<string> = new Set([
  'connectNodes',
  'groupNodes',
  'fold',
  'addToFolder',
  'tabsMakeGroup',
] satisfies Intent['kind'][]);

export class Ledger {
  readonly changed = new Signal<WorkspaceChange>();
  /** Runs in the transaction that stores a change, for what must not be lost with it. */
  storing: (change: WorkspaceChange) => void = () => {};
  readonly storage: Storage;
  readonly announcements: Announcements;
  private readonly held = new Map<string, Held>();

  constructor(db: Database, events: Events) {
    this.storage = new Storage(db);
    this.announcements = new Announcements(events);
  }

  find(id: string): Held | undefined {
    const held = this.held.get(id);
    if (held) return held;
    const stored = this.storage.load(id);
    return stored ? this.hold(stored, new Steps()) : undefined;
  }

  get(id: string): Held {
    const held = this.find(id);
    if (!held) throw told('missing', 'O workspace não existe mais.');
    return held;
  }

  undoState(id: string): UndoState {
    const { rev, steps } = this.get(id);
    const [undoTakes, redoTakes] = [steps.takes('undo'), steps.takes('redo')];
    return { workspace: id, rev, undo: steps.undo, redo: steps.redo, undoTakes, redoTakes };
  }

  /** The cards that undo and redo can bring back, as they were in each step. */
  remembered(): Set<Node> {
    const states = [...this.held.values()].flatMap(({ steps }) => steps.states);
    return new Set(states.flatMap(({ nodes }) => nodes));
  }

  /** One transaction for all edits. Each raises its workspace's revision by one. */
  commit(edits: readonly Edit[], { intent = null, name = null, launches }: Reason = {}): number[] {
    const standing = new Set(edits.length > 1 ? edits.flatMap(({ after }) => after.nodes.map((node) => node.id)) : []);
    const changes = edits.map(({ id, after, step }) => {
      const { workspace: before, rev, steps } = this.get(id);
      if (growsTooLarge(before, after)) {
        throw told('refused', 'Não cabe mais texto neste workspace. Guarde os mais longos em arquivos.');
      }
      const patch = patchBetween(before, after, rev + 1);
      const gone = removedBy(patch, before).filter((node) => !standing.has(node.id));
      const change = { id, before, after, intent, step: name, gone, come: addedBy(patch, before, after) };
      return { change, steps, step, patch };
    });
    this.storage.transaction(() => {
      for (const { change, patch } of changes) this.storage.save(change.before, change.after, patch);
      for (const { change } of changes) this.storing(change);
      for (const [node, launch] of launches ?? []) this.storage.setLaunch(node, launch);
    });
    for (const { change, patch, steps, step } of changes) {
      this.hold({ workspace: change.after, rev: patch.rev }, steps);
      step?.(steps);
    }
    for (const { change, patch, step } of changes) {
      this.changed.emit(change);
      const undo = step ? this.undoState(change.id) : null;
      this.announcements.changed(patch, undo, intent !== null && ANSWERED_FIRST.has(intent.kind));
    }
    return changes.map(({ patch }) => patch.rev);
  }

  /** What the list tells of a workspace has changed; its revision counts its content only. */
  rename(summary: Pick<Workspace, 'id' | 'name' | 'icon' | 'color'>): void {
    const { workspace, rev, steps } = this.get(summary.id);
    this.storage.update(summary);
    this.hold({ workspace: { ...workspace, ...summary }, rev }, steps);
  }

  /** The workspace is no longer stored. */
  forget(id: string): void {
    this.held.delete(id);
    for (const [other, { steps }] of this.held) {
      if (steps.forget(id)) this.announcements.undoChanged(this.undoState(other));
    }
  }

  private hold(stored: Stored, steps: Steps): Held {
    const held = { ...stored, steps };
    this.held.set(stored.workspace.id, held);
    return held;
  }
}

function addedBy({ nodes, removed }: Patch, before: Workspace, after: Workspace): readonly Node[] {
  if (after.nodes.length + removed.length === before.nodes.length) return [];
  const held = new Set(before.nodes.map((node) => node.id));
  return nodes.filter((node) => !held.has(node.id));
}

function removedBy({ removed }: Patch, before: Workspace): Node[] {
  if (removed.length === 0) return [];
  const ids = new Set(removed);
  return before.nodes.filter((node) => ids.has(node.id));
}
