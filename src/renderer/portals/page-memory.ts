import type { PortalFields, PortalHost } from './host.ts';

/** Titles and addresses change several times while a page loads. */
const SAVE_MS = 400;
const MOST = 20;

/** The card's record follows its page: where it is, and its title. */
export class PageMemory {
  private readonly host: Pick<PortalHost, 'ready'>;
  private readonly save: (fields: PortalFields) => void;
  private readonly told: (string | null)[] = [];
  private timer = 0;

  constructor(host: Pick<PortalHost, 'ready'>, save: (fields: PortalFields) => void) {
    this.host = host;
    this.save = save;
  }

  /** The record came with an address that this card itself had told: nobody wishes to go there. */
  knows(url: string | null): boolean {
    return this.told.includes(url);
  }

  /** `read` gives what is to be kept then, or null when there is nothing new. Waits for an engine that is not there. */
  keepSoon(read: () => (PortalFields & { url: string }) | null): void {
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => {
      if (!this.host.ready()) return this.keepSoon(read);
      const fields = read();
      if (!fields) return;
      this.told.push(fields.url);
      if (this.told.length > MOST) this.told.shift();
      this.save(fields);
    }, SAVE_MS);
  }

  dispose(): void {
    clearTimeout(this.timer);
  }
}
