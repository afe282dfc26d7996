// Answers what pages load. Every request to the pages' hosts, and every attempt to load a document, stops here.
import type { Protocol } from 'devtools-protocol/types/protocol.d.ts';
import { ALL_PAGES } from '../shared/addresses.ts';
import { report } from '../shared/report.ts';
import type { Session } from './pipe.ts';

export interface PageRequest {
  url: string;
  /** Names in lower case. */
  headers: Readonly<Record<string, string>>;
}

/** Always whole: a long file goes out in the byte ranges that the page asks for. */
export interface PageResponse {
  status: number;
  headers?: Readonly<Record<string, string>>;
  body?: Uint8Array | string;
}

type Paused = Protocol.Fetch.RequestPausedEvent;

export interface PageRequests {
  /** `frame`: whose document asks. */
  serve(request: PageRequest, frame: string): PageResponse | Promise<PageResponse>;
  /** Whether this frame may load that document. */
  mayLoad(frame: string, url: string): boolean;
}

export function answerRequests(browser: Session, host: PageRequests): void {
  browser.on('Fetch.requestPaused', (paused) => {
    answer(browser, host, paused).catch((error: unknown) => {
      report(error);
      browser.tell('Fetch.failRequest', { requestId: paused.requestId, errorReason: 'Failed' });
    });
  });
  browser.tell('Fetch.enable', {
    patterns: [{ urlPattern: ALL_PAGES }, { urlPattern: '*', resourceType: 'Document' }],
  });
}

async function answer(browser: Session, host: PageRequests, paused: Paused): Promise<void> {
  const { requestId, request, frameId, resourceType } = paused;
  if (resourceType === 'Document' && !host.mayLoad(frameId, request.url)) {
    return browser.tell('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' });
  }
  const headers: Record<string, string> = {};
  for (const [name, value] of Object.entries(request.headers)) headers[name.toLowerCase()] = value;
  const response = await host.serve({ url: request.url, headers }, frameId);
  const fields = Object.entries(response.headers ?? {}).map(([name, value]) => ({ name, value }));
  const { status, body = '' } = response;
  const bytes = typeof body === 'string' ? Buffer.from(body) : body;
  const answered = browser.send('Fetch.fulfillRequest', {
    requestId,
    responseCode: status,
    responseHeaders: fields,
    body: bytes as unknown as string, // the pipe takes them as they are
  });
  // the page has gone meanwhile, or the answer is too long
  answered.catch(() => browser.tell('Fetch.failRequest', { requestId, errorReason: 'Failed' }));
}
