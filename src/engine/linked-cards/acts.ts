// Commands of agents about the cards that they reach: `kest SUBJECT COMMAND …`.
import { nodeOf } from '../../shared/folders.ts';
import type { Node } from '../../shared/workspace.ts';
import type { KestCall, KestSubject, Outcome } from '../agent-tool/index.ts';
import type { Workspaces } from '../workspaces/index.ts';
import { reachedFrom } from './reached.ts';

/** One command of an agent, with what it reaches. */
export interface Act {
  readonly call: KestCall;
  readonly own: Node;
  /** As they are now: the person may change them while the command waits for something. */
  readonly cards: readonly Node[];
  readonly words: readonly string[];
}

export interface ActsOptions extends Pick<KestSubject, 'name' | 'summary'> {
  readonly help: string;
  readonly workspaces: Pick<Workspaces, 'find'>;
  readonly commands: Readonly<Record<string, (act: Act) => string | Outcome | Promise<string | Outcome>>>;
}

export function actSubject({ name, summary, help, workspaces, commands }: ActsOptions): KestSubject {
  return {
    ...{ name, summary, asksAfar: true },
    async run(call) {
      const [wanted = 'help', ...words] = call.args;
      const command = Object.hasOwn(commands, wanted) ? commands[wanted] : undefined;
      if (!command || words.join() === '--help') {
        if (command || /^(help|-h|--help)$/.test(wanted)) return help;
        throw new Error(`there is no command "${wanted}"\n\n${help}`);
      }
      const own = nodeOf(workspaces.find(call.workspace)!, call.card)!;
      return command({
        ...{ call, own, words },
        get cards() {
          const workspace = workspaces.find(call.workspace);
          return workspace ? reachedFrom(workspace, call.card) : [];
        },
      });
    },
  };
}

/** The words at the end of a command; one word that is - stands for the standard input. */
export async function textOf(call: KestCall, words: readonly string[]): Promise<string> {
  const text = words.length === 1 && words[0] === '-' ? (await call.input()).replace(/\n$/, '') : words.join(' ');
  if (text.trim() === '') throw new Error('the text is missing');
  return text;
}
