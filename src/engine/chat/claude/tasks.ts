// What Claude Code has left running in the background: commands, monitors, subagents and workflows.
import type { ChatActivity, ChatTask, ChatTool } from '../../../shared/chat.ts';
import { fieldsOf, type Fields } from '../../../shared/validate.ts';
import { BackgroundTasks } from '../background-tasks.ts';
import { given, someNumber, someText } from '../loose.ts';
import type { Speaker } from '../speaker.ts';
import { workflowIn } from './workflow.ts';

/**
 * A task of another type is shown as local_bash.
 */
const KINDS = ['local_bash', 'local_agent', 'local_workflow'] as const;
/**
 * An ending with another name counts as completed.
 */
const ENDINGS = ['completed', 'failed', 'stopped'] as const;

/** A command in the background says where its output goes, also one that took too long to be waited for. */
const OUTPUT = /background (?:with |\()ID: (\w+)\)?\.? Output is being written to: (\/[^\s"\\]+)/;

/**
 * Follows each task from its start to its notification. A command that the agent waits for is held
 * in `awaited` and becomes a task when an update says that it went to the background.
 */
export class ClaudeTasks {
  private readonly tasks = new BackgroundTasks();
  /**
   * Filled from two sides: look finds the path in a tool's answer, and the notification at the end
   * may name a file that replaces it.
   */
  private readonly files = new Map<string, string>();
  /** Commands that the agent itself waits for, by what was told of them. */
  private readonly awaited = new Map<string, Fields>();
  private readonly toolOf: (id: string) => ChatTool | undefined;

  /** `toolOf`: the tool that an item of the conversation stands for. */
  constructor(toolOf: (id: string) => ChatTool | undefined) {
    this.toolOf = toolOf;
  }

  get status(): BackgroundTasks['status'] {
    return this.tasks.status;
  }

  step(speaker: Speaker, activity: ChatActivity): void {
    this.tasks.step(speaker, activity);
  }

  /** Whether the message was about a task. */
  heard(subtype: unknown, record: Fields): boolean {
    const id = someText(record.task_id);
    if (!id) return false;
    if (subtype === 'task_started') {
      // Just a local_bash that says false outright is held back; without the flag it starts as a
      // task at once.
      if (record.is_backgrounded === false && record.task_type === 'local_bash') this.awaited.set(id, record);
      else this.started(id, record);
    } else if (subtype === 'task_updated') {
      if (fieldsOf(record.patch).is_backgrounded === true) this.left(id);
    } else if (subtype === 'task_progress') this.progressed(id, record);
    else if (subtype !== 'task_notification') return false;
    else if (!this.awaited.delete(id)) this.ended(id, record);
    // Also true for a waited-for command that ended: its notification took it out of `awaited`,
    // and it never became a task.
    return true;
  }

  /** What a tool answered. */
  look(answer: unknown): void {
    // Searching the answer as JSON finds the sentence at whatever depth it stands. The path ends
    // at a quote, a space or a backslash, so an escaped line break does not get into it.
    // JSON.stringify gives undefined for undefined, hence the empty string.
    const [, id, path] = OUTPUT.exec(JSON.stringify(answer) ?? '') ?? [];
    // The full stop of the sentence is caught with the path: "/tmp/a.output." is kept as
    // "/tmp/a.output".
    if (id && path) this.files.set(id, path.replace(/\.$/, ''));
  }

  fileOf(id: string): string | null {
    return this.files.get(id) ?? null;
  }

  isRunning(id: string): boolean {
    return this.tasks.isRunning(id);
  }

  private left(id: string): void {
    const record = this.awaited.get(id);
    // Taking the record out makes a repeated update harmless, since the second one finds nothing
    // to start.
    if (record && this.awaited.delete(id)) this.started(id, record);
  }

  private started(id: string, record: Fields): void {
    const toolUseID = someText(record.tool_use_id);
    // The message about the task does not supply the command here; it is read from the tool call
    // that began the task.
    const tool = toolUseID === undefined ? undefined : this.toolOf(toolUseID);
    const task = given<ChatTask>({
      id,
      kind: KINDS.find((kind) => kind === record.task_type) ?? 'local_bash',
      name: someText(record.workflow_name),
      description: someText(record.description),
      toolUseID,
      agentType: someText(record.subagent_type),
      command: someText(tool?.input.command),
      tool: tool?.name === 'Monitor' ? tool.name : undefined,
    });
    this.tasks.start(task);
  }

  private progressed(id: string, record: Fields): void {
    const { total_tokens: tokens, duration_ms: elapsed } = fieldsOf(record.usage);
    const news = { tokens: someNumber(tokens), elapsedMs: someNumber(elapsed) };
    // workflowIn gives an empty object for a task without workflow progress, so nothing is added
    // to it.
    this.tasks.progress(id, { ...given<Partial<ChatTask>>(news), ...workflowIn(record) });
  }

  private ended(id: string, record: Fields): void {
    const file = someText(record.output_file);
    if (file) this.files.set(id, file);
    // The same duration_ms that progress reports as elapsedMs is stored as durationMs once the
    // task is over.
    const news = { durationMs: someNumber(fieldsOf(record.usage).duration_ms), summary: someText(record.summary) };
    this.tasks.end(
      id,
      ENDINGS.find((ending) => ending === record.status) ?? 'completed',
      given<Partial<ChatTask>>(news),
    );
  }
}
