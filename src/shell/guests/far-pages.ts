// Pages whose machine is a server. What they ask of its own ports goes there by a proxy (`preparePerson`).
import type { Protocol } from 'devtools-protocol/types/protocol.d.ts';
import { isLoopback } from '../../shared/web-address.ts';
import type { Session } from '../pipe.ts';

const isOwn = (address: string): boolean => isLoopback(new URL(address).hostname);

/**
 * Whoever answers on the server's own ports is the server, whatever its certificate says: the way there has made sure of it. About
 * pages from elsewhere the browser asks as ever. `frame`: the page's own.
 */
export function vouchFor(page: Session, frame: string): void {
  const take = (override: boolean): void => page.tell('Security.setOverrideCertificateErrors', { override });
  page.tell('Security.enable');
  take(true);
  page.on('Security.certificateError', ({ eventId, requestURL }) => {
    page.tell('Security.handleCertificateError', { eventId, action: isOwn(requestURL) ? 'continue' : 'cancel' });
  });
  page.on('Network.requestWillBeSent', ({ frameId, request, type }) => {
    if (type === 'Document' && frameId === frame) take(isOwn(request.url));
  });
}

/** Whether this computer has answered for the server: where a company has fixed the browser's proxy, it never asks ours. */
export function isAstray({ remotePort, url }: Protocol.Network.Response): boolean {
  const { port, protocol } = new URL(url);
  return isOwn(url) && remotePort === (Number(port) || (protocol === 'https:' ? 443 : 80));
}

/** Programs that listen to everybody print these addresses. Browsers trust the machine itself more by its name. */
export const byName = (address: string): string =>
  address.replace(/^(https?:\/\/)(0\.0\.0\.0|\[::\])(?=[:/?#]|$)/, '$1localhost');
