import type { PortalRequest } from '../../shared/portal-bridge.ts';
import type { Session } from '../pipe.ts';

const MOST = 200;
const LONGEST_ADDRESS = 2000;

/** The machine that an address names. What a page has made itself (blob:) is from where the page is. */
export function machineOf(url: string): string {
  const origin = URL.canParse(url) ? new URL(url).origin : '';
  return URL.canParse(origin) ? new URL(origin).hostname : '';
}

/** The latest requests of a page, and why the page itself did not come. */
export class NetworkLog {
  readonly requests: PortalRequest[] = [];
  /** In the browser's words. */
  failure = '';
  private readonly pending = new Map<string, Pick<PortalRequest, 'status' | 'url'>>();
  private document = '';

  constructor(session: Session, frame: string) {
    session.on('Network.requestWillBeSent', ({ requestId, request, type, frameId }) => {
      if (type === 'Document' && frameId === frame) {
        this.document = requestId;
        this.failure = '';
      }
      const entry = { status: 0, method: request.method, url: request.url.slice(0, LONGEST_ADDRESS) };
      this.pending.set(requestId, entry);
      this.requests.push(entry);
      if (this.requests.length > MOST) this.requests.shift();
    });
    session.on('Network.responseReceived', ({ requestId, response }) => {
      const entry = this.pending.get(requestId);
      if (entry) entry.status = response.status;
    });
    session.on('Network.webSocketCreated', ({ requestId, url }) => this.pending.set(requestId, { status: 0, url }));
    for (const end of ['Network.webSocketHandshakeResponseReceived', 'Network.webSocketClosed'] as const) {
      session.on(end, ({ requestId }) => this.pending.delete(requestId));
    }
    session.on('Network.loadingFinished', ({ requestId }) => this.pending.delete(requestId));
    session.on('Network.loadingFailed', ({ requestId, errorText }) => {
      this.pending.delete(requestId);
      if (requestId === this.document && errorText !== 'net::ERR_ABORTED') this.failure = errorText;
    });
    session.tell('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 });
  }

  waitsFor(host: string): boolean {
    return [...this.pending.values()].some(({ url }) => machineOf(url) === host);
  }

  /** The page itself is on its way from there. */
  comesFrom(host: string): boolean {
    return machineOf(this.pending.get(this.document)?.url ?? '') === host;
  }
}
