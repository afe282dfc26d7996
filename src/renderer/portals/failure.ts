// Why a page did not open, in the person's words.
import type { Target } from '../../shared/target.ts';
import { fieldsOf } from '../../shared/validate.ts';
import { isLoopback } from '../../shared/web-address.ts';
import { t } from '../base/i18n.ts';
import type { PortalHost } from './host.ts';

const NO_ANSWER = /REFUSED|RESET|EMPTY_RESPONSE|CLOSED|UNREACHABLE/;

/** Asks the machine itself when only that can tell. */
export async function whyFailed(host: PortalHost, target: Target, address: string, error: string): Promise<string> {
  const { host: place, hostname, port, protocol } = new URL(address);
  if (error === 'crashed') return t('A página parou de funcionar.');
  if (/NAME_NOT_RESOLVED/.test(error)) return t('O endereço %@ não foi encontrado.', place);
  if (/INTERNET_DISCONNECTED/.test(error)) return t('Sem conexão com a internet.');
  if (/CERT|SSL/.test(error)) return t('A página não abre: a identidade de %@ não pôde ser confirmada.', place);
  if (/TIMED_OUT/.test(error)) return t('%@ demorou demais para responder.', place);
  if (!NO_ANSWER.test(error)) return t('A página não abriu: %@', error.replace('net::', ''));
  if (!isLoopback(hostname)) return t('%@ não responde.', place);
  const asked = {
    target,
    host: hostname.replace(/[[\]]/g, ''),
    port: Number(port) || (protocol === 'https:' ? 443 : 80),
  };
  const reply = await host.request('portal.probe', asked);
  const machine = host.machineName(target);
  if ('ok' in reply && fieldsOf(reply.ok).open === true)
    return t('%@ (%@) responde, mas não com uma página.', place, machine);
  return t('Nada responde em %@ (%@). O servidor está rodando?', place, machine);
}
