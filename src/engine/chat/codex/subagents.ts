// Codex's subagents. Each works in a thread of its own, and one connection tells of all threads. In the conversation a subagent
// is a row, with its steps and at last its report.
import type { ChatActivity } from '../../../shared/chat-status.ts';
import { fieldsOf, type Fields } from '../../../shared/validate.ts';
import { BackgroundTasks, type TaskEnding } from '../background-tasks.ts';
import { text } from '../loose.ts';
import type { Items } from '../conversation.ts';
import { AGENT, under, type Speaker } from '../speaker.ts';

interface Subagent {
  readonly row: string;
  readonly description: string;
  /** The turn that it is in. */
  turn?: string;
  report?: string;
}

const ENDINGS: Readonly<Record<string, TaskEnding>> = { completed: 'completed', interrupted: 'stopped' };

export class CodexSubagents {
  /** The agent's own thread. */
  own = '';
  private readonly page: Items;
  private readonly agents = new Map<string, Subagent>();
  private readonly tasks = new BackgroundTasks();

  constructor(page: Items) {
    this.page = page;
  }

  get status(): BackgroundTasks['status'] {
    return this.tasks.status;
  }

  /** undefined: a thread that has nothing to do with this conversation. */
  speakerIn(thread: unknown): Speaker | undefined {
    return thread === this.own ? AGENT : this.agents.get(text(thread))?.row;
  }

  /** The turn to break off, to stop it. */
  turnOf(thread: string): string | undefined {
    return this.tasks.isRunning(thread) ? this.agents.get(thread)?.turn : undefined;
  }

  /** It works; also once more, when it has been given something else to do. */
  began(thread: unknown, turn: unknown): void {
    const agent = this.agents.get(text(thread));
    if (!agent) return;
    agent.turn = text(fieldsOf(turn).id);
    this.work(text(thread), agent);
  }

  said(thread: unknown, words: string): void {
    const agent = this.agents.get(text(thread));
    if (agent) agent.report = words;
  }

  /** One has begun, or done what it was to do. */
  heard({ id, kind, agentThreadId, agentPath }: Fields, speaker: Speaker): void {
    const thread = text(agentThreadId);
    if (kind === 'completed') this.ended(thread, kind);
    if (kind !== 'started' || this.agents.has(thread)) return;
    const description = text(agentPath).split('/').at(-1)!.replaceAll('_', ' ');
    const row = text(id);
    const agent = { row, description };
    this.agents.set(thread, agent);
    this.page.put({ kind: 'tool', id: row, tool: { name: 'Agent', input: { description } }, ...under(speaker) });
    this.work(thread, agent);
  }

  step(speaker: Speaker, activity: ChatActivity): void {
    this.tasks.step(speaker, activity);
  }

  /** Its turn is over: `status` as Codex names it. */
  ended(thread: unknown, status: unknown): void {
    const id = text(thread);
    const agent = this.agents.get(id);
    if (!agent || !this.tasks.isRunning(id)) return;
    const { row, report } = agent;
    this.tasks.end(id, ENDINGS[text(status)] ?? 'failed', { ...(report && { summary: report }) });
    this.page.edit(row, (item) => {
      if (item.kind !== 'tool') return item;
      const tool = { ...item.tool, status: status === 'completed' ? 'done' : 'error' } as const;
      return { ...item, tool: { ...tool, ...(report && { outputHTML: report }) } };
    });
  }

  private work(id: string, { row, description }: Subagent): void {
    if (this.tasks.isRunning(id)) return;
    this.tasks.start({ id, kind: 'local_agent', description, toolUseID: row });
    this.page.edit(row, (item) =>
      item.kind === 'tool' ? { ...item, tool: { ...item.tool, status: 'running' } } : item,
    );
  }
}
