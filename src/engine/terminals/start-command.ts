// The command line of a terminal card: the person's login shell, or in it the card's command or coding agent.
import { basename } from 'node:path';
import { CODING_AGENTS, TRAITS, type CodingAgent } from '../../shared/coding-agents.ts';
import type { TerminalSpec } from '../../shared/workspace.ts';
import type { Launch } from '../workspaces/index.ts';

const RESUME: Readonly<Record<CodingAgent, { conversation: readonly string[]; last: readonly string[] }>> = {
  claude: { conversation: ['--resume'], last: ['--continue'] },
  codex: { conversation: ['resume'], last: ['resume', '--last'] },
  cursor: { conversation: ['--resume'], last: ['--continue'] },
  antigravity: { conversation: ['--conversation'], last: ['--continue'] },
};

const CONVERSATION = /^[A-Za-z0-9][\w.:-]{0,199}$/;

/** The shell reads its start-up files for commands too, since they make up the path on which agents are found. */
export function startCommand(shell: string, spec: TerminalSpec, launch: Launch): string[] {
  if (launch.command) return [shell, '-lic', launch.command];
  const agent = CODING_AGENTS.find((name) => name === spec.agent);
  if (!agent) return [shell, '-l'];
  const { program } = TRAITS[agent];
  if (launch.conversation && CONVERSATION.test(launch.conversation)) {
    return [...running(shell), program, ...RESUME[agent].conversation, launch.conversation];
  }
  // an agent that has no last conversation here ends with an error
  if (launch.continueLast) return [shell, '-lic', `${program} ${RESUME[agent].last.join(' ')} || exec ${program}`];
  return [...running(shell), program];
}

/** Runs what follows as separate arguments, which the shell does not read as its own language. */
function running(shell: string): string[] {
  return basename(shell) === 'fish' ? [shell, '-lic', 'exec $argv'] : [shell, '-lic', 'exec "$@"', shell];
}
