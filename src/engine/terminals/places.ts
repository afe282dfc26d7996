// Where cards' sessions run: this computer, and each server on which there is a card.
import { LOCAL, type Target } from '../../shared/target.ts';
import { socketOf, type TmuxServers } from '../sessions/running.ts';
import { Held } from './held.ts';
import type { Machine } from './machine.ts';
import type { CountedPlace } from './session-counts.ts';
import type { Keeper } from './session.ts';
import { Tmux } from './tmux.ts';

export interface Place {
  readonly machine: Machine;
  readonly home: string;
  /** null where there is no tmux. */
  readonly tmux: TmuxServers | null;
  readonly keeper: Keeper;
  /** The person's login shell there. */
  readonly shell: string;
  /** Variables that every terminal there gets beside its own. */
  readonly env: Readonly<Record<string, string>>;
}

/** A machine that is reached over the network. */
export interface DistantMachine extends Machine {
  /** `fresh` first drops a connection that no longer answers. */
  connect(options: { fresh: boolean }): Promise<{ shell: string; home: string; tmux: boolean }>;
  readonly environment: Readonly<Record<string, string>>;
}

/** tmux has a private folder for the sockets that it names itself; none of ours is known there. */
const DISTANT_SOCKET = ['-L', 'kestrun'];

export class Places {
  private readonly local: Place;
  private readonly host: (alias: string) => DistantMachine;
  private readonly distant = new Map<string, { machine: DistantMachine; keeper: Keeper }>();

  constructor(local: Place, host: (alias: string) => DistantMachine) {
    this.local = local;
    this.host = host;
  }

  /** Connects to a server first. `retry`: the card has lost its terminal there, or waits for it. */
  async of(target: Target, retry = false): Promise<Place> {
    if (target.kind === 'local') return this.local;
    const machine = this.host(target.alias);
    const { shell, home, tmux } = await machine.connect({ fresh: retry });
    let known = this.distant.get(target.alias);
    if (known?.machine !== machine) {
      known = { machine, keeper: tmux ? new Tmux(machine, DISTANT_SOCKET) : new Held(machine) };
      this.distant.set(target.alias, known);
    }
    const servers = tmux ? { socket: DISTANT_SOCKET } : null;
    return { machine, home, tmux: servers, keeper: known.keeper, shell, env: machine.environment };
  }

  isConnected(target: Target): boolean {
    return target.kind === 'local' || this.distant.get(target.alias)?.machine.connected === true;
  }

  /** Those whose sessions can be counted without connecting first. */
  counted(): CountedPlace[] {
    const { machine, keeper, tmux } = this.local;
    const open = [...this.distant].filter(([, distant]) => distant.machine.connected);
    return [
      counted(LOCAL, machine, keeper, tmux),
      ...open.map(([alias, distant]) => {
        const servers = distant.keeper instanceof Tmux ? { socket: DISTANT_SOCKET } : null;
        return counted({ kind: 'host', alias }, distant.machine, distant.keeper, servers);
      }),
    ];
  }
}

/** The person's own tmux counts too: its sessions can be brought onto the canvas. */
function counted(target: Target, machine: Machine, keeper: Keeper, tmux: TmuxServers | null): CountedPlace {
  const theirs = tmux && new Tmux(machine, socketOf(tmux, 'theirs'));
  const count = async (): Promise<number> => (await keeper.count()) + ((await theirs?.count()) ?? 0);
  return { target, tmux: tmux !== null, count };
}
