// Which machines around this computer pages of servers may get to, since the browser cannot tell where their way leads. As in any
// browser: a page may come from there, and such pages may ask others there, as may the server's own.
import { networkInterfaces } from 'node:os';
import { isLoopback } from '../../shared/web-address.ts';

interface Asking {
  /** The machine from which the page comes. */
  readonly place: string;
  /** It is on its way there. */
  comesFrom(host: string): boolean;
  /** The machines from which those of its parts come that wait for that one. */
  askers(host: string): readonly string[];
}

/** By which other computers know this one. */
function addresses(): string {
  const all = Object.values(networkInterfaces()).flatMap((found) => found ?? []);
  return all.flatMap(({ address, internal }) => (internal || address.startsWith('fe80:') ? [] : address)).join();
}

export class Around {
  /** Names from which pages have come. */
  private readonly inside = new Set<string>();
  /** Names that have led elsewhere: whose they are may have them lead here later, and their pages would read what is here. */
  private readonly outside = new Set<string>();
  private readonly read: () => string;
  private network = '';

  constructor(read = addresses) {
    this.read = read;
  }

  /** `isAround`: where the name leads now. */
  mayReach(host: string, isAround: boolean, pages: readonly Asking[]): boolean {
    const network = this.read();
    if (network !== this.network) this.outside.clear(); // a company's names lead elsewhere once its network is there
    this.network = network;
    if (!isAround) {
      this.inside.delete(host);
      this.outside.add(host);
      return true;
    }
    const isTrue = !this.outside.has(host);
    const may = pages.some(
      (page) =>
        page.comesFrom(host) ||
        (isTrue && page.place === host) ||
        page.askers(host).some((place) => isLoopback(place) || this.inside.has(place)),
    );
    if (may && isTrue) this.inside.add(host);
    return may;
  }
}
