// What can be undone in a workspace: the states before and after each step. States share whatever did not change, so a
// step costs little. The history lives as long as the engine.

import { isDeepStrictEqual } from 'node:util';
import { nodeOf, shownFrame } from '../../shared/folders.ts';
import type { Intent } from '../../shared/intents.ts';
import { sameFrame } from '../../shared/rects.ts';
import type { Workspace } from '../../shared/workspace.ts';
import { carryOver } from './carry-over.ts';

export type StepName =
  | 'move'
  | 'resize'
  | 'create'
  | 'delete'
  | 'close'
  | 'reopen'
  | 'group'
  | 'ungroup'
  | 'link'
  | 'unlink'
  | 'fold'
  | 'spread'
  | 'arrange'
  | 'edit';

/** What a step has changed in a workspace. */
interface Side {
  readonly before: Workspace;
  readonly after: Workspace;
}

interface Step extends Side {
  readonly name: StepName;
  /** The archived workspace that its cards came from. */
  readonly source?: Side | undefined;
  /** What is being changed little by little: more of it joins the step. */
  readonly going: string | null;
  readonly since: number;
  readonly at: number;
}

type Direction = 'undo' | 'redo';

/** What is to be carried over to the present state. */
export interface Way {
  readonly from: Workspace;
  readonly to: Workspace;
}

const wayOf = (direction: Direction, { before, after }: Side): Way =>
  direction === 'undo' ? { from: after, to: before } : { from: before, to: after };

const MOST_STEPS = 100;
const PAUSE_MS = 5000;
/** Who writes for long without a pause does not lose all of it at once. */
const LONGEST_MS = 60_000;

/** A note is stored while it is typed, and a text of the board grows by many clicks. Its words come all at once. */
function goingOn(intent: Intent | null): string | null {
  const isSmall = intent?.kind === 'setNoteText' || (intent?.kind === 'setText' && intent.text === undefined);
  return isSmall ? `${intent.kind} ${intent.node}` : null;
}

/**
 * What makes something new visible belongs to the step that made it: the first words of a text, and the first move of copies,
 * which lie exactly on their originals until then.
 */
function showsNew(intent: Intent | null, { name, before, after }: Step): boolean {
  if (name !== 'create') return false;
  const made = (id: string) => (nodeOf(before, id) ? undefined : nodeOf(after, id));
  if (intent?.kind === 'setText') return made(intent.node)?.text?.text === '';
  if (intent?.kind !== 'moveNodes') return false;
  const taken = before.nodes.map(({ id }) => shownFrame(before, id)!);
  return intent.moves.every(({ node }) => {
    const frame = made(node)?.frame;
    return frame !== undefined && taken.some((other) => sameFrame(other, frame));
  });
}

/** What has changed by other hands since the last step is no part of the one that both become. */
const beforeBoth = (last: Step, now: Workspace): Workspace =>
  last.after === now ? last.before : carryOver(last.before, last.after, now);

export class Steps {
  private done: Step[] = [];
  private undone: Step[] = [];

  get undo(): StepName | null {
    return this.done.at(-1)?.name ?? null;
  }

  /** All states that can come back. */
  get states(): Workspace[] {
    return [...this.done, ...this.undone].flatMap(({ before, after }) => [before, after]);
  }

  get redo(): StepName | null {
    return this.undone.at(-1)?.name ?? null;
  }

  /** A card that was dragged and put back has made no step: taking that back would do nothing. */
  add(name: StepName, intent: Intent | null, before: Workspace, after: Workspace, source?: Side): void {
    if (isDeepStrictEqual(before, after)) return;
    const going = goingOn(intent);
    const last = this.done.at(-1);
    const at = performance.now();
    const goesOn = going !== null && last?.going === going && at - last.at < PAUSE_MS && at - last.since < LONGEST_MS;
    const joins = last && !this.undone.length && (goesOn || showsNew(intent, last));
    if (joins) this.done.pop();
    const begun = joins ? { ...last, before: beforeBoth(last, before) } : { name, before, since: at, source };
    this.done.push({ ...begun, after, going, at });
    this.undone.length = 0;
    if (this.done.length > MOST_STEPS) this.done.shift();
  }

  /** A workspace is deleted. Answers whether cards would have gone back there. */
  forget(workspace: string): boolean {
    const isFrom = ({ source }: Step): boolean => source?.before.id === workspace;
    if (![...this.done, ...this.undone].some(isFrom)) return false;
    const without = (step: Step): Step => (isFrom(step) ? { ...step, source: undefined } : step);
    [this.done, this.undone] = [this.done.map(without), this.undone.map(without)];
    return true;
  }

  /** What to carry over to take the last step back, or again. */
  next(direction: Direction): (Way & { name: StepName; source: Way | undefined }) | null {
    const step = (direction === 'undo' ? this.done : this.undone).at(-1);
    if (!step) return null;
    const { name, source } = step;
    return { name, ...wayOf(direction, step), source: source && wayOf(direction, source) };
  }

  /** The cards that would leave the canvas with it, and go nowhere else. */
  takes(direction: Direction): string[] {
    const step = this.next(direction);
    if (!step || step.from.nodes === step.to.nodes) return [];
    const stay = new Set([...step.to.nodes, ...(step.source?.to.nodes ?? [])].map(({ id }) => id));
    return step.from.nodes.flatMap(({ id }) => (stay.has(id) ? [] : id));
  }

  /** `now`: the workspace until then. Cards that leave the canvas with the step come back as they are now, not as they once were. */
  taken(direction: Direction, now: Workspace): void {
    const isUndo = direction === 'undo';
    const [source, goal] = isUndo ? [this.done, this.undone] : [this.undone, this.done];
    const step = source.pop();
    if (!step) return;
    const [left, reached] = isUndo ? [step.after, step.before] : [step.before, step.after];
    const stay = new Set(reached.nodes.map(({ id }) => id));
    const last = new Map(now.nodes.map((node) => [node.id, node]));
    const nodes = left.nodes.map((node) => (stay.has(node.id) ? node : (last.get(node.id) ?? node)));
    goal.push({ ...step, [isUndo ? 'after' : 'before']: { ...left, nodes } });
  }
}

/** null: the intent only changes what is shown, or what cannot be taken back by restoring a record. */
export function stepName(intent: Intent, before: Workspace): StepName | null {
  switch (intent.kind) {
    case 'moveNodes': {
      const resized = intent.moves.some(({ node, frame }) => {
        const old = shownFrame(before, node);
        return old && (old.w !== frame.w || old.h !== frame.h);
      });
      return resized ? 'resize' : 'move';
    }
    case 'deleteNodes':
    case 'discardNodes':
      return 'delete';
    case 'archiveNodes':
      return 'close';
    case 'groupNodes':
    case 'tabsMakeGroup':
      return 'group';
    case 'ungroup':
      return 'ungroup';
    case 'connectNodes':
      return 'link';
    case 'disconnect':
      return 'unlink';
    case 'fold':
    case 'addToFolder':
      return 'fold';
    case 'spread':
    case 'takeOutOfFolder':
      return 'spread';
    case 'arrange':
      return 'arrange';
    case 'raiseNode':
    case 'openTab':
    case 'setDock':
    case 'setChatMode':
    case 'setFileTree':
    case 'setFileView':
    case 'setPortal':
    case 'setTerminalAccount':
    case 'setAgentCommands':
    case 'tabsSetView':
    case 'tabsShowGroup':
    case 'tabsActivate':
    case 'tabsSetFractions':
      return null;
    case 'createTerminal':
    case 'installAgent':
    case 'adoptSession':
    case 'createNote':
    case 'createFileTree':
    case 'createPortal':
    case 'createDrawCard':
    case 'createCloudCard':
    case 'newTab':
    case 'addFiles':
    case 'addText':
    case 'addShape':
    case 'pasteNodes':
    case 'duplicateNodes':
      return 'create';
    default:
      return 'edit';
  }
}
