// Tells when this computer has come into a network: a card that waits for its server then need not wait for its next try.
import { networkInterfaces } from 'node:os';

const CHECK_MS = 3000;

/** Other computers are reached from these. */
function addresses(): string[] {
  const all = Object.values(networkInterfaces()).flatMap((found) => found ?? []);
  return all.flatMap(({ address, internal }) => (internal || address.startsWith('fe80:') ? [] : address));
}

/**
 * A network that goes is no news: connections may outlast a short absence. When another one has come in its place they cannot,
 * and `moved` is true.
 */
export function watchNetwork(joined: (moved: boolean) => void, read = addresses): void {
  let known = new Set(read());
  let gone = new Set<string>();
  setInterval(() => {
    const now = new Set(read());
    gone = new Set([...gone, ...known].filter((address) => !now.has(address)));
    const isNew = [...now].some((address) => !known.has(address));
    known = now;
    if (!isNew) return;
    joined(gone.size > 0);
    gone.clear();
  }, CHECK_MS).unref();
}
