// Where cards' sessions run: this computer, and each server on which there is a card.
import { LOCAL, type Target } from '../../shared/target.ts';
import { Held } from './held.ts';
import type { Machine } from './machine.ts';
import type { CountedPlace } from './session-counts.ts';
import type { Keeper } from './session.ts';
import { Tmux } from './tmux.ts';
import { socketOf, type TmuxServers } from './tmux-servers.ts';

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
  /** For those who ask again and again: a log-in that has just failed is not tried anew for them. */
  reach(): Promise<unknown>;
  readonly environment: Readonly<Record<string, string>>;
}

interface Distant extends Pick<Place, 'keeper' | 'tmux'> {
  readonly machine: DistantMachine;
}

/** tmux has a private folder for the sockets that it names itself; none of ours is known there. */
const DISTANT_TMUX: TmuxServers = { socket: ['-L', 'kestrun'] };

function distant(machine: DistantMachine, hasTmux: boolean): Distant {
  return hasTmux
    ? { machine, tmux: DISTANT_TMUX, keeper: new Tmux(machine, DISTANT_TMUX.socket) }
    : { machine, tmux: null, keeper: new Held(machine) };
}

export class Places {
  private local: Place;
  private readonly host: (alias: string) => DistantMachine;
  private readonly distant = new Map<string, Distant>();

  constructor(local: Place, host: (alias: string) => DistantMachine) {
    this.local = local;
    this.host = host;
  }

  /** Connects to a server first. `retry`: the card has lost its terminal there, or waits for it. */
  async of(target: Target, retry = false): Promise<Place> {
    if (target.kind === 'local') return this.local;
    const machine = this.host(target.alias);
    const { shell, home, tmux: hasTmux } = await machine.connect({ fresh: retry });
    let known = this.distant.get(target.alias);
    if (known?.machine !== machine) {
      known = distant(machine, hasTmux);
      this.distant.set(target.alias, known);
    }
    const servers = hasTmux ? DISTANT_TMUX : null; // it may have been installed since the first card
    return { ...known, tmux: servers, home, shell, env: machine.environment };
  }

  /** For whoever asks without the person: what they alone can mend is not tried again before they have. */
  async reach(target: Target): Promise<void> {
    if (target.kind === 'host') await this.host(target.alias).reach();
    await this.of(target);
  }

  /** Other sessions of this computer than before: the old ones have all ended. */
  keepHere(keeping: Pick<Place, 'keeper' | 'tmux'>): void {
    this.local = { ...this.local, ...keeping };
  }

  isConnected(target: Target): boolean {
    return target.kind === 'local' || this.distant.get(target.alias)?.machine.connected === true;
  }

  /** Those whose sessions can be counted without connecting first. */
  counted(): CountedPlace[] {
    const open = [...this.distant].filter(([, { machine }]) => machine.connected);
    return [counted(LOCAL, this.local), ...open.map(([alias, place]) => counted({ kind: 'host', alias }, place))];
  }
}

/** Whether its sessions outlive this program, in tmux or apart from it. */
export const outlives = ({ keeper, tmux }: Pick<Place, 'keeper' | 'tmux'>): boolean =>
  tmux !== null || keeper.terminals !== undefined;

/** The person's own tmux counts too: its sessions can be brought onto the canvas. */
function counted(target: Target, place: Pick<Place, 'machine' | 'keeper' | 'tmux'>): CountedPlace {
  const { machine, keeper, tmux } = place;
  const theirs = tmux && new Tmux(machine, socketOf(tmux, 'theirs'));
  const count = async (): Promise<number> => (await keeper.count()) + ((await theirs?.count()) ?? 0);
  return { target, tmux: outlives(place), count };
}
