// An agent has stopped, and a command that it started goes on. Whether it waits for the person or for that command stands
// in its last message only, which the agent of the small tasks reads.
import type { TasksAgent } from '../agents/tasks-agent.ts';
import { WAITS_TASK } from '../agents/tasks.ts';

const PATIENCE_MS = 60_000;
/** What it wants of the person stands at the end. */
const MOST_TEXT = 4000;

const ANSWER = /<resposta>\s*(pessoa|comando)\s*<\/resposta>/i;

/** Answers whether the agent waits for the person; null when nobody could tell. */
export type Judge = (message: string) => Promise<boolean | null>;

export const judgeWith =
  (tasks: Pick<TasksAgent, 'ask'>): Judge =>
  async (message) => {
    const question = `${WAITS_TASK}\n\n<mensagem>\n${message.slice(-MOST_TEXT)}\n</mensagem>\n`;
    const read = (output: string): string | null => ANSWER.exec(output)?.[1]?.toLowerCase() ?? null;
    const asked = tasks.ask({ question, timeout: PATIENCE_MS, read });
    return asked.then(({ answer }) => answer === 'pessoa').catch(() => null);
  };
