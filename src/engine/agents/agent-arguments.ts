// How each coding agent is started: its program with the conversation that it takes up.
import { conversationID, parseAgentLine } from '../../shared/agent-command.ts';
import { TRAITS, type CodingAgent } from '../../shared/coding-agents.ts';
import type { Machine } from '../terminals/machine.ts';

const RESUME: Readonly<Record<CodingAgent, readonly string[]>> = {
  claude: ['--resume'],
  codex: ['resume'],
  cursor: ['--resume'],
  antigravity: ['--conversation'],
};

/** An id that could pass for an option starts a new conversation. */
export function agentCommand(
  agent: CodingAgent,
  conversation: string | null,
  options: readonly string[] = [],
): string[] {
  const id = conversationID(conversation ?? '');
  return [TRAITS[agent].program, ...options, ...(id ? [...RESUME[agent], id] : [])];
}

/**
 * Codex with a server of its own, since the one that its terminals share has the variables of the first and keeps the
 * conversations of those that have ended; and with a shell that leaves the path as it is. A version that does not know these
 * options would not start with them.
 */
const CODEX = `
own='--no-daemon -c allow_login_shell=false'
codex $own features list </dev/null >/dev/null 2>&1 && set -- $own "$@"
exec codex "$@"
`;

/** The agent's command line as this program starts it. Windows may have no shell for scripts. */
export const startedCommand = ({ isWindows }: Machine, [program = '', ...args]: readonly string[]): string[] =>
  program === 'codex' && !isWindows ? ['sh', '-c', CODEX, program, ...args] : [program, ...args];

/** The conversation that a running agent was told to take up. In the command lines above it stands last. */
export function namedConversation(agent: CodingAgent, args: string): string | null {
  const line = parseAgentLine(args);
  if (line) return line.start.kind === 'conversation' ? line.start.id : null;
  const [before = '', id = ''] = args.split(' ').slice(-2);
  return RESUME[agent].includes(before) ? (conversationID(id) ?? null) : null;
}

const CONTINUE = `
trap : INT QUIT
began=$(date +%s)
"$1" --continue
code=$?
test "$code" -eq 0 || test "$(($(date +%s) - began))" -gt 5 && exit "$code"
exec "$1"
`;

/**
 * For agents whose conversations only they themselves can read. One that has no last conversation in the folder ends at
 * once with an error; then it starts a new one.
 */
export function continueLast({ isWindows }: Machine, agent: CodingAgent): string[] {
  const { program } = TRAITS[agent];
  return isWindows
    ? ['cmd', '/d', '/s', '/c', `"${program} --continue || ${program}"`]
    : ['sh', '-c', CONTINUE, 'sh', program];
}
