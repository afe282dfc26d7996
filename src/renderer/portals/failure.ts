// Why a page did not open. The person reads it in the card, and an agent that uses the page at its command line.
import { asPrinted, say, type Said } from '../../shared/said.ts';
import type { Target } from '../../shared/target.ts';
import { fieldsOf } from '../../shared/validate.ts';
import { isLoopback } from '../../shared/web-address.ts';
import type { PortalHost } from './host.ts';

export interface Failure {
  readonly why: Said;
  /** Whether the page could come now. Left out where no later try would be another one. */
  readonly comes?: boolean;
}

const NO_ANSWER = /REFUSED|RESET|EMPTY_RESPONSE|CLOSED|UNREACHABLE|NOT_CONNECTED|SOCKS|PROXY/;

/** Asks the machine itself when only that can tell. */
export async function whyFailed(host: PortalHost, target: Target, address: string, error: string): Promise<Failure> {
  const { host: place, hostname, port, protocol } = new URL(address);
  if (/INTERNET_DISCONNECTED/.test(error)) return { why: say('Sem conexão com a internet.'), comes: navigator.onLine };
  if (!NO_ANSWER.test(error) || !isLoopback(hostname)) return { why: fromBrowser(error, place) };
  const asked = {
    target,
    host: hostname.replace(/[[\]]/g, ''),
    port: Number(port) || (protocol === 'https:' ? 443 : 80),
  };
  const reply = await host.request('portal.probe', asked);
  if ('err' in reply) return { why: reply.err.said ?? asPrinted(reply.err.msg), comes: false }; // the machine is out of reach
  const machine = target.kind === 'local' ? say('Este computador') : host.machineName(target);
  const comes = fieldsOf(reply.ok).open === true;
  return comes
    ? { why: say('%@ (%@) responde, mas não com uma página.', place, machine), comes }
    : { why: say('Nada responde em %@ (%@). O servidor está rodando?', place, machine), comes };
}

function fromBrowser(error: string, place: string): Said {
  if (error === 'crashed') return say('A página parou de funcionar.');
  if (error === 'astray')
    return say('O navegador deste computador tem um proxy fixo e não chega a %@ no servidor.', place);
  if (/NAME_NOT_RESOLVED/.test(error)) return say('O endereço %@ não foi encontrado.', place);
  if (/CERT|SSL/.test(error)) return say('A página não abre: a identidade de %@ não pôde ser confirmada.', place);
  if (/TIMED_OUT/.test(error)) return say('%@ demorou demais para responder.', place);
  if (NO_ANSWER.test(error)) return say('%@ não responde.', place);
  return say('A página não abriu: %@', error.replace('net::', ''));
}
