// A port of this computer that leads to a server: to one port that it reaches, or, as a proxy, to each port of its own that a
// browser asks for. It stays while the connection to the server comes and goes: each visitor finds the way anew when the last
// one has ended.
import { createHash } from 'node:crypto';
import { connect, createServer, type AddressInfo, type Server, type Socket } from 'node:net';
import type { Forward, Port } from '../machines/index.ts';
import { told } from '../method.ts';
import { throughOutlet, type Outlet } from './outlet.ts';
import { isOwnProgram } from './own-programs.ts';
import { takeRequest, WELCOME } from './socks.ts';

const LOOPBACK = '127.0.0.1';
/** Below the ports that systems give to programs that want any. */
const FIRST_PORT = 20_000;
const PORTS = 10_000;
const TRIES = 20;

export class Tunnel {
  readonly port: Promise<number>;
  /** Where a proxy for all that pages ask for hands on what is not the server's own. Without it such requests are refused. */
  outlet: Outlet | undefined;
  private readonly lay: (to: Port) => Promise<Forward>;
  private readonly to: Port | null;
  private readonly ways = new Map<string, Promise<Forward>>();
  private readonly server: Server;
  private readonly visitors = new Set<Socket>();
  private closed = false;

  /** `lay` makes the way to the far end; `name` tells this end from all others. Without `to` each visitor names the port. */
  constructor(name: string, to: Port | null, lay: (to: Port) => Promise<Forward>) {
    this.lay = lay;
    this.to = to;
    const options = { allowHalfOpen: true, pauseOnConnect: true, noDelay: true };
    this.server = createServer(options, (visitor) => void this.welcome(visitor));
    this.port = this.begin(name);
    this.port.catch(() => {}); // told to whoever waits for it
  }

  close(): void {
    this.closed = true;
    this.server.close();
    for (const visitor of this.visitors) visitor.destroy();
    for (const way of this.ways.values()) leave(way);
    this.ways.clear();
  }

  private async begin(name: string): Promise<number> {
    if (this.to) await this.way(this.to);
    if (this.closed) throw told('missing', 'O portal foi fechado.');
    return listen(this.server, name);
  }

  private async welcome(visitor: Socket): Promise<void> {
    this.visitors.add(visitor);
    visitor.on('error', () => {});
    visitor.on('close', () => this.visitors.delete(visitor));
    try {
      const isWelcome = await isOwnProgram(visitor);
      if (!isWelcome || this.closed) return void visitor.destroy();
      const far = await (this.to ? this.dial(this.to) : this.dialFor(visitor));
      if (!this.to) visitor.write(WELCOME);
      join(visitor, far);
    } catch {
      visitor.resetAndDestroy();
    }
  }

  private async dialFor(browser: Socket): Promise<Socket> {
    const { isOwn, ...to } = await takeRequest(browser);
    if (isOwn) return this.dial(to);
    if (this.outlet) return throughOutlet(this.outlet, to);
    throw new Error('no port of the server itself');
  }

  private async dial(to: Port): Promise<Socket> {
    const way = this.way(to);
    try {
      return await connected((await way).socket);
    } catch {
      const name = nameOf(to);
      if (this.ways.get(name) === way) this.ways.delete(name);
      leave(way);
      return connected((await this.way(to)).socket);
    }
  }

  private way(to: Port): Promise<Forward> {
    const name = nameOf(to);
    const way = this.ways.get(name) ?? this.lay(to);
    this.ways.set(name, way);
    return way;
  }
}

const nameOf = ({ host, port }: Port): string => `${host} ${port}`;

function leave(way: Promise<Forward>): void {
  way.then((old) => old.close()).catch(() => {});
}

/** A browser that runs keeps to the port that it was told, so the same tunnel gets the same one again. */
async function listen(server: Server, name: string): Promise<number> {
  const first = createHash('sha256').update(name).digest().readUInt32BE(0);
  for (let tried = 0; ; tried++) {
    const wanted = tried < TRIES ? FIRST_PORT + ((first + tried) % PORTS) : 0;
    try {
      await new Promise<void>((resolve, reject) => {
        server.once('error', reject);
        server.listen(wanted, LOOPBACK, () => {
          server.off('error', reject);
          resolve();
        });
      });
      return (server.address() as AddressInfo).port;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error;
    }
  }
}

function connected(path: string): Promise<Socket> {
  return new Promise((resolve, reject) => {
    const socket = connect({ path, allowHalfOpen: true });
    socket.once('error', reject);
    socket.once('connect', () => resolve(socket));
  });
}

function join(one: Socket, other: Socket): void {
  if (one.destroyed) return void other.destroy();
  for (const [from, to] of [
    [one, other],
    [other, one],
  ] as const) {
    from.on('error', () => {});
    from.on('close', () => to.destroySoon());
    from.pipe(to);
  }
}
