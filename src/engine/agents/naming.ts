// Short titles for cards, made by a coding agent of this computer from what the person wrote.
import type { TasksAgent } from './tasks-agent.ts';
import { TITLE_TASK } from './tasks.ts';

const PATIENCE_MS = 28_000;
const MOST_TEXT = 4000;
const LONGEST_TITLE = 60;

export async function titleFor(prompts: readonly string[], tasks: Pick<TasksAgent, 'ask'>): Promise<string> {
  const question = `${TITLE_TASK}\n\n<mensagens>\n${prompts.join('\n\n').slice(0, MOST_TEXT)}\n</mensagens>\n`;
  return (await tasks.ask({ question, timeout: PATIENCE_MS, read: titleIn })).answer;
}

/** The last line: the shell's start-up files may have printed something before it. */
function titleIn(output: string): string | null {
  const line = output.trim().split('\n').at(-1)!.trim();
  const title = line.replace(/^["'“«*#\s]+|["'”»*.\s]+$/g, '');
  return title !== '' && title.length <= LONGEST_TITLE ? title : null;
}
