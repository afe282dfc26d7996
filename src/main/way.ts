// The way out of this computer: straight, or through the proxy that the environment names, as for any other program.
import { request as plainRequest, type RequestOptions } from 'node:http';
import { request as secureRequest } from 'node:https';
import type { Duplex } from 'node:stream';
import { connect as secure } from 'node:tls';
import type { Environment } from '../shared/engine-place.ts';
import { reasonOf, told } from '../shared/protocol.ts';

const PATIENCE = 15_000;
/** This computer is never reached through a proxy. */
const HERE = /^(localhost|127(\.\d+){3}|\[::1\])$/;

type Connected = (error: Error | null, connection?: Duplex) => void;

const isSecure = ({ protocol }: URL): boolean => protocol === 'https:';
const portOf = (url: URL): string => url.port || (isSecure(url) ? '443' : '80');

/** An entry names a host with all below it, and perhaps a port. */
const covers = (entry: string, url: URL): boolean => {
  const [, host = '', port] = /^\*?\.?(.*?)(?::(\d+))?$/.exec(entry)!;
  const isHost = entry === '*' || (host !== '' && `.${url.hostname}`.endsWith(`.${host}`));
  return isHost && (port === undefined || port === portOf(url));
};

/** Null where the way is straight. */
export function proxyFor(url: URL, env: Environment): string | null {
  const named = (name: string): string => env[name] || env[name.toUpperCase()] || '';
  const proxy = named(isSecure(url) ? 'https_proxy' : 'http_proxy') || named('all_proxy');
  const without = named('no_proxy')
    .toLowerCase()
    .split(/[\s,]+/)
    .filter(Boolean);
  return !proxy || HERE.test(url.hostname) || without.some((entry) => covers(entry, url)) ? null : proxy;
}

/** What a request to that address needs to take its way. */
export function wayTo(address: string, env: Environment = process.env): RequestOptions {
  const url = new URL(address);
  const proxy = proxyFor(url, env);
  if (proxy === null) return { agent: false };
  const createConnection = (_: unknown, connected: Connected): void => tunnel(proxy, url, connected);
  return { createConnection: createConnection as never }; // its answer may come later, which the types do not know
}

/** The proxy passes on bytes that it cannot read: the person's key is among them. */
function tunnel(name: string, target: URL, connected: Connected): void {
  const address = /^\w+:\/\//.test(name) ? name : `http://${name}`;
  const proxy = URL.canParse(address) ? new URL(address) : null;
  if (!proxy || !/^https?:$/.test(proxy.protocol)) {
    return connected(told('refused', 'o proxy %@ não serve, só um proxy HTTP', proxy?.protocol ?? ''));
  }
  const { hostname, username, password } = proxy;
  const login = Buffer.from(`${decodeURIComponent(username)}:${decodeURIComponent(password)}`).toString('base64');
  const path = `${target.hostname}:${portOf(target)}`;
  const asked = (isSecure(proxy) ? secureRequest : plainRequest)({
    ...{ hostname, port: portOf(proxy), method: 'CONNECT', path, agent: false, timeout: PATIENCE },
    headers: { host: path, ...(username && { 'proxy-authorization': `Basic ${login}` }) },
  });
  asked.on('timeout', () => asked.destroy(told('failed', 'sem resposta')));
  asked.on('error', (error) => connected(told('failed', 'o proxy %@ falhou: %@', proxy.host, reasonOf(error))));
  asked.on('connect', ({ statusCode }, connection) => {
    if (statusCode === 200) {
      return connected(
        null,
        isSecure(target) ? secure({ socket: connection, servername: target.hostname }) : connection,
      );
    }
    connection.destroy();
    connected(told('refused', 'o proxy %@ recusou a conexão (%@)', proxy.host, String(statusCode)));
  });
  asked.end();
}
