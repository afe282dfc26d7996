// Which cards use which tunnels. Cards that show the same port of a server share one.
import { connect } from 'node:net';
import type { Target } from '../../shared/target.ts';
import type { Port, RemoteMachine } from '../machines/index.ts';
import { EngineError } from '../method.ts';
import type { Outlet } from './outlet.ts';
import { Tunnel } from './tunnel.ts';

export interface Place extends Port {
  readonly target: Target;
}

interface Shared {
  readonly tunnel: Tunnel;
  readonly cards: Set<string>;
}

const PATIENCE_MS = 3000;

export class Tunnels {
  private readonly host: (alias: string) => RemoteMachine;
  private readonly known = new Map<string, Shared>();

  constructor(host: (alias: string) => RemoteMachine) {
    this.host = host;
  }

  /** Answers the port of this computer. Null: it is a proxy for all ports that the machine has itself. */
  async open(card: string, target: Target, to: Port | null, outlet?: Outlet): Promise<number> {
    if (target.kind === 'local') throw new EngineError('bad_request', 'este computador não precisa de túnel');
    const machine = this.host(target.alias);
    const name = to ? `${target.alias} ${to.host} ${to.port}` : target.alias;
    const shared = this.known.get(name) ?? {
      tunnel: new Tunnel(name, to, (port) => machine.ports.forward(port)),
      cards: new Set(),
    };
    this.known.set(name, shared);
    shared.cards.add(card);
    shared.tunnel.outlet = outlet ?? shared.tunnel.outlet;
    try {
      return await shared.tunnel.port;
    } catch (error) {
      if (this.known.get(name) === shared) this.close(name, shared);
      throw error;
    }
  }

  release(card: string): void {
    for (const [name, shared] of this.known) {
      if (shared.cards.delete(card) && shared.cards.size === 0) this.close(name, shared);
    }
  }

  closeAll(): void {
    for (const [name, shared] of this.known) this.close(name, shared);
  }

  /** Whether anything listens there. */
  isOpen({ target, host, port }: Place): Promise<boolean> {
    if (target.kind === 'host') return this.host(target.alias).ports.isOpen({ host, port });
    return new Promise((resolve) => {
      const socket = connect({ host, port, timeout: PATIENCE_MS });
      const end = (open: boolean) => (): void => {
        resolve(open);
        socket.destroy();
      };
      socket.once('connect', end(true)).once('error', end(false)).once('timeout', end(false));
    });
  }

  private close(name: string, { tunnel }: Shared): void {
    this.known.delete(name);
    tunnel.close();
  }
}
