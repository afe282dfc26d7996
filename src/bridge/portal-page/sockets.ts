// A page of a server believes to be there: its requests to the server's own ports are led there on their way. Web sockets
// cannot be led, so they are told the port on this computer from the start.
import { isLoopback } from '../../shared/web-address.ts';

let ways: Readonly<Record<string, number>> = {};

export function ports(known: Readonly<Record<string, number>>): void {
  ways = known;
}

export function wayOfSockets(): void {
  const Native = globalThis.WebSocket;
  if (!Native) return;
  const led = (address: string | URL): string | URL => {
    if (Object.keys(ways).length === 0) return address;
    const url = new URL(address, location.href);
    const way = isLoopback(url.hostname) ? ways[url.port || '80'] : undefined;
    if (way === undefined) return address;
    url.port = String(way);
    return url;
  };
  globalThis.WebSocket = new Proxy(Native, {
    construct: (target, [address, ...rest], self) =>
      Reflect.construct(target, [led(address as string), ...(rest as unknown[])], self) as object,
  });
}
