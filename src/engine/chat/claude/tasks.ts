// What Claude Code has left running in the background: commands, monitors and subagents.
import type { ChatTask } from '../../../shared/chat.ts';
import { without } from '../../../shared/draft.ts';
import { fieldsOf, type Fields } from '../../../shared/validate.ts';
import { someNumber, someText } from '../loose.ts';

const MOST_FINISHED = 200;

const KINDS = ['local_bash', 'local_agent', 'local_workflow'] as const;
const ENDINGS = ['completed', 'failed', 'stopped'] as const;

/** A command in the background says where its output goes. */
const OUTPUT = /running in background with ID: (\w+)\.? Output is being written to: (\/[^\s"\\]+)/;

export class ClaudeTasks {
  private readonly running = new Map<string, ChatTask & { readonly began: number }>();
  private finished: ChatTask[] = [];
  private readonly files = new Map<string, string>();

  get status(): { background: ChatTask[]; finished: ChatTask[] } {
    return { background: [...this.running.values()].map((task) => without(task, 'began')), finished: this.finished };
  }

  /** Whether the message was about a task. */
  heard(subtype: unknown, record: Fields): boolean {
    const id = someText(record.task_id);
    if (!id) return false;
    if (subtype === 'task_started') this.started(id, record);
    else if (subtype === 'task_progress') this.progressed(id, record);
    else if (subtype === 'task_notification') this.ended(id, record);
    else return false;
    return true;
  }

  /** What a tool answered. */
  look(answer: unknown): void {
    const [, id, path] = OUTPUT.exec(JSON.stringify(answer) ?? '') ?? [];
    if (id && path) this.files.set(id, path.replace(/\.$/, ''));
  }

  fileOf(id: string): string | null {
    return this.files.get(id) ?? null;
  }

  isRunning(id: string): boolean {
    return this.running.has(id);
  }

  private started(id: string, record: Fields): void {
    const now = Date.now();
    const description = someText(record.description);
    const toolUseID = someText(record.tool_use_id);
    this.running.set(id, {
      ...{ id, began: now, heardAt: now, elapsedMs: 0 },
      kind: KINDS.find((kind) => kind === record.task_type) ?? 'local_bash',
      ...(description && { description }),
      ...(toolUseID && { toolUseID }),
    });
  }

  private progressed(id: string, record: Fields): void {
    const task = this.running.get(id);
    if (!task) return;
    const { total_tokens: tokens, duration_ms: elapsed } = fieldsOf(record.usage);
    const activity = someText(record.summary) ?? someText(record.last_tool_name);
    const now = Date.now();
    this.running.set(id, {
      ...task,
      ...{ heardAt: now, elapsedMs: someNumber(elapsed) ?? now - task.began },
      ...(activity && { activity }),
      ...(typeof tokens === 'number' && { tokens }),
    });
  }

  private ended(id: string, record: Fields): void {
    const task = this.running.get(id);
    const file = someText(record.output_file);
    if (file) this.files.set(id, file);
    this.running.delete(id);
    const { began = Date.now(), heardAt: _, elapsedMs: __, ...known } = task ?? { id, kind: 'local_bash' as const };
    const summary = someText(record.summary);
    const ended: ChatTask = {
      ...known,
      ending: ENDINGS.find((ending) => ending === record.status) ?? 'completed',
      durationMs: someNumber(fieldsOf(record.usage).duration_ms) ?? Date.now() - began,
      ...(summary && { summary }),
    };
    this.finished = [...this.finished.filter((other) => other.id !== id), ended].slice(-MOST_FINISHED);
  }
}
