// Steps in a row, with no word of the agent between them, stand as one line that opens. Two make a group: a single step
// tells itself.
import type { ChatGroup, ChatHunk, ChatItem, ChatTool, ToolItem } from '../../shared/chat.ts';
import { activityOf, isStep, stepsDone, stepSubject } from './steps.ts';

/** These have something to show or to ask. */
const ALONE: ReadonlySet<string> = new Set([
  'Task',
  'Agent',
  'Workflow',
  'AskUserQuestion',
  'ExitPlanMode',
  'UserShell',
  'SendMessage',
  'SubagentHandback',
]);

const MOST_TITLE_LINES = 12;

interface Run {
  readonly members: string[];
  tools: number;
}

export interface Grouped {
  /** Items that have just come into a group. */
  readonly joined: readonly string[];
  /** The group that holds the item. */
  readonly group: string | null;
}

const NONE: Grouped = { joined: [], group: null };

export class StepGroups {
  /** The steps in a row that may still grow: the main conversation's under '', a subagent's under its item. */
  private readonly open = new Map<string, Run>();
  private readonly groups = new Map<string, Run>();

  /** Takes in an item that has just come to the end of the conversation. */
  add(item: ChatItem): Grouped {
    const place = item.parent ?? '';
    if (item.kind === 'tool' && item.tool.name === 'TodoWrite') return NONE; // it shows elsewhere
    if (item.kind === 'user' && item.queued) return NONE; // it moves to the end when the agent reads it
    const isFolded = item.kind === 'thinking' || (item.kind === 'tool' && !ALONE.has(item.tool.name));
    if (!isFolded) {
      this.open.delete(place);
      return NONE;
    }
    const run = this.open.get(place) ?? { members: [], tools: 0 };
    if (item.kind === 'thinking' && run.members.length === 0) return NONE; // a group begins with what was done
    this.open.set(place, run);
    run.members.push(item.id);
    if (item.kind === 'tool' && isStep(item.tool)) run.tools++;
    if (run.tools < 2) return NONE;
    const [group] = run.members;
    const joined = this.groups.has(group!) ? [item.id] : [...run.members];
    this.groups.set(group!, run);
    return { joined, group: group! };
  }

  /** `waiting`: the tools for which the person is asked. */
  describe(
    group: string,
    itemOf: (id: string) => ChatItem | undefined,
    waiting: ReadonlySet<string>,
  ): ChatGroup | null {
    const run = this.groups.get(group);
    if (!run) return null;
    const items = run.members.flatMap((id) => itemOf(id) ?? []);
    const steps = items.filter((item): item is ToolItem => item.kind === 'tool');
    const tools = steps.map(({ tool }) => tool);
    const running = tools.findLast(({ status }) => status === 'running');
    const thinks = items.at(-1)?.kind === 'thinking' && (items.at(-1) as { streaming?: boolean }).streaming;
    const count = (ending: ChatTool['status']): number => tools.filter(({ status }) => status === ending).length;
    const parent = items[0]?.parent;
    const { added, removed } = changedLines(tools);
    return {
      id: group,
      ...(parent !== undefined && { parent }),
      members: run.members,
      did: stepsDone(tools.filter((tool) => tool !== running && tool.status !== 'denied')),
      ...(running ? { live: activityOf(running) } : thinks && { live: { kind: 'think' } }),
      waiting: steps.some(({ id }) => waiting.has(id)),
      failed: count('error'),
      denied: count('denied'),
      ...{ added, removed },
      title: titleOf(tools),
    };
  }
}

function titleOf(tools: readonly ChatTool[]): string {
  const steps = tools.filter(isStep);
  const lines = steps.slice(-MOST_TITLE_LINES).map(stepSubject);
  return (steps.length > lines.length ? ['…', ...lines] : lines).join('\n');
}

function changedLines(tools: readonly ChatTool[]): { added: number; removed: number } {
  const made = tools.filter(({ status }) => status !== 'error' && status !== 'denied');
  const hunks = made.flatMap(({ input, result }): readonly ChatHunk[] => [
    ...(result?.structuredPatch ?? []),
    ...(Array.isArray(input.changes)
      ? (input.changes as { patch?: ChatHunk[] }[]).flatMap(({ patch }) => patch ?? [])
      : []),
  ]);
  const lines = hunks.flatMap(({ lines: own }) => own);
  const count = (sign: string): number => lines.filter((line) => line.startsWith(sign)).length;
  const created = made.flatMap(({ input, result }) =>
    result?.type === 'create' && typeof input.content === 'string' ? input.content.replace(/\n$/, '').split('\n') : [],
  );
  return { added: count('+') + created.length, removed: count('-') };
}
