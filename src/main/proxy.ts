// A proxy on the way out of this computer. It may be the only one who finds a host, so it always gets the name.
import { once } from 'node:events';
import {
  request as plainRequest,
  type ClientRequest,
  type IncomingHttpHeaders,
  type IncomingMessage,
  type RequestOptions,
} from 'node:http';
import { request as secureRequest } from 'node:https';
import { connect, type Socket } from 'node:net';
import { EngineError, reasonOf, told } from '../shared/protocol.ts';
import { say } from '../shared/said.ts';

const PATIENCE = 15_000;
const SOCKS_PORT = 1080;

export const isSecure = ({ protocol }: URL): boolean => protocol === 'https:';
const isSocks = ({ protocol }: URL): boolean => protocol.startsWith('socks');
/** As a connection wants it: addresses of IPv6 without their brackets. */
export const hostOf = ({ hostname }: URL): string => hostname.replace(/^\[(.*)\]$/, '$1');
export const portOf = (url: URL): string => url.port || (isSecure(url) ? '443' : '80');

/** Whether a name and a password would help. Other kinds of login are between the proxy and the system. */
export const wantsLogin = ({ statusCode, headers }: IncomingMessage): boolean =>
  statusCode === 407 && /\bbasic\b/i.test(String(headers['proxy-authenticate']));

export class ProxyRefusal extends EngineError {
  readonly wantsLogin: boolean;

  constructor(host: string, code: number, login = false) {
    super('refused', say('o proxy %@ recusou a conexão (%@)', host, String(code)));
    this.wantsLogin = login;
  }
}

export class ProxyServer {
  private readonly address: URL;
  /** Another one than its name has, as `user:password`. */
  readonly login: string | undefined;

  /** As the environment names it, perhaps with a login. */
  constructor(name: string, login?: string) {
    const address = /^\w+:\/\//.test(name) ? name : `http://${name}`;
    const parsed = URL.canParse(address) ? new URL(address) : null;
    if (!parsed || !/^(https?|socks(5h?)?):$/.test(parsed.protocol)) {
      throw told('refused', 'o proxy %@ não serve, só um HTTP ou SOCKS 5', parsed?.protocol ?? '');
    }
    this.address = parsed;
    this.login = login;
  }

  get host(): string {
    return this.address.host;
  }

  /** Whether it wants to fetch pages without encryption itself. Most such proxies open no way to their port. */
  get fetches(): boolean {
    return !isSocks(this.address);
  }

  /** Passes on bytes that the proxy cannot read: passwords and the person's keys are among them. */
  async tunnel(target: URL): Promise<Socket> {
    try {
      return await (isSocks(this.address) ? this.socksTunnel(target) : this.httpTunnel(target));
    } catch (error) {
      if (error instanceof ProxyRefusal) throw error;
      throw told('failed', 'o proxy %@ falhou: %@', this.host, reasonOf(error));
    }
  }

  /** `path`: the whole address of what it fetches. */
  ask({ headers, ...options }: RequestOptions & { headers: IncomingHttpHeaders }): ClientRequest {
    const { address } = this;
    const login = this.login ?? [address.username, address.password].map(decodeURIComponent).join(':');
    const proof = login !== ':' && { 'proxy-authorization': `Basic ${Buffer.from(login).toString('base64')}` };
    return (isSecure(address) ? secureRequest : plainRequest)({
      ...{ hostname: hostOf(address), port: portOf(address), agent: false, ...options },
      headers: { ...headers, ...proof },
    });
  }

  private httpTunnel(target: URL): Promise<Socket> {
    const path = `${target.hostname}:${portOf(target)}`;
    return new Promise((resolve, reject) => {
      const asked = this.ask({ method: 'CONNECT', path, timeout: PATIENCE, headers: { host: path } });
      asked.on('timeout', () => asked.destroy(told('failed', 'sem resposta')));
      asked.on('error', reject);
      asked.on('connect', (answer, connection) => {
        if (answer.statusCode === 200) return resolve(connection.setTimeout(0));
        connection.destroy();
        reject(new ProxyRefusal(this.host, answer.statusCode!, wantsLogin(answer)));
      });
      asked.end();
    });
  }

  private async socksTunnel(target: URL): Promise<Socket> {
    const connection = connect({
      host: hostOf(this.address),
      port: Number(this.address.port) || SOCKS_PORT,
      noDelay: true,
    });
    connection.setTimeout(PATIENCE, () => connection.destroy());
    const gone = new Promise<never>((_, reject) => {
      connection.on('error', reject).on('close', () => reject(told('failed', 'sem resposta')));
    });
    const take = async (count: number): Promise<Buffer> => {
      for (;;) {
        const bytes = connection.read(count) as Buffer | null;
        if (bytes?.length === count) return bytes;
        await Promise.race([once(connection, 'readable'), gone]);
      }
    };
    const name = Buffer.from(hostOf(target));
    const port = Number(portOf(target));
    try {
      connection.write(Buffer.from([5, 1, 0])); // without a login, as browsers do
      const [, login = 0] = await take(2);
      if (login !== 0) throw new ProxyRefusal(this.host, login);
      connection.write(Buffer.from([5, 1, 0, 3, name.length, ...name, port >> 8, port & 255]));
      const [, refusal = 0, , kind = 0, length = 0] = await take(5);
      if (refusal !== 0) throw new ProxyRefusal(this.host, refusal);
      await take({ 1: 5, 4: 17 }[kind] ?? length + 2); // the rest of its own address there
      return connection.setTimeout(0);
    } catch (error) {
      connection.destroy();
      throw error;
    }
  }
}
