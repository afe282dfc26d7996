// What the agents in cards do, as they themselves tell it:
//
//   Claude Code   sessions/PID.json below its account's folder
//   Codex         the terminal's title (a spinner, or that it needs an answer), and its conversation
//   the others    nothing; but they draw a spinner as long as they work, so one that prints nothing waits
import type { Account, Conversations } from '../agents/conversations.ts';
import type { RunningClaude } from '../agents/claude-conversations.ts';
import { saidLine } from '../agents/json-text.ts';
import type { LastTurn } from '../agents/kept-conversation.ts';
import type { AgentInCard, RunningAgents } from '../agents/running-agents.ts';
import { stoppedBy } from '../agents/service-fault.ts';

export interface Sign {
  /** `behind`: its turn has ended, and a command that it started goes on. */
  readonly doing: 'working' | 'asking' | 'behind' | 'still';
  /** When it differs, the agent did something since the last look, whatever it does now. */
  readonly turn: string;
  /** Why it asks. */
  readonly reason: string;
}

/** What the person is told of an agent that has stopped. */
export interface Ending {
  readonly reason: string;
  readonly text: string;
  /** Its last message as a whole, when that is known. */
  readonly message?: string;
}

/** `said`: the agent's last message. That of a failure names it once more. */
export function endingWith(reason: string, said: string): Ending {
  const line = saidLine(said);
  return { reason, text: reason === 'Terminou' ? line : line.replace(/^API Error: /, ''), message: said };
}

export interface SignSources {
  readonly running: Pick<RunningAgents, 'accountOf' | 'conversations'>;
  readonly conversations: Pick<Conversations, 'runningClaudes' | 'lastTurn' | 'canRead'>;
  /** Whether the person has typed in the card within this time. */
  typedIn(card: string, milliseconds: number): boolean;
}

const SPINNER = /^[\u2800-\u28ff]/;
const NEEDS_ANSWER = /^\[ [!.] \] /;

/** What the person types is printed too. */
const ECHO_MS = 1500;

const CLAUDE: Readonly<Record<string, Sign['doing']>> = {
  busy: 'working',
  waiting: 'asking',
  shell: 'behind',
  idle: 'still',
};

/** An agent at the last look. */
interface Seen extends Sign {
  readonly pid: number | undefined;
  readonly printed: number;
  /** How many looks in a row found that it had printed more. */
  readonly spinning: number;
}

export class AgentSigns {
  private readonly sources: SignSources;
  private readonly seen = new Map<string, Seen>();
  /** An agent stays in its account as long as it runs. */
  private readonly accounts = new Map<string, { pid: number; account: Promise<Account> }>();

  constructor(sources: SignSources) {
    this.sources = sources;
  }

  /** By card. */
  async read(agents: readonly AgentInCard[]): Promise<Map<string, Sign>> {
    const claudes = await this.claudes(agents.filter(({ running }) => running.agent === 'claude'));
    const read = agents.map(async (agent): Promise<[string, Sign]> => {
      const { id } = agent.card;
      const claude = claudes.get(id);
      return [id, claude ? claudeSign(claude) : await this.byScreen(agent)];
    });
    return new Map(await Promise.all(read));
  }

  /** What an agent that has stopped said last, or wants to do. null: the person broke it off. */
  async ending(agent: AgentInCard): Promise<Ending | null> {
    const turn = await this.lastTurn(agent);
    if (turn?.state === 'aborted') return null;
    const { fault = null, text = '' } = turn ?? {};
    return endingWith(fault ? stoppedBy(fault) : 'Terminou', text);
  }

  forget(card: string): void {
    this.seen.delete(card);
    this.accounts.delete(card);
  }

  private accountOf(agent: AgentInCard): Promise<Account> {
    const [pid = 0] = agent.running.pids;
    const known = this.accounts.get(agent.card.id);
    if (known?.pid === pid) return known.account;
    const account = this.sources.running.accountOf(agent);
    account.catch(() => this.accounts.delete(agent.card.id));
    this.accounts.set(agent.card.id, { pid, account });
    return account;
  }

  private async byScreen(agent: AgentInCard): Promise<Sign> {
    const { card, running } = agent;
    const { printed, title } = running;
    const [pid] = running.pids;
    const last = this.seen.get(card.id);
    const before = last?.pid === pid ? last : undefined;
    const hasPrinted = before !== undefined && printed !== before.printed;
    const spinning = hasPrinted && !this.sources.typedIn(card.id, ECHO_MS) ? before.spinning + 1 : 0;
    const { canRead } = this.sources.conversations;
    const isSpinning = SPINNER.test(title) || (spinning > 1 && !canRead(running.agent)); // once: it was drawn anew
    let doing: Sign['doing'] = NEEDS_ANSWER.test(title) ? 'asking' : isSpinning ? 'working' : 'still';
    let turn = before?.turn ?? '';
    if (doing === 'still' && (hasPrinted || before?.doing === 'working')) {
      const last = await this.lastTurn(agent);
      if (last?.state === 'open') doing = 'working'; // its title tells nothing
      turn = last?.id ?? turn;
    }
    const sign = { doing, turn, reason: 'Pediu permissão' };
    this.seen.set(card.id, { ...sign, pid, printed, spinning });
    return sign;
  }

  private async lastTurn(agent: AgentInCard): Promise<LastTurn | null> {
    const { running, conversations } = this.sources;
    if (!conversations.canRead(agent.running.agent)) return null;
    const id = (await running.conversations([agent])).get(agent.card.id);
    return id ? conversations.lastTurn(agent.place, agent.running.agent, await this.accountOf(agent), id) : null;
  }

  /** One question for each account. */
  private async claudes(agents: readonly AgentInCard[]): Promise<Map<string, RunningClaude>> {
    const accounts = new Map<string, { account: Account; agents: AgentInCard[] }>();
    for (const agent of agents) {
      const account = await this.accountOf(agent);
      const known = accounts.get(account?.folder ?? '') ?? { account, agents: [] };
      accounts.set(account?.folder ?? '', { account, agents: [...known.agents, agent] });
    }
    const found = new Map<string, RunningClaude>();
    for (const { account, agents: own } of accounts.values()) {
      const pids = own.flatMap(({ running }) => running.pids);
      const told = await this.sources.conversations.runningClaudes(own[0]!.place, account, pids);
      for (const { card, running } of own) {
        const one = running.pids.map((pid) => told.get(pid)).find((claude) => claude?.status);
        if (one) found.set(card.id, one);
      }
    }
    return found;
  }
}

function claudeSign({ status, waitingFor, since }: RunningClaude): Sign {
  const reason = /input/.test(waitingFor) ? 'Perguntou' : 'Pediu permissão';
  return { doing: CLAUDE[status ?? ''] ?? 'working', turn: since, reason };
}
