// A page whose machine is a server: what it asks of that machine's own ports comes through tunnels, unseen by the page.
import type { Protocol } from 'devtools-protocol/types/protocol.d.ts';
import { isLoopback } from '../../shared/web-address.ts';
import type { Session } from '../pipe.ts';
import { ASK_WAY } from './led-sockets.ts';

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
  private readonly host: FarPortsHost;
  private readonly ways = new Set<number>();

  constructor(host: FarPortsHost) {
    this.host = host;
  }

  /** For the page, and for each frame and worker that asks for itself. */
  follow(session: Session): void {
    session.on('Fetch.requestPaused', (paused) => void this.lead(session, paused));
    session.tell('Fetch.enable', { patterns: OWN_REQUESTS });
  }

  private async lead(session: Session, { requestId, request }: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const url = new URL(request.url);
    const port = Number(url.port) || (url.protocol === 'https:' ? 443 : 80);
    const isLed = this.ways.has(port); // the server named the port that it was asked by
    const isAsked = url.pathname === ASK_WAY;
    if (!isLoopback(url.hostname) || (isLed && !isAsked)) return session.tell('Fetch.continueRequest', { requestId });
    try {
      const way = isLed ? port : await this.host.way(url.hostname, port);
      this.ways.add(way);
      if (isAsked) return answer(session, requestId, String(way));
      url.port = String(way);
      session.tell('Fetch.continueRequest', { requestId, url: url.href });
    } catch (error) {
      this.host.printed((error as Error).message);
      session.tell('Fetch.failRequest', { requestId, errorReason: 'ConnectionRefused' });
    }
  }
}

function answer(session: Session, requestId: string, text: string): void {
  const responseHeaders = [{ name: 'Access-Control-Allow-Origin', value: '*' }];
  const body = Buffer.from(text).toString('base64');
  session.tell('Fetch.fulfillRequest', { requestId, responseCode: 200, responseHeaders, body });
}
