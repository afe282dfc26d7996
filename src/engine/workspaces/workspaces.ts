import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { IntentResult, Opened, Summary } from '../../shared/answers.ts';
import { applyIntent } from '../../shared/apply-intent.ts';
import { changeNode, draftOf, type Draft } from '../../shared/draft.ts';
import { nodeOf } from '../../shared/folders.ts';
import type { Intent, IntentOf } from '../../shared/intents.ts';
import { removeNodes } from '../../shared/remove-nodes.ts';
import { say } from '../../shared/said.ts';
import { Signal } from '../../shared/signal.ts';
import type { FileInfo, Frame, Node, Workspace } from '../../shared/workspace.ts';
import { EngineError, told, type Events } from '../method.ts';
import { carryOut, type Sources } from './carry-out.ts';
import { carryOver, inPlaceOf } from './carry-over.ts';
import { clipOf, parseClip } from './copies.ts';
import { fitsMessage, shortenLongest } from './largest.ts';
import { Ledger, type Edit, type WorkspaceChange } from './ledger.ts';
import { Moves } from './moves.ts';
import { stepName, type StepName, type Steps, type Way } from './steps.ts';
import type { Launch } from './storage.ts';
import type { ViewState } from './view-state.ts';

/** All workspaces with their cards. Whatever a method has answered is stored. */
export class Workspaces {
  readonly moves: Moves;
  /** What the window shows now; null without a window. */
  screen: ViewState | null = null;
  /** The window shows something else. */
  readonly looked = new Signal<void>();
  /** Tells of the sessions that run on the machines. */
  adoption: Sources['adoption'] = () => {
    throw told('unsupported', 'Este motor não traz sessões para o canvas.');
  };
  /** Tells what cards of cloud accounts are called. */
  cloudName: Sources['cloudName'] = () => {
    throw told('unsupported', 'Este motor não tem contas na nuvem.');
  };
  /** Looks at files and makes cards of them. */
  addFiles: (workspace: string, intent: IntentOf<'addFiles'>) => Promise<IntentResult> = () => {
    throw told('unsupported', 'Este motor não põe arquivos no canvas.');
  };
  /** What a copy of the card needs to begin with its content as it now is. */
  contentOf: (card: string) => Launch = () => ({});
  /** The file of a card, for a copy that later edits do not reach. */
  frozenFile: (file: FileInfo) => FileInfo = (file) => file;
  /** The drawing of a card, or a kept one, as a file; null when there is nothing in it. */
  drawingFile: (drawing: string) => string | null = () => null;
  /** Keeps a text that is too long for its card, and answers in which file. */
  keepText: (card: Node, text: string) => string = () => {
    throw new Error('there is no place for long texts');
  };
  /** Whether a wish that is sound must wait. Nothing changes then: who asked for it is told so otherwise. */
  holds: (intent: Intent) => boolean = () => false;
  /** A workspace has left the list, or come back to it. */
  readonly listed = new Signal<void>();
  private readonly ledger: Ledger;

  constructor(db: Database, events: Events) {
    this.ledger = new Ledger(db, events);
    this.moves = new Moves(this.ledger, (id) => this.atRest(id));
  }

  /** Every change of a workspace's content, whoever made it. */
  get changed(): Signal<WorkspaceChange> {
    return this.ledger.changed;
  }

  /** Runs in the transaction that stores a change: when it throws, nothing has changed. */
  set storing(run: (change: WorkspaceChange) => void) {
    this.ledger.storing = run;
  }

  /** In the person's order. */
  list(): Summary[] {
    return this.ledger.storage.list();
  }

  /** Out of the list, the latest first. */
  archived(): (Summary & { readonly at: number })[] {
    return this.ledger.storage.archived();
  }

  /** The workspace in which the card stands. */
  workspaceOf(node: string): string | null {
    return this.ledger.storage.workspaceOf(node);
  }

  /** Where the cards rest that the window has laid out to be read. */
  resting(id: string): Readonly<Record<string, Frame>> {
    return (this.screen?.workspace === id && this.screen.resting) || {};
  }

  /** The workspace with those cards where they rest: who takes them elsewhere does not find them as large as a view. */
  atRest(id: string): Workspace {
    const moves = Object.entries(this.resting(id)).map(([node, frame]) => ({ node, frame }));
    const { workspace } = this.ledger.get(id);
    return moves.length === 0 ? workspace : applyIntent(workspace, { kind: 'moveNodes', moves });
  }

  find(id: string): Workspace | undefined {
    return this.ledger.find(id)?.workspace;
  }

  node(workspace: string, node: string): Node | undefined {
    const found = this.find(workspace);
    return found && nodeOf(found, node);
  }

  /** The cards that undo and redo can bring back. */
  remembered(): ReadonlySet<Node> {
    return this.ledger.remembered();
  }

  /** How the card begins, beyond what it tells itself. */
  launch(node: string): Launch {
    return this.ledger.storage.launch(node);
  }

  launchOfCopy(node: string): Launch {
    return { ...this.launch(node), ...this.contentOf(node) };
  }

  open(id: string): Opened {
    if (!fitsMessage(this.ledger.get(id).workspace)) this.change(id, (draft) => shortenLongest(draft, this.keepText));
    const { workspace, rev } = this.ledger.get(id);
    return { workspace, rev, undo: this.ledger.undoState(id) };
  }

  create(name: string, icon: string, color: string | null): string {
    const id = randomUUID();
    this.ledger.storage.insert({ id, name, icon, color });
    this.ledger.announcements.listChanged();
    return id;
  }

  update(summary: Summary): void {
    this.ledger.rename(summary);
    this.ledger.announcements.listChanged();
  }

  /** Workspaces that the order lacks come after the others. */
  order(ids: readonly string[]): void {
    const listed = this.list().map((row) => row.id);
    this.ledger.storage.order([...new Set([...ids.filter((id) => listed.includes(id)), ...listed])]);
    this.ledger.announcements.listChanged();
  }

  /** Carries out what the person asked for, on the revision that the window has. */
  intent(id: string, rev: number, intent: Intent): IntentResult {
    const held = this.ledger.get(id);
    if (rev !== held.rev) throw new EngineError('stale', say('O workspace mudou desde então.'), this.open(id));
    if (intent.kind === 'undo' || intent.kind === 'redo') return this.takeStep(id, intent);
    if (this.holds(intent)) return { rev };

    const { storage } = this.ledger;
    const before = held.workspace;
    const { after, answer, launches } = carryOut(before, intent, {
      clip: (clip) => parseClip(storage.clip(clip)),
      launch: (node) => this.launchOfCopy(node),
      adoption: (target, session) => this.adoption(target, session),
      cloudName: (account) => this.cloudName(account),
    });
    const name = after === before ? null : stepName(intent, before);
    const step = name && { step: (steps: typeof held.steps) => steps.add(name, intent, before, after) };
    const [now] = this.ledger.commit([{ id, after, ...step }], { intent, name, launches });
    return { rev: now!, ...answer };
  }

  private takeStep(id: string, intent: IntentOf<'undo' | 'redo'>): IntentResult {
    const { workspace, rev, steps } = this.ledger.get(id);
    const step = steps.next(intent.kind);
    if (!step) return { rev, action: null };
    const { name } = step;
    const source = step.source && this.ledger.get(step.source.to.id).workspace;
    const after = this.carried(workspace, step, source && { from: step.source!.from, now: source });
    const edits: Edit[] = [{ id, after, step: () => steps.taken(intent.kind, workspace) }];
    if (source) {
      const other = this.carried(source, step.source!, { from: step.from, now: workspace });
      edits.push({ id: source.id, after: other });
    }
    this.ledger.commit(intent.kind === 'undo' ? edits : edits.toReversed(), { intent, name }); // cards leave, then come
    if (source) this.listed.emit();
    return { rev: this.ledger.get(id).rev, action: name };
  }

  /**
   * A card that has gone to another workspace since the step stays there. One that comes from `other`, which the step changes too,
   * comes as it is now, and not when it no longer stands there.
   */
  private carried(before: Workspace, { from, to }: Way, other?: { from: Workspace; now: Workspace }): Workspace {
    const draft = draftOf(carryOver(before, from, to));
    const held = new Set(before.nodes.map((node) => node.id));
    const away = new Set<string>();
    for (const { id } of draft.nodes.filter((node) => !held.has(node.id))) {
      const comesOver = other !== undefined && nodeOf(other.from, id) !== undefined;
      const now = comesOver && nodeOf(other.now, id);
      if (now) changeNode(draft, id, (node) => inPlaceOf(now, node));
      else if (comesOver || this.workspaceOf(id) !== null) away.add(id);
    }
    if (away.size > 0) removeNodes(draft, away);
    return draft;
  }

  /** New cards that another area of the engine makes: a step that the person can take back. `make` answers their ids. */
  add(id: string, intent: Intent, make: (draft: Draft) => readonly string[]): IntentResult {
    const before = this.ledger.get(id).workspace;
    const after = draftOf(before);
    const nodes = make(after);
    const step = { step: (steps: Steps) => steps.add('create', intent, before, after) };
    const [rev] = this.ledger.commit([{ id, after, ...step }], { intent, name: 'create' });
    return { rev: rev!, nodes };
  }

  /** A change that the engine itself makes: no step that the person could take back. */
  change(id: string, edit: (draft: Draft) => void): void {
    const after = draftOf(this.ledger.get(id).workspace);
    edit(after);
    this.ledger.commit([{ id, after }]);
  }

  /** The same as a step that the person can take back. `edit` may tell how new terminals start. */
  step(id: string, name: StepName, edit: (draft: Draft) => ReadonlyMap<string, Launch> | void): void {
    const before = this.ledger.get(id).workspace;
    const after = draftOf(before);
    const launches = edit(after) ?? undefined;
    this.ledger.commit([{ id, after, step: (steps) => steps.add(name, null, before, after) }], { name, launches });
  }

  /** Closed cards come back: a step that the person can take back. `from`: they still stood in that workspace. */
  reopen(into: string, add: (draft: Draft) => void, from?: { id: string; nodes: ReadonlySet<string> }): void {
    const before = this.ledger.get(into).workspace;
    const after = draftOf(before);
    add(after);
    const source = from && this.ledger.get(from.id).workspace;
    const left = source && draftOf(source);
    if (left) removeNodes(left, from.nodes);
    const sides = left && { before: source, after: left };
    const edits: Edit[] = [{ id: into, after, step: (steps) => steps.add('reopen', null, before, after, sides) }];
    if (left) edits.unshift({ id: left.id, after: left });
    this.ledger.commit(edits, { name: 'reopen' });
    if (from) this.listed.emit();
  }

  archive(id: string): void {
    this.ledger.get(id);
    this.ledger.storage.archive(id);
    this.relisted();
  }

  restore(id: string): void {
    this.ledger.get(id);
    this.ledger.storage.restore(id);
    this.relisted();
  }

  /** For good, with all its cards. */
  delete(id: string): void {
    this.ledger.get(id);
    this.ledger.storage.drop(id);
    this.ledger.forget(id);
    this.relisted();
  }

  private relisted(): void {
    this.listed.emit();
    this.ledger.announcements.listChanged();
  }

  /** Keeps a copy of the cards as they are now, and answers its id. */
  copy(id: string, ids: readonly string[]): string {
    const { storage } = this.ledger;
    const clip = clipOf(this.ledger.get(id).workspace, ids, (node) => this.launchOfCopy(node));
    if (clip.nodes.length === 0) throw told('refused', 'Os cartões não existem mais.');
    const nodes = clip.nodes.map((node) => (node.file ? { ...node, file: this.frozenFile(node.file) } : node));
    const key = randomUUID();
    storage.addClip(key, { ...clip, nodes });
    return key;
  }
}
