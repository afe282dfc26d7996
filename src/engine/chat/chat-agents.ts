// The agents that can speak with this program in place of a person, each in its own documented way.
import { canChat, codingAgent, type ChattingAgent } from '../../shared/coding-agents.ts';
import type { Wish } from '../agents/agent-starts.ts';
import { ClaudeDriver } from './claude/driver.ts';
import { CodexDriver } from './codex/driver.ts';
import type { Opening, ChatDriver } from './driver.ts';

export interface ChatAgent extends Wish {
  /** It tells the whole conversation itself when it takes one up; otherwise its file is read. */
  readonly tells: boolean;
  readonly env?: Readonly<Record<string, string>>;
  readonly open: (opening: Opening) => ChatDriver;
}

const FOR_CLAUDE = [
  ...['--print', '--verbose', '--input-format=stream-json', '--output-format=stream-json'],
  ...['--include-partial-messages', '--permission-prompt-tool=stdio'],
];

const AGENTS: Readonly<Record<ChattingAgent, ChatAgent>> = {
  claude: {
    ...{ named: true, chosen: true, told: true, tells: false, args: () => FOR_CLAUDE },
    env: { CLAUDE_CODE_ENABLE_TODO_TOOLS: '1' }, // without a terminal it keeps no list of its tasks otherwise
    open: ({ child, page, events, choices }) => new ClaudeDriver(child, page, events, choices),
  },
  codex: {
    ...{ named: false, chosen: false, told: true, tells: true, args: () => ['app-server'] },
    open: (opening) => new CodexDriver(opening),
  },
};

export function chatAgent(agent: string | null | undefined): ChatAgent | undefined {
  const known = codingAgent(agent);
  return known && canChat(known) ? AGENTS[known] : undefined;
}
