// How a card's coding agent is started, in a terminal as for a chat: in its account and folder, with its conversation and what
// the person has chosen for it, in the person's login shell.
import { canBeginWith, codingAgent, type CodingAgent } from '../../shared/coding-agents.ts';
import type { Target } from '../../shared/target.ts';
import type { TerminalSpec } from '../../shared/workspace.ts';
import { told } from '../method.ts';
import { word } from '../quoted.ts';
import { needFolder } from '../terminals/in-folder.ts';
import type { Place } from '../terminals/places.ts';
import type { Start } from '../terminals/session.ts';
import { startCommand } from '../terminals/start-command.ts';
import type { Vault } from '../vault/index.ts';
import type { Launch } from '../workspaces/index.ts';
import { commandIn, inAccount } from './account-command.ts';
import type { Accounts, StoredAccount } from './accounts.ts';
import { fromApp } from '../chat/from-agent.ts';
import { agentCommand, continueLast } from './agent-arguments.ts';
import { briefed } from './briefing.ts';
import type { CardConversations } from './card-conversations.ts';
import { chosenOptions, type Choices } from './choices.ts';
import type { Conversations } from './conversations.ts';
import { withKey } from './key-hand-over.ts';
import { machineFiles } from './local-files.ts';

/** How the vault names an account. It keeps secrets of others too. */
export const ownerOf = ({ id }: Pick<StoredAccount, 'id'>): string => `agent-account:${id}`;
export const API_KEY = 'apiKey';

export interface AgentStartsOptions {
  readonly accounts: Accounts;
  readonly vault: Pick<Vault, 'get'>;
  readonly conversations: Conversations;
  readonly cards: CardConversations;
  choices(card: string): Choices;
  launch(card: string): Launch;
  /** The card's agent runs in another folder than the person chose. */
  moved(card: string, directory: string): void;
}

/** What an agent is started for. */
export interface Wish {
  /** The conversation stands in the command line. */
  readonly named: boolean;
  /** So do the person's choices. */
  readonly chosen: boolean;
  /** It hears what it finds around its card. */
  readonly told: boolean;
  /** The first message of a new conversation stands at the end: nobody else would write it. */
  readonly begins?: true;
  /** What comes behind them. */
  args(conversation: string | null): readonly string[];
}

const IN_TERMINAL: Wish = { named: true, chosen: true, told: true, begins: true, args: () => [] };

export interface AgentStart {
  readonly start: Start;
  readonly conversation: string | null;
  /** null: the main one. */
  readonly account: string | null;
}

interface TakenUp {
  readonly conversation: string | null;
  readonly directory: string | null;
}

/** A command line that finds more tools than the person's own shell. */
export interface WithTools {
  readonly command: readonly string[];
  readonly env: Readonly<Record<string, string>>;
}

export class AgentStarts {
  /** What agents are given beside the person's own tools. */
  tools: (card: string, command: readonly string[], target: Target) => Promise<WithTools> = (_card, command) =>
    Promise.resolve({ command, env: {} });
  /** What the card's agent is told at its start; null where it has none of these tools. */
  briefing: (spec: TerminalSpec) => Promise<string | null> = () => Promise.resolve(null);
  private readonly options: AgentStartsOptions;

  constructor(options: AgentStartsOptions) {
    this.options = options;
  }

  /** null for a card that runs no agent. */
  start(card: string, spec: TerminalSpec, place: Place): Promise<Start> | null {
    const agent = codingAgent(spec.agent);
    // a typed command stays until its agent has been taken over
    const isOwn = agent && (!this.options.launch(card).command || this.options.cards.get(card));
    return isOwn ? this.startAgent(card, agent, spec, place, IN_TERMINAL).then(({ start }) => start) : null;
  }

  /** The conversation that the card's agent goes on with when it starts. */
  async conversationOf(card: string, agent: CodingAgent, spec: TerminalSpec, place: Place): Promise<string | null> {
    return (await this.takenUp(card, agent, this.accountOf(agent, spec), spec, place)).conversation;
  }

  async startAgent(
    card: string,
    agent: CodingAgent,
    spec: TerminalSpec,
    place: Place,
    { named, chosen, told, begins, args }: Wish,
  ): Promise<AgentStart> {
    const { conversations, choices } = this.options;
    const account = this.accountOf(agent, spec);
    const { conversation, directory } = await this.takenUp(card, agent, account, spec, place);
    await needFolder(place.machine, directory);
    const options = [
      ...(chosen ? chosenOptions(agent, choices(card)) : []),
      ...(told ? await this.briefed(agent, spec, place) : []),
    ];
    const goesOn = conversation === null && this.continues(card) && !conversations.canRead(agent);
    const first = begins && conversation === null && !goesOn ? await this.firstMessage(card, agent, spec) : [];
    const command = goesOn
      ? continueLast(place.machine, agent)
      : [
          ...commandIn(place.machine, account, agent, named ? conversation : null, options),
          ...args(conversation),
          ...first,
        ];
    const start = { directory, ...(await this.inShell(card, command, { account, spec, place })) };
    return { start, conversation, account: account?.id ?? null };
  }

  /** What the person types in a terminal to go on with the card's conversation there; empty when there is none. */
  async lineElsewhere(card: string, agent: CodingAgent, spec: TerminalSpec, place: Place): Promise<string> {
    const account = this.accountOf(agent, spec);
    if (account?.kind === 'apiKey') {
      throw told('refused', 'A conta %@ entra com uma chave, que só os cartões recebem.', account.name);
    }
    const { conversation, directory } = await this.takenUp(card, agent, account, spec, place);
    if (conversation === null) return '';
    const folder = (await this.options.conversations.realPath(place, directory ?? '~')) ?? place.home;
    const command = inAccount(account, agentCommand(agent, conversation));
    return `cd ${word(folder)} && ${command.map(word).join(' ')}`;
  }

  /** The options that tell the agent what it finds around its card. */
  private async briefed(agent: CodingAgent, spec: TerminalSpec, place: Place): Promise<readonly string[]> {
    const text = await this.briefing(spec);
    if (text === null) return [];
    const { conversations } = this.options;
    return briefed(agent, text, async () => {
      const folder = await conversations.rootOf(place, 'codex', this.accountOf(agent, spec));
      return (await machineFiles(place.machine).read(`${folder}/config.toml`)) ?? '';
    });
  }

  private accountOf(agent: CodingAgent, spec: TerminalSpec): StoredAccount | undefined {
    const found = this.options.accounts.find(spec.account);
    return found?.agent === agent ? found : undefined;
  }

  /** Only once: an agent that starts again has its task already. One that cannot be told otherwise learns its part in a team here. */
  private async firstMessage(card: string, agent: CodingAgent, spec: TerminalSpec): Promise<readonly string[]> {
    const { cards, conversations, launch } = this.options;
    if (cards.get(card) || !canBeginWith(agent)) return [];
    const { message } = launch(card);
    if (conversations.canRead(agent)) return message ? [message] : [];
    const briefing = message || spec.maestro ? await this.briefing(spec) : null;
    const said = [briefing && fromApp(briefing), message].filter(Boolean);
    if (said.length === 0) return [];
    cards.set(card, { agent, account: this.accountOf(agent, spec)?.id ?? null, conversation: null });
    return [said.join('\n\n')];
  }

  /** With the account's key and the tools that agents have on this computer. */
  private async inShell(
    card: string,
    command: readonly string[],
    { account, spec, place }: { account: StoredAccount | undefined; spec: TerminalSpec; place: Place },
  ): Promise<Pick<Start, 'argv' | 'env'>> {
    const { env, machine, shell } = place;
    const key = account?.kind === 'apiKey' ? await this.options.vault.get(ownerOf(account), API_KEY) : null;
    const keyed = key === null ? command : await withKey(machine, key, command);
    const tools = await this.tools(card, keyed, spec.target);
    return { argv: startCommand(shell, tools.command), env: { ...env, ...tools.env } };
  }

  /** Its own conversation when it has had one, else what the person chose for the new card. */
  private async takenUp(
    card: string,
    agent: CodingAgent,
    account: StoredAccount | undefined,
    spec: TerminalSpec,
    place: Place,
  ): Promise<TakenUp> {
    const { conversations, cards, launch, moved } = this.options;
    const directory = spec.directory ?? null;
    /** With a home folder that has moved to another place, the card's own folder has too: there they go on. */
    const isGone = async (folder: string) => (await conversations.realPath(place, folder)) === null;
    const known = cards.get(card);
    if (known) {
      const { conversation } = known;
      const isSame = known.agent === agent && known.account === (account?.id ?? null);
      if (!isSame || conversation === null) return { conversation: null, directory };
      if (!conversations.canRead(agent)) return { conversation, directory };
      const folder = await conversations.folderOf(place, agent, account, conversation);
      if (folder === null) return { conversation: null, directory };
      return { conversation, directory: (await isGone(folder)) ? directory : folder };
    }
    const chosen = launch(card).conversation;
    if (chosen) {
      // Claude Code finds a conversation only from the folder in which it was held
      const own = agent === 'claude' && (await conversations.folderOf(place, agent, account, chosen));
      if (!own || own === (await conversations.realPath(place, directory ?? '~')) || (await isGone(own))) {
        return { conversation: chosen, directory };
      }
      moved(card, own);
      return { conversation: chosen, directory: own };
    }
    if (!this.continues(card)) return { conversation: null, directory };
    const [last] = await conversations.list(place, agent, account, directory ?? '~');
    return { conversation: last?.id ?? null, directory };
  }

  private continues(card: string): boolean {
    return this.options.launch(card).continueLast === true && !this.options.cards.get(card);
  }
}
