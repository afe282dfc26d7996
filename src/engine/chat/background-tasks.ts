// What an agent has left running in the background, and what has ended there.
import type { ChatActivity, ChatTask } from '../../shared/chat.ts';
import { without } from '../../shared/draft.ts';
import type { Speaker } from './speaker.ts';

/**
 * A task goes one way: start puts it among the running, progress and step replace its entry, and
 * end files it among the finished, of which the newest 200 stay. The finished list is replaced
 * rather than changed in place, so one that status gave out earlier stays as it was.
 */
const MOST_FINISHED = 200;

export type TaskEnding = NonNullable<ChatTask['ending']>;

export class BackgroundTasks {
  private readonly running = new Map<string, ChatTask & { readonly began: number }>();
  private finished: ChatTask[] = [];

  get status(): { background: ChatTask[]; finished: ChatTask[] } {
    return { background: [...this.running.values()].map((task) => without(task, 'began')), finished: this.finished };
  }

  isRunning(id: string): boolean {
    return this.running.has(id);
  }

  start(task: ChatTask): void {
    const now = Date.now();
    this.running.set(task.id, { ...task, began: now, heardAt: now, elapsedMs: 0 });
  }

  progress(id: string, news: Partial<ChatTask>): void {
    const task = this.running.get(id);
    const now = Date.now();
    // The news comes last and wins: an elapsedMs in it replaces the one counted here.
    if (task) this.running.set(id, { ...task, heardAt: now, elapsedMs: now - task.began, ...news });
  }

  /** What a subagent does now. */
  step(speaker: Speaker, activity: ChatActivity): void {
    for (const [id, task] of this.running) if (task.toolUseID === speaker) this.running.set(id, { ...task, activity });
  }

  end(id: string, ending: TaskEnding, news: Partial<ChatTask>): void {
    const task = this.running.get(id);
    this.running.delete(id);
    // A task that was never started is filed too, as begun just now.
    const { began = Date.now(), ...known } = task ?? { id, kind: 'local_bash' as const };
    const { heardAt: _, elapsedMs: __, agents: ___, phases: ____, pictureAt: _____, ...lasting } = known as ChatTask;
    const ended: ChatTask = { ...lasting, ending, durationMs: Date.now() - began, ...news };
    // An id that ends twice keeps its later ending, at the end of the list.
    this.finished = [...this.finished.filter((other) => other.id !== id), ended].slice(-MOST_FINISHED);
  }
}
