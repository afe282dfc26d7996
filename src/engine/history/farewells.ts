// Ends the sessions of closed cards, some seconds after the closing: as long as its notice offers to undo, the card comes
// back with all that runs in it. What can be kept of a session is kept first.

import { setTimeout as pause } from 'node:timers/promises';
import { codingAgent } from '../../shared/coding-agents.ts';
import { report } from '../../shared/report.ts';
import type { Node, TerminalSpec } from '../../shared/workspace.ts';
import type { TerminalCard } from '../sessions/terminal-cards.ts';
import type { EndedCard, Terminals } from '../terminals/index.ts';
import type { LeftBehind } from '../terminals/last-screen.ts';
import type { ClosedCards, KeptCard } from './closed-cards.ts';
import type { LeftBehinds } from './left-behind.ts';

/** The notice stays for 8 s, and the wish to undo needs its time to arrive. */
export const GRACE_MS = 10_000;

/** A server that is away is not called only to end something there. */
const AGAIN_MS = 60_000;

/** A server that does not answer holds nobody up. */
const PATIENCE_MS = 3000;

export interface FarewellOptions {
  readonly closed: ClosedCards;
  readonly left: LeftBehinds;
  readonly terminals: Pick<Terminals, 'end' | 'keeperFor' | 'places'>;
  /** Notes in which conversation the card's agent is. */
  remember(card: TerminalCard): Promise<void>;
}

export class Farewells {
  private readonly options: FarewellOptions;

  constructor(options: FarewellOptions) {
    this.options = options;
  }

  /** An earlier engine may have gone before the time had come. */
  resume(): void {
    for (const card of this.options.closed.ending()) this.schedule(card);
  }

  schedule(card: KeptCard): void {
    if (card.endsAt !== null) this.endLater(card, card.endsAt - Date.now());
  }

  private endLater(card: KeptCard, wait: number): void {
    setTimeout(() => void this.endIfAway(card).catch(report), Math.max(0, wait)).unref();
  }

  private async endIfAway(card: KeptCard): Promise<void> {
    const { closed, terminals } = this.options;
    const { node, workspace, endsAt } = card;
    const isAway = (): boolean => closed.get(node.id)?.endsAt === endsAt; // not when it was closed once more
    if (!isAway()) return;
    if (node.terminal && !terminals.places.isConnected(node.terminal.target)) return this.endLater(card, AGAIN_MS);
    await this.end(workspace, node, isAway);
    closed.ended(card);
  }

  /** `stillWanted` is asked when everything is kept: nothing can be taken back then. */
  async end(workspace: string, node: Node, stillWanted: () => boolean = () => true): Promise<void> {
    const { terminals, left } = this.options;
    const { id, terminal } = node;
    if (!terminal) return;
    const behind = codingAgent(terminal.agent) ? null : await this.leftBy({ id, terminal });
    await this.remember(workspace, node);
    if (!stillWanted()) return;
    if (behind) left.keep(id, behind);
    await terminals.end({ id, terminal });
  }

  /** Agents that have ended by themselves leave their last screen; their conversations tell more when they go on. */
  async clear(nodes: readonly Node[]): Promise<void> {
    const { terminals } = this.options;
    const agents = nodes.filter(hasTerminal).filter(({ terminal }) => codingAgent(terminal.agent));
    const clearing = agents.map(async (card) => {
      if (!terminals.places.isConnected(card.terminal.target)) return;
      const keeper = await terminals.keeperFor(card);
      if (!(await keeper.runs(card.id))) await keeper.end(card.id);
    });
    await Promise.race([Promise.allSettled(clearing), pause(PATIENCE_MS, null, { ref: false })]);
  }

  /** A card that cannot be looked at now goes on with what is known of it. */
  async remember(workspace: string, { id, title, terminal }: Node): Promise<void> {
    if (terminal) await this.options.remember({ workspace, id, title, terminal }).catch(report);
  }

  /** null when there is no session. */
  private async leftBy(card: EndedCard): Promise<LeftBehind | null> {
    const keeper = await this.options.terminals.keeperFor(card);
    const screen = await keeper.screen(card.id);
    return screen && { screen, directory: await keeper.directory(card.id) };
  }
}

export const hasTerminal = (node: Node): node is Node & { readonly terminal: TerminalSpec } =>
  node.terminal !== undefined;
