// Messages to agents in their cards, from the person and from other agents.
//
// An agent that asks for a permission would take the keys of a message for the answer. So nothing is typed while it asks, and
// another agent's message waits until none can begin to ask: Claude Code keeps its question when a message comes meanwhile, the
// others must have finished. Of agents that tell nothing about themselves nobody knows whether they ask.
import { setTimeout as pause } from 'node:timers/promises';
import { codingAgent, TRAITS, type CodingAgent } from '../../shared/coding-agents.ts';
import type { TailMessage } from '../../shared/history.ts';
import { Signal } from '../../shared/signal.ts';
import { AgentSigns } from '../attention/index.ts';
import type { Sign, SignSources } from '../attention/signs.ts';
import type { Chats } from '../chat/index.ts';
import { fromAgent } from '../chat/from-agent.ts';
import { told } from '../method.ts';
import { paneIn } from '../sessions/held-pane.ts';
import type { TerminalCards } from '../sessions/terminal-cards.ts';
import type { Places } from '../terminals/places.ts';
import type { Accounts } from './accounts.ts';
import type { Conversations } from './conversations.ts';
import type { LastTurn } from './kept-conversation.ts';
import { isBegun } from './message-box.ts';
import type { AgentInCard, RunningAgents } from './running-agents.ts';

export interface MessagesOptions extends SignSources {
  readonly cards: TerminalCards;
  readonly running: RunningAgents;
  readonly places: Places;
  readonly accounts: Accounts;
  readonly conversations: Conversations;
  readonly chats: Pick<Chats, 'say' | 'signOf'>;
}

/** The commands of agents have a limit of their own, mostly two minutes. */
const PATIENCE_MS = 90_000;
const LOOK_MS = 1000;
const PATIENT_LOOK_MS = 3000;
const LONGEST_TURN_MS = 3_600_000;

/** A message would end what the person is typing there. */
const TYPING_MS = 3000;

/** A Claude Code that tells nothing of itself still asks whether it may trust the folder. */
const takesMessage = ({ doing, turn }: Sign, agent: CodingAgent): boolean =>
  agent === 'claude' ? doing !== 'asking' && turn !== '' : doing === 'still' || doing === 'behind';

export class Messages {
  /** An agent has got a message from another one. */
  readonly told = new Signal<string>();
  private readonly options: MessagesOptions;
  private readonly signs: AgentSigns;

  constructor(options: MessagesOptions) {
    this.options = options;
    this.signs = new AgentSigns(options);
  }

  /** Of an agent on a server that is not connected nobody knows what it does. */
  isInReach(id: string): boolean {
    const target = this.options.cards.get(id)?.terminal.target;
    return target !== undefined && this.options.places.isConnected(target);
  }

  /** What the card's agent does; null when none runs there, or its server is not connected. */
  async doing(id: string): Promise<Sign['doing'] | null> {
    const agent = this.isInReach(id) ? await this.agentIn(id) : undefined;
    return agent ? (await this.signOf(agent)).doing : (this.options.chats.signOf(id)?.doing ?? null);
  }

  /** The end of the card's conversation, in its order. */
  async last(id: string): Promise<TailMessage[]> {
    const kept = await this.conversationOf(id);
    return kept ? this.options.conversations.tail(...kept) : [];
  }

  /** How the agent's last turn has ended; null when nobody can read it. */
  async lastTurn(id: string): Promise<LastTurn | null> {
    const kept = await this.conversationOf(id);
    return kept && this.options.conversations.lastTurn(...kept);
  }

  private async conversationOf(id: string): Promise<Parameters<Conversations['tail']> | null> {
    const { accounts, cards, places, running } = this.options;
    const { agent: name, target, account } = cards.get(id)?.terminal ?? {};
    const agent = codingAgent(name);
    const conversation = agent && (await running.conversationIn(id));
    return agent && target && conversation
      ? [await places.of(target), agent, accounts.find(account), conversation]
      : null;
  }

  /** What the person wrote elsewhere. Only to an agent: a shell would run the lines of the text. */
  async send(id: string, text: string): Promise<void> {
    if (await this.options.chats.say(id, text)) return;
    const agent = await this.agentIn(id);
    if (!agent) throw told('refused', 'Nenhum agente está rodando neste terminal.');
    if ((await this.signOf(agent)).doing === 'asking')
      throw told('refused', 'O agente espera uma resposta sua no terminal.');
    if (await this.isBegun(agent)) throw told('refused', 'No terminal do agente há uma mensagem começada.');
    await this.type(agent, text);
  }

  /** What another agent wants to tell. The errors are for that one. `mustStill` throws when it may no longer, after a wait. */
  async tell(id: string, sender: string, text: string, signal: AbortSignal, mustStill = (): void => {}): Promise<void> {
    const message = fromAgent(sender, text);
    if (await this.options.chats.say(id, message)) return this.told.emit(id);
    for (const end = performance.now() + PATIENCE_MS; ; await pause(LOOK_MS, null, { signal })) {
      const agent = await this.agentIn(id);
      if (!agent) throw new Error('no agent runs in this card');
      const { agent: kind } = agent.running;
      if (!this.options.conversations.canRead(kind)) {
        throw new Error(
          `${TRAITS[kind].label} does not show whether it waits for a permission, which a message could give`,
        );
      }
      const sign = await this.signOf(agent);
      const isWriting = this.options.typedIn(id, TYPING_MS) || (await this.isBegun(agent));
      if (takesMessage(sign, kind) && !isWriting) {
        mustStill();
        await this.type(agent, message);
        return this.told.emit(id);
      }
      if (performance.now() < end) continue;
      const why = sign.doing === 'asking' ? 'waits for an answer of the person' : 'is still working';
      throw new Error(
        `nothing was sent: ${isWriting ? 'the person is writing a message there' : `the agent ${why}`}. Try again later`,
      );
    }
  }

  /** What has become of the agent's card. It waits for a long turn to end, as long as it is still wanted. */
  async inform(id: string, text: string, isWanted: () => boolean): Promise<void> {
    if (await this.options.chats.say(id, text)) return;
    const end = performance.now() + LONGEST_TURN_MS;
    for (; isWanted() && performance.now() < end; await pause(PATIENT_LOOK_MS)) {
      const agent = await this.agentIn(id);
      if (!agent || !this.options.conversations.canRead(agent.running.agent)) return;
      if (this.options.typedIn(id, TYPING_MS)) continue;
      if (!takesMessage(await this.signOf(agent), agent.running.agent) || (await this.isBegun(agent))) continue;
      return this.type(agent, text);
    }
  }

  private async agentIn(id: string): Promise<AgentInCard | undefined> {
    const card = this.options.cards.get(id);
    return card && (await this.options.running.on(card.terminal.target)).find((one) => one.card.id === id);
  }

  private async signOf(agent: AgentInCard): Promise<Sign> {
    return (await this.signs.read([agent])).get(agent.card.id)!;
  }

  /** The person may have gone in the middle of a message. */
  private async isBegun({ place, session, running }: AgentInCard): Promise<boolean> {
    const look = await paneIn(place, session.server, running.pane).look();
    return look !== null && isBegun(look);
  }

  private async type({ place, session, running }: AgentInCard, text: string): Promise<void> {
    await paneIn(place, session.server, running.pane).send(text);
  }
}
