// Why a page did not open. The person reads it in the card, and an agent that uses the page at its command line.
import { asPrinted, say, type Said } from '../../shared/said.ts';
import type { Target } from '../../shared/target.ts';
import { fieldsOf } from '../../shared/validate.ts';
import { isLoopback } from '../../shared/web-address.ts';
import type { PortalHost } from './host.ts';

const NO_ANSWER = /REFUSED|RESET|EMPTY_RESPONSE|CLOSED|UNREACHABLE|NOT_CONNECTED|SOCKS|PROXY/;

/** Asks the machine itself when only that can tell. */
export async function whyFailed(host: PortalHost, target: Target, address: string, error: string): Promise<Said> {
  const { host: place, hostname, port, protocol } = new URL(address);
  if (error === 'crashed') return say('A página parou de funcionar.');
  if (error === 'astray')
    return say('O navegador deste computador tem um proxy fixo e não chega a %@ no servidor.', place);
  if (/NAME_NOT_RESOLVED/.test(error)) return say('O endereço %@ não foi encontrado.', place);
  if (/INTERNET_DISCONNECTED/.test(error)) return say('Sem conexão com a internet.');
  if (/CERT|SSL/.test(error)) return say('A página não abre: a identidade de %@ não pôde ser confirmada.', place);
  if (/TIMED_OUT/.test(error)) return say('%@ demorou demais para responder.', place);
  if (!NO_ANSWER.test(error)) return say('A página não abriu: %@', error.replace('net::', ''));
  if (!isLoopback(hostname)) return say('%@ não responde.', place);
  const asked = {
    target,
    host: hostname.replace(/[[\]]/g, ''),
    port: Number(port) || (protocol === 'https:' ? 443 : 80),
  };
  const reply = await host.request('portal.probe', asked);
  if ('err' in reply) return reply.err.said ?? asPrinted(reply.err.msg); // the machine itself is out of reach
  const machine = target.kind === 'local' ? say('Este computador') : host.machineName(target);
  if (fieldsOf(reply.ok).open === true) return say('%@ (%@) responde, mas não com uma página.', place, machine);
  return say('Nada responde em %@ (%@). O servidor está rodando?', place, machine);
}
