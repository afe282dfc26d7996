// Looks at the cards' sessions from time to time, as long as a window is open: which agents were started by hand, and in
// which conversation each of the app's own agents is, so that it can go on there after the computer was off.
import { codingAgent, type CodingAgent } from '../../shared/coding-agents.ts';
import { report } from '../../shared/report.ts';
import type { ConversionPhase } from '../../shared/running-sessions.ts';
import { machineKey, sameTarget, type Target } from '../../shared/target.ts';
import type { Events } from '../method.ts';
import { StateEvent } from '../state-event.ts';
import type { TerminalCard, TerminalCards } from '../sessions/terminal-cards.ts';
import type { Terminals } from '../terminals/index.ts';
import type { Places } from '../terminals/places.ts';
import type { Attention } from '../attention/index.ts';
import type { AgentInCard, RunningAgents } from './running-agents.ts';

export interface AgentWatchOptions {
  readonly places: Places;
  readonly cards: TerminalCards;
  readonly running: RunningAgents;
  readonly events: Events;
  readonly converting: ReadonlyMap<string, ConversionPhase>;
  readonly attention: Pick<Attention, 'prepare' | 'follow' | 'tell' | 'isBusy'>;
  readonly terminals: Pick<Terminals, 'takeStir'>;
  /** The card's agent has begun a conversation. */
  inConversation(card: TerminalCard): void;
}

const TURN_MS = 3000;
/** In turns: a server is asked over the network, and finding a conversation takes longer than finding its agent. */
const SERVER_EVERY = 2;
const CONVERSATIONS_EVERY = 5;
/** While no agent works, and nothing is typed or printed in any open terminal for so long, only one look in so many is taken. */
const CALM_TURNS = 10;

export class AgentWatch {
  private readonly options: AgentWatchOptions;
  private readonly changed: StateEvent;
  private readonly outside = new Map<string, CodingAgent>();
  private readonly busy = new Set<string>();
  private timer: NodeJS.Timeout | undefined;
  private turn = 0;
  private calm = 0;

  constructor(options: AgentWatchOptions) {
    this.options = options;
    this.changed = new StateEvent(options.events, 'agents.external');
  }

  /** As it goes to the window. */
  get state(): { cards: Record<string, CodingAgent>; converting: Record<string, ConversionPhase> } {
    const { cards, converting } = this.options;
    // one that has just been taken over is no longer outside, whatever was seen last
    const outside = [...this.outside].filter(([card]) => !codingAgent(cards.get(card)?.terminal.agent));
    return { cards: Object.fromEntries(outside), converting: Object.fromEntries(converting) };
  }

  start(): void {
    this.changed.forget();
    this.turn = 0;
    this.calm = 0;
    this.timer ??= setInterval(() => this.look(), TURN_MS).unref();
  }

  stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
  }

  announce(): void {
    this.changed.tell(this.state);
  }

  private look(): void {
    const turn = this.turn++;
    const isCalm = !this.options.terminals.takeStir() && !this.options.attention.isBusy;
    this.calm = isCalm ? this.calm + 1 : 0;
    if (this.calm > CALM_TURNS && turn % CALM_TURNS !== 0) return;
    this.options.attention.prepare();
    const targets = new Map(
      [...this.options.cards.all()].map(({ terminal: { target } }) => [machineKey(target), target]),
    );
    for (const [key, target] of targets) {
      const every = target.kind === 'local' ? 1 : SERVER_EVERY;
      if (turn % every !== 0 || this.busy.has(key) || !this.options.places.isConnected(target)) continue;
      this.busy.add(key);
      this.lookAt(target, turn % (every * CONVERSATIONS_EVERY) === 0)
        .catch(report)
        .finally(() => this.busy.delete(key));
    }
    for (const card of this.outside.keys()) if (!this.options.cards.get(card)) this.outside.delete(card);
    this.announce();
    this.options.attention.tell(); // cards and connections go too
  }

  private async lookAt(target: Target, withConversations: boolean): Promise<void> {
    const { cards, running } = this.options;
    const agents = await running.on(target);
    const outside = new Map(
      agents.filter((one) => one.outside).map(({ card, running: { agent } }) => [card.id, agent]),
    );
    for (const { id, terminal } of cards.all()) {
      if (!sameTarget(terminal.target, target)) continue;
      const agent = outside.get(id);
      if (agent) this.outside.set(id, agent);
      else this.outside.delete(id);
    }
    this.announce();
    await this.options.attention.follow(target, agents);
    if (withConversations) await this.keepConversations(agents);
  }

  private async keepConversations(agents: readonly AgentInCard[]): Promise<void> {
    const own = agents.filter(({ card, running }) => codingAgent(card.terminal.agent) === running.agent);
    const found = await this.options.running.conversations(own);
    for (const { card } of own) if (found.has(card.id)) this.options.inConversation(card);
  }
}
