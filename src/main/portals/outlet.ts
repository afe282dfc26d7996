// The browser sends all that pages of a server ask for to the engine's end of the connection to that server. What is not the
// server's own comes on to here, and goes out as it would for any other page: through this computer's proxy, if it has one just now.
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { BlockList, connect, isIP, type AddressInfo, type Socket } from 'node:net';
import { pipeline } from 'node:stream';
import { hostOf, portOf, ProxyRefusal, ProxyServer, wantsLogin } from '../proxy.ts';

const OPEN = 'HTTP/1.1 200 OK\r\n\r\n';
/** The first byte of what is encrypted. */
const HANDSHAKE = 22;
/** Whoever gives no login is not asked again for everything else that the page needs. */
const REST_MS = 3000;

/** This computer, which pages of servers never reach. */
const HERE = new BlockList();
HERE.addSubnet('0.0.0.0', 8);
HERE.addSubnet('127.0.0.0', 8);
HERE.addSubnet('::', 127, 'ipv6');

/** The machines around it. */
const AROUND = new BlockList();
for (const [network, bits] of [
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
] as const) {
  AROUND.addSubnet(network, bits);
}
AROUND.addSubnet('fc00::', 7, 'ipv6');
AROUND.addSubnet('fe80::', 10, 'ipv6');
const isIn = (list: BlockList, address: string): boolean =>
  isIP(address) > 0 && list.check(address, isIP(address) === 4 ? 'ipv4' : 'ipv6');

export interface OutletPlace {
  readonly port: number;
  /** Only the engine is told it, and lets in nobody but the person's own programs. */
  readonly key: string;
}

/** The person's login at that proxy, as `user:password`; null: they give none. Undefined: nobody could be asked. */
export type AskLogin = (proxy: string) => Promise<string | null | undefined>;

export interface OutletNeeds {
  /** Names the proxy on the way there; null where the way is straight. */
  proxyFor(url: URL): Promise<string | null>;
  /** Whether pages may get to that machine. `isAround`: it is one around this computer. */
  mayReach(host: string, isAround: boolean): Promise<boolean>;
  /** Asks the person whose page waits for that address. Undefined: none does, and the browser wants it for itself. */
  asker(url: URL): Promise<AskLogin | undefined>;
}

export class Outlet {
  private opened: Promise<OutletPlace> | undefined;
  private readonly needs: OutletNeeds;
  /** What the person gave the proxies that wanted it; null: just now, nothing. It is never written. */
  private readonly logins = new Map<string, string | null>();
  private readonly asking = new Map<string, Promise<void>>();

  constructor(needs: OutletNeeds) {
    this.needs = needs;
  }

  get place(): Promise<OutletPlace> {
    return (this.opened ??= this.open());
  }

  private async open(): Promise<OutletPlace> {
    const key = randomUUID();
    const server = createServer((_, answer) => answer.writeHead(404).end());
    server.on('connect', ({ headers, url }: IncomingMessage, visitor: Socket) => {
      visitor.on('error', () => {});
      if (headers['proxy-authorization'] !== key) return visitor.destroy();
      this.letOut(visitor, url!).catch(() => visitor.resetAndDestroy());
    });
    server.listen(0, '127.0.0.1').unref();
    await once(server, 'listening');
    return { port: (server.address() as AddressInfo).port, key };
  }

  private async letOut(visitor: Socket, place: string): Promise<void> {
    const [plain, secure] = [new URL(`http://${place}`), new URL(`https://${place}`)];
    if (isIn(HERE, hostOf(plain))) throw new Error('this computer');
    const ways = await Promise.all([plain, secure].map((one) => this.proxyFor(one)));
    if (ways.every((proxy) => proxy === null)) {
      const far = await this.straight(plain); // else the browser hears that nobody answers
      visitor.write(OPEN);
      return join(visitor, far);
    }
    visitor.write(OPEN);
    const words = await firstWords(visitor);
    const isSecure = words[0] === HANDSHAKE;
    const url = isSecure ? secure : plain;
    const isPlain = !isSecure && !/^upgrade:/im.test(words.toString('latin1')); // a WebSocket needs the way itself
    if (isPlain && (await this.proxyFor(url))?.fetches) {
      const pages = createServer({ keepAliveTimeout: 0 }, (asked, answer) => {
        this.fetch(url.origin, asked, answer).catch(() => answer.destroy());
      });
      return void pages.emit('connection', visitor);
    }
    join(visitor, await this.reach(url));
  }

  private async reach(url: URL): Promise<Socket> {
    const proxy = await this.proxyFor(url);
    if (!proxy) return this.straight(url);
    try {
      return await proxy.tunnel(url);
    } catch (error) {
      const isLogin = error instanceof ProxyRefusal && error.wantsLogin;
      if (isLogin && (await this.hasNewLogin(proxy, url))) return this.reach(url);
      throw error;
    }
  }

  private async straight(url: URL): Promise<Socket> {
    const far = connect({ host: hostOf(url), port: Number(portOf(url)), noDelay: true });
    await once(far, 'connect');
    far.on('error', () => {});
    const address = far.remoteAddress ?? '';
    if (!isIn(HERE, address) && (await this.needs.mayReach(url.hostname, isIn(AROUND, address)))) return far;
    far.destroy();
    throw new Error('this computer, or one beside it');
  }

  /** What a server answers may be nothing that can be said again. */
  private async fetch(origin: string, asked: IncomingMessage, answer: ServerResponse): Promise<void> {
    const address = `${origin}${asked.url}`;
    const proxy = await this.proxyFor(new URL(origin));
    if (!proxy?.fetches) throw new Error('the way has changed');
    const onward = proxy.ask({ method: asked.method, path: address, headers: asked.headers });
    onward.on('error', () => answer.destroy());
    answer.on('close', () => onward.destroy());
    asked.pipe(onward);
    const [reply] = (await once(onward, 'response')) as [IncomingMessage];
    if (wantsLogin(reply) && (await this.hasNewLogin(proxy, new URL(origin)))) {
      return void answer.writeHead(307, { location: address }).end(); // the browser says all of it again
    }
    answer.writeHead(reply.statusCode!, reply.statusMessage, reply.headers);
    pipeline(reply, answer, () => {});
  }

  private async proxyFor(url: URL): Promise<ProxyServer | null> {
    const name = await this.needs.proxyFor(url);
    if (name === null) return null;
    const proxy = new ProxyServer(name);
    const login = this.logins.get(proxy.host);
    return login ? new ProxyServer(name, login) : proxy;
  }

  /** The proxy has refused the one that it got. The person is asked once for all that waits. */
  private async hasNewLogin({ host, login }: ProxyServer, url: URL): Promise<boolean> {
    const isUnknown = (): boolean => !this.asking.has(host) && this.logins.get(host) === login;
    const ask = isUnknown() ? await this.needs.asker(url) : undefined;
    if (ask && isUnknown()) this.asking.set(host, this.askLogin(host, ask));
    await this.asking.get(host);
    const known = this.logins.get(host);
    return typeof known === 'string' && known !== login;
  }

  private async askLogin(host: string, ask: AskLogin): Promise<void> {
    const given = await ask(host).catch(() => undefined);
    this.asking.delete(host);
    if (given !== undefined) this.logins.set(host, given);
    if (given === null) setTimeout(() => this.logins.delete(host), REST_MS).unref();
  }
}

function join(visitor: Socket, far: Socket): void {
  if (visitor.destroyed) far.destroy();
  else pipeline(visitor, far, visitor, () => {});
}

/** They stay where they are, for whoever reads next. */
async function firstWords(visitor: Socket): Promise<Buffer> {
  await once(visitor, 'readable');
  const words = visitor.read() as Buffer | null;
  if (!words) throw new Error('it has gone');
  visitor.unshift(words);
  return words;
}
