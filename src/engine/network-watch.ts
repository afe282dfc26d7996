// Tells when this computer has come into a network: a card that waits for its server then need not wait for its next try.
import { networkInterfaces } from 'node:os';

const CHECK_MS = 3000;

/** Other computers are reached from these. */
function addresses(): string[] {
  const all = Object.values(networkInterfaces()).flatMap((found) => found ?? []);
  return all.flatMap(({ address, internal }) => (internal || address.startsWith('fe80:') ? [] : address));
}

/** A network that goes is no news: connections may outlast a short absence. */
export function watchNetwork(joined: () => void, read = addresses): void {
  let known = new Set(read());
  setInterval(() => {
    const now = read();
    if (now.some((address) => !known.has(address))) joined();
    known = new Set(now);
  }, CHECK_MS).unref();
}
