// Keeps the servers connected on which the person has agents, also while none of their cards is open. It never asks the
// person anything: a server that needs them waits until they have opened a card there, or mended its settings.
import { codingAgent } from '../../shared/coding-agents.ts';
import { machineKey, type Target } from '../../shared/target.ts';
import { EngineError } from '../method.ts';
import type { TerminalCards } from '../sessions/terminal-cards.ts';
import type { Places } from '../terminals/places.ts';

const FIRST_WAIT_MS = 60_000;
const LONGEST_WAIT_MS = 900_000;

export class Reach {
  private readonly places: Pick<Places, 'reach' | 'isConnected'>;
  private readonly cards: Pick<TerminalCards, 'all'>;
  /** When each server that could not be reached is tried again. */
  private readonly waits = new Map<string, { until: number; length: number }>();

  constructor(places: Reach['places'], cards: Reach['cards']) {
    this.places = places;
    this.cards = cards;
  }

  keep(): void {
    const withAgents = [...this.cards.all()].filter(({ terminal }) => codingAgent(terminal.agent));
    const targets = new Map(withAgents.map(({ terminal: { target } }) => [machineKey(target), target]));
    for (const [key, target] of targets) {
      if (this.places.isConnected(target)) this.waits.delete(key);
      else if (Date.now() >= (this.waits.get(key)?.until ?? 0)) void this.connect(key, target);
    }
  }

  private async connect(key: string, target: Target): Promise<void> {
    const length = Math.min((this.waits.get(key)?.length ?? FIRST_WAIT_MS / 2) * 2, LONGEST_WAIT_MS);
    this.waits.set(key, { until: Infinity, length }); // one try at a time
    try {
      await this.places.reach(target);
      this.waits.delete(key);
    } catch (error) {
      const needsPerson = error instanceof EngineError && error.code === 'refused';
      if (needsPerson) this.waits.delete(key);
      else this.waits.set(key, { until: Date.now() + length, length });
    }
  }
}
