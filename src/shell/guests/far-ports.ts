// A page whose machine is a server: what it asks of that machine's own ports comes through tunnels, unseen by the page.
import type { Protocol } from 'devtools-protocol/types/protocol.d.ts';
import { PORTAL_HEAR } from '../../shared/portal-link.ts';
import { isLoopback } from '../../shared/web-address.ts';
import type { Session } from '../pipe.ts';

/** What goes to the page's own machine. */
export const OWN_REQUESTS = ['localhost', '*.localhost', '127.*', '[::1]', '0.0.0.0'].flatMap((host) =>
  ['http', 'https'].flatMap((scheme) => [
    { urlPattern: `${scheme}://${host}/*` },
    { urlPattern: `${scheme}://${host}:*` },
  ]),
);

export interface FarPortsHost {
  /** The port of this computer that leads to a port of that machine. */
  way(host: string, port: number): Promise<number>;
  printed(text: string): void;
}

export class FarPorts {
  private readonly page: Session;
  private readonly host: FarPortsHost;
  private readonly ways: Record<string, number> = {};
  private script: string | undefined;

  /** `page`: the session of the page itself. */
  constructor(page: Session, host: FarPortsHost) {
    this.page = page;
    this.host = host;
  }

  /** For the page, and for each frame of it that has a process of its own. */
  follow(session: Session): void {
    session.on('Fetch.requestPaused', (paused) => void this.lead(session, paused));
    session.tell('Fetch.enable', { patterns: OWN_REQUESTS });
  }

  private async lead(session: Session, { requestId, request }: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const url = new URL(request.url);
    const port = Number(url.port) || (url.protocol === 'https:' ? 443 : 80);
    const isLed = Object.values(this.ways).includes(port); // the server named the port that it was asked by
    if (!isLoopback(url.hostname) || isLed) return session.tell('Fetch.continueRequest', { requestId });
    try {
      url.port = String(await this.host.way(url.hostname, port));
      void this.tell(port, Number(url.port)).catch(() => {}); // answered only once the page goes on
      session.tell('Fetch.continueRequest', { requestId, url: url.href });
    } catch (error) {
      this.host.printed((error as Error).message);
      session.tell('Fetch.failRequest', { requestId, errorReason: 'ConnectionRefused' });
    }
  }

  /** Web sockets cannot be led on their way, so the page script has to know. */
  private async tell(port: number, way: number): Promise<void> {
    if (this.ways[port] === way) return;
    this.ways[port] = way;
    const { page, script: old } = this;
    const source = `globalThis.${PORTAL_HEAR}?.ports(${JSON.stringify(this.ways)})`;
    this.script = (await page.send('Page.addScriptToEvaluateOnNewDocument', { source })).identifier;
    if (old) page.tell('Page.removeScriptToEvaluateOnNewDocument', { identifier: old });
    page.tell('Runtime.evaluate', { expression: source });
  }
}
