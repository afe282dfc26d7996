// The agents that can speak with this program in place of a person, each in its own documented way.
import { canChat, codingAgent, type ChattingAgent } from '../../shared/coding-agents.ts';
import { claudeArguments } from './claude/arguments.ts';
import { ClaudeDriver } from './claude/driver.ts';
import { CodexDriver } from './codex/driver.ts';
import type { Opening, ChatDriver, Choices } from './driver.ts';

export interface ChatAgent {
  /** Its conversation stands in the command line. */
  readonly named: boolean;
  /** It tells the whole conversation itself when it takes one up; otherwise its file is read. */
  readonly tells: boolean;
  readonly args: (choices: Choices) => readonly string[];
  readonly open: (opening: Opening) => ChatDriver;
}

const AGENTS: Readonly<Record<ChattingAgent, ChatAgent>> = {
  claude: {
    ...{ named: true, tells: false, args: claudeArguments },
    open: ({ child, page, events, choices }) => new ClaudeDriver(child, page, events, choices),
  },
  codex: {
    ...{ named: false, tells: true, args: () => ['app-server'] },
    open: (opening) => new CodexDriver(opening),
  },
};

export function chatAgent(agent: string | null | undefined): ChatAgent | undefined {
  const known = codingAgent(agent);
  return known && canChat(known) ? AGENTS[known] : undefined;
}
