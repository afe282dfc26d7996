// The list of what Claude Code wants to do. It makes and changes the tasks one by one; the page shows the whole list.
import type { ChatItem } from '../../../shared/chat.ts';
import { fieldsOf, type Fields } from '../../../shared/validate.ts';
import { given, someText, text } from '../loose.ts';
import { under, type Speaker } from '../speaker.ts';

interface Task {
  readonly content: string;
  readonly activeForm?: string;
  readonly status: string;
}

export class ClaudeTaskList {
  /** Calls that have not been answered. */
  private readonly calls = new Map<string, Fields>();
  private readonly lists = new Map<Speaker, Map<string, Task>>();

  /** Whether the call is about the list. */
  called(id: string, name: string, input: Fields): boolean {
    if (name !== 'TaskCreate' && name !== 'TaskUpdate') return false;
    this.calls.set(id, input);
    return true;
  }

  /** The list as it is after a call; null when the answer is for another tool, or nothing has changed. */
  answered(call: string, answer: unknown, speaker: Speaker): ChatItem | null {
    const input = this.calls.get(call);
    if (!this.calls.delete(call) || !input) return null;
    const { task, taskId } = fieldsOf(answer);
    const id = text(fieldsOf(task).id) || text(taskId);
    if (!id) return null;
    const known = this.lists.get(speaker) ?? new Map<string, Task>();
    const isOver = !known.has(id) && [...known.values()].every(({ status }) => status === 'completed');
    const tasks = isOver ? new Map<string, Task>() : known;
    this.lists.set(speaker, tasks);
    const { subject, activeForm, status } = input;
    const before = tasks.get(id);
    if (status === 'deleted') tasks.delete(id);
    else {
      const content = someText(subject) ?? before?.content ?? '';
      const form = someText(activeForm) ?? before?.activeForm;
      tasks.set(
        id,
        given<Task>({ content, activeForm: form, status: someText(status) ?? before?.status ?? 'pending' }),
      );
    }
    const tool = { name: 'TodoWrite', input: { todos: [...tasks.values()] } };
    return { kind: 'tool', id: `${speaker ?? ''}:tasks`, tool, ...under(speaker) };
  }
}
