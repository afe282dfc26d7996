// The coding agents that run in cards now, and the conversations that they are in.
import { accountAgent } from '../../shared/agent-accounts.ts';
import { conversationID } from '../../shared/agent-command.ts';
import { codingAgent, type CodingAgent } from '../../shared/coding-agents.ts';
import { sameTarget, type Target } from '../../shared/target.ts';
import type { RunningAgent, RunningSession } from '../sessions/running.ts';
import type { Sessions } from '../sessions/sessions.ts';
import type { TerminalCard, TerminalCards } from '../sessions/terminal-cards.ts';
import type { Place, Places } from '../terminals/places.ts';
import { FOLDER_VARIABLE } from './account-folders.ts';
import type { Accounts } from './accounts.ts';
import { namedConversation } from './agent-arguments.ts';
import type { CardConversations } from './card-conversations.ts';
import type { Account, Conversations } from './conversations.ts';

export interface AgentInCard {
  readonly card: TerminalCard;
  readonly place: Place;
  readonly session: RunningSession;
  readonly running: RunningAgent;
  /** Started by hand. */
  readonly outside: boolean;
}

/** A conversation's file may be stamped a moment before its agent's start, which is known to the second. */
const TOLERANCE_MS = 2000;

const ENVIRONMENT = `tr '\\0' '\\n' <"/proc/$1/environ" 2>/dev/null | sed -n "s/^$2=//p"; exit 0`;

/** Codex locks the conversations that it writes in. Its subagents have later ones, and ids begin with their time. */
const WRITTEN = `
for pid; do ls -l "/proc/$pid/fd" 2>/dev/null; done |
  sed -n 's,.*/thread-writer-locks/\\([^/]*\\)\\.lock$,\\1,p' | sort | head -n 1
`;

export interface RunningAgentsOptions {
  readonly places: Places;
  readonly cards: TerminalCards;
  readonly sessions: Sessions;
  readonly accounts: Accounts;
  readonly conversations: Conversations;
  readonly known: CardConversations;
}

export class RunningAgents {
  private readonly options: RunningAgentsOptions;

  constructor(options: RunningAgentsOptions) {
    this.options = options;
  }

  /** Notes in which conversation a card's agent is, also when the card has left the canvas. */
  async remember(card: TerminalCard): Promise<void> {
    const { target } = card.terminal;
    if (codingAgent(card.terminal.agent) && this.options.places.isConnected(target)) {
      await this.conversations(await this.on(target, card));
    }
  }

  /** `also`: a card that stands on no canvas. */
  async on(target: Target, also?: TerminalCard): Promise<AgentInCard[]> {
    const { places, sessions, cards } = this.options;
    const place = await places.of(target);
    const running = await sessions.at(place, target);
    const all = also && !cards.get(also.id) ? [...cards.all(), also] : [...cards.all()];
    return all.flatMap((card): AgentInCard[] => {
      if (!sameTarget(card.terminal.target, target)) return [];
      const session = sessions.ofCard(card, running);
      if (!session?.agent) return [];
      return [{ card, place, session, running: session.agent, outside: !codingAgent(card.terminal.agent) }];
    });
  }

  /** The conversation that a card is in, or goes on with when its agent starts again. */
  async conversationIn(id: string): Promise<string | null> {
    const { cards, known, places } = this.options;
    const target = cards.get(id)?.terminal.target;
    const agents = target && places.isConnected(target) ? await this.on(target) : [];
    const found = await this.conversations(agents.filter(({ card }) => card.id === id));
    return found.get(id) ?? known.get(id)?.conversation ?? null;
  }

  /** The cards in which conversations of this agent are open now. */
  async owners(target: Target, agent: CodingAgent): Promise<Map<string, TerminalCard>> {
    const { cards, known } = this.options;
    const agents = (await this.on(target)).filter((one) => one.running.agent === agent);
    const found = await this.conversations(agents);
    // the agent behind a chat runs in no terminal
    const chats = [...cards.all()].filter(
      ({ terminal }) => terminal.chat && terminal.agent === agent && sameTarget(terminal.target, target),
    );
    const open = [...chats, ...agents.map(({ card }) => card)];
    return new Map(
      open.flatMap((card) => {
        const id = found.get(card.id) ?? (card.terminal.chat && known.get(card.id)?.conversation);
        return id ? [[id, card]] : [];
      }),
    );
  }

  /**
   * The conversations of agents that the person has started themselves, by card. Those of the app's own are noted: the person
   * may have gone to another one inside the agent.
   */
  async byHand(target: Target): Promise<ReadonlyMap<string, string>> {
    const agents = await this.on(target);
    const found = await this.conversations(agents);
    const outside = new Set(agents.flatMap((agent) => (agent.outside ? agent.card.id : [])));
    return new Map([...found].filter(([card]) => outside.has(card)));
  }

  /** Their conversations, by card. An agent in which nothing has been said yet has none. The app's own go on in them. */
  async conversations(agents: readonly AgentInCard[]): Promise<Map<string, string>> {
    const { cards, known } = this.options;
    const found = new Map<string, string>();
    const inChats = [...cards.all()].flatMap(
      ({ id, terminal }) => (terminal.chat && known.get(id)?.conversation) || [],
    );
    // the latest first: what began after it can only be its own
    for (const agent of agents.toSorted((one, other) => other.running.started - one.running.started)) {
      const own = known.get(agent.card.id)?.conversation;
      const id = await this.conversationOf(
        agent,
        new Set([...inChats.filter((one) => one !== own), ...found.values()]),
      );
      if (!id) continue;
      found.set(agent.card.id, id);
      if (agent.outside) continue;
      const account = agent.card.terminal.account ?? null;
      known.set(agent.card.id, { agent: agent.running.agent, account, conversation: id });
    }
    return found;
  }

  /** The account that an agent runs in; one that was started by hand tells by its environment. */
  async accountOf({ card, place, running, outside }: AgentInCard): Promise<Account> {
    const { accounts } = this.options;
    const agent = accountAgent(running.agent);
    if (!outside || !agent || place.machine.isWindows) return accounts.find(card.terminal.account);
    const variable = FOLDER_VARIABLE[agent];
    const { stdout } = await place.machine.run(['sh', '-c', ENVIRONMENT, 'sh', String(running.pids[0]), variable]);
    const folder = stdout.replace(/\n[^]*$/, '');
    if (!folder) return undefined;
    return (
      accounts.all.find((one) => one.folder === folder && sameTarget(one.target, card.terminal.target)) ?? { folder }
    );
  }

  private async conversationOf(agent: AgentInCard, taken: ReadonlySet<string>): Promise<string | null> {
    const { conversations } = this.options;
    const { place, session, running } = agent;
    const named = namedConversation(running.agent, running.args);
    if (!conversations.canRead(running.agent)) return named;
    const account = await this.accountOf(agent);
    if (running.agent === 'claude') {
      const [told] = (await conversations.runningClaudes(place, account, running.pids)).values();
      if (told) return told.id;
    }
    const kept = await conversations.list(place, running.agent, account, session.path);
    if (running.agent === 'codex' && !place.machine.isWindows) {
      const { stdout } = await place.machine.run(['sh', '-c', WRITTEN, 'sh', ...running.pids.map(String)]);
      const written = conversationID(stdout.trim());
      // one in which nothing has been said yet is kept nowhere
      if (written) return kept.some(({ id }) => id === written) ? written : named;
    }
    const free = kept.filter(({ id }) => !taken.has(id));
    const since = running.started - TOLERANCE_MS;
    const begun = free.find(({ created }) => created !== null && created >= since);
    return begun?.id ?? named ?? free.find(({ updated }) => updated >= since)?.id ?? null;
  }
}
