// The way out of this computer: straight, or through the proxy that the environment names, as for any other program.
import type { RequestOptions } from 'node:http';
import { BlockList, isIP, type Socket } from 'node:net';
import { connect as secure } from 'node:tls';
import type { Environment } from '../shared/engine-place.ts';
import { isLoopback } from '../shared/web-address.ts';
import { hostOf, isSecure, portOf, ProxyServer } from './proxy.ts';

type Connected = (error: Error | null, connection?: Socket) => void;

/** An entry names a host with all below it, and perhaps a port; or a network, as 10.0.0.0/8. */
const covers = (entry: string, url: URL): boolean => {
  const [, network = '', bits] = /^(.+)\/(\d+)$/.exec(entry) ?? [];
  if (isIP(network)) return isWithin(hostOf(url), network, Number(bits));
  const [, host = '', port] = /^\*?\.?(.*?)(?::(\d+))?$/.exec(entry)!;
  const isHost = entry === '*' || (host !== '' && `.${url.hostname}`.endsWith(`.${host}`));
  return isHost && (port === undefined || port === portOf(url));
};

function isWithin(address: string, network: string, bits: number): boolean {
  const version = isIP(network);
  if (isIP(address) !== version || bits > (version === 4 ? 32 : 128)) return false;
  const list = new BlockList();
  list.addSubnet(network, bits, `ipv${version as 4 | 6}`);
  return list.check(address, `ipv${version as 4 | 6}`);
}

/** Null where the way is straight. */
export function proxyFor(url: URL, env: Environment): string | null {
  const named = (name: string): string => env[name] || env[name.toUpperCase()] || '';
  const proxy = named(isSecure(url) ? 'https_proxy' : 'http_proxy') || named('all_proxy');
  const without = named('no_proxy')
    .toLowerCase()
    .split(/[\s,]+/)
    .filter(Boolean);
  return !proxy || isLoopback(url.hostname) || without.some((entry) => covers(entry, url)) ? null : proxy;
}

/** What a request to that address needs to take its way. */
export function wayTo(address: string, env: Environment = process.env): RequestOptions {
  const url = new URL(address);
  const proxy = proxyFor(url, env);
  if (proxy === null) return { agent: false };
  const connect = async (): Promise<Socket> => {
    const socket = await new ProxyServer(proxy).tunnel(url);
    return isSecure(url) ? secure({ socket, servername: url.hostname }) : socket;
  };
  const createConnection = (_: unknown, connected: Connected): void => {
    connect().then((connection) => connected(null, connection), connected);
  };
  return { createConnection: createConnection as never }; // its answer may come later, which the types do not know
}
