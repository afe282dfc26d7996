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
  private readonly page: Session;
  private readonly host: FarPortsHost;
  private readonly ways = new Set<number>();
  /**
   * Frames with a page of the server on its way. What such a page forbids itself does not count: mostly it allows what comes from
   * itself, and for the browser that is the port that led there, not the one by which the page asks.
   */
  private readonly coming = new Set<string>();

  /** `page`: the session of the page itself, which is in this frame. */
  constructor(page: Session, frame: string, host: FarPortsHost) {
    this.page = page;
    this.host = host;
    this.vouch(frame);
  }

  /**
   * Whoever answers at the end of a tunnel is the server, whatever its certificate says. The browser's own question would not do:
   * it remembers the answer for the port that the page knows, and all that the page asks comes by another one. For pages from
   * elsewhere the browser asks as ever.
   */
  private vouch(frame: string): void {
    const { page } = this;
    page.tell('Security.enable');
    page.on('Security.certificateError', ({ eventId, requestURL }) => {
      const { hostname, port } = new URL(requestURL);
      const isLed = isLoopback(hostname) && this.ways.has(Number(port));
      page.tell('Security.handleCertificateError', { eventId, action: isLed ? 'continue' : 'cancel' });
    });
    page.on('Network.requestWillBeSent', ({ frameId, request, type }) => {
      const isElsewhere = type === 'Document' && frameId === frame && !isLoopback(new URL(request.url).hostname);
      if (isElsewhere) page.tell('Security.setOverrideCertificateErrors', { override: false });
    });
  }

  /** For the page, and for each frame and worker that asks for itself. */
  follow(session: Session): void {
    session.on('Fetch.requestPaused', (paused) => void this.lead(session, paused));
    session.tell('Fetch.enable', { patterns: OWN_REQUESTS });
    const arrived = (frame: string): void => {
      if (this.coming.delete(frame) && this.coming.size === 0) session.tell('Page.setBypassCSP', { enabled: false });
    };
    session.on('Page.frameNavigated', ({ frame }) => arrived(frame.id));
    session.on('Page.frameDetached', ({ frameId }) => arrived(frameId));
  }

  private async lead(session: Session, paused: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const { frameId, requestId, request, resourceType } = paused;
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
      if (resourceType === 'Document') {
        this.coming.add(frameId);
        session.tell('Page.setBypassCSP', { enabled: true });
        this.page.tell('Security.setOverrideCertificateErrors', { override: true });
      }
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
