// Where cards' sessions run: this computer, and each server on which there is a card.
import type { Target } from '../../shared/target.ts';
import { Held } from './held.ts';
import type { Machine } from './machine.ts';
import type { Keeper } from './session.ts';
import { Tmux } from './tmux.ts';

export interface Place {
  readonly keeper: Keeper;
  /** The person's login shell there. */
  readonly shell: string;
  /** Variables that every terminal there gets beside its own. */
  readonly env: Readonly<Record<string, string>>;
}

/** A machine that is reached over the network. */
export interface DistantMachine extends Machine {
  /** `fresh` first drops a connection that no longer answers. */
  connect(options: { fresh: boolean }): Promise<{ shell: string; tmux: boolean }>;
  readonly environment: Readonly<Record<string, string>>;
}

/** tmux has a private folder for the sockets that it names itself; none of ours is known there. */
const DISTANT_SOCKET = ['-L', 'kestrun'];

export class Places {
  private readonly local: Place;
  private readonly host: (alias: string) => DistantMachine;
  private readonly keepers = new WeakMap<DistantMachine, Keeper>();

  constructor(local: Place, host: (alias: string) => DistantMachine) {
    this.local = local;
    this.host = host;
  }

  /** Connects to a server first. `retry`: the card has lost its terminal there, or waits for it. */
  async of(target: Target, retry = false): Promise<Place> {
    if (target.kind === 'local') return this.local;
    const machine = this.host(target.alias);
    const { shell, tmux } = await machine.connect({ fresh: retry });
    let keeper = this.keepers.get(machine);
    if (!keeper) this.keepers.set(machine, (keeper = tmux ? new Tmux(machine, DISTANT_SOCKET) : new Held(machine)));
    return { keeper, shell, env: machine.environment };
  }
}
