/*
 * Asks the person about a server's key and has the engine store it on a yes. trustHostKey shows
 * the text built by hostKeyMessage in a confirm sheet and then sends server.trustHost. A no ends
 * quietly with false; a failed store also gives false, but with an error toast.
 */
import type { HostKey } from '../shared/machine-records.ts';
import type { EngineApi } from './api.ts';
import type { Toast } from './app/toasts.ts';
import { t } from './i18n.ts';
import { confirm, currentSheet } from './ui/sheet.ts';

export function hostKeyMessage({ name, host, keyType, fingerprint, personal }: HostKey): string {
  const blocks = [
    t(
      'É a primeira conexão a %@ (%@). Confira se a impressão digital abaixo é a do servidor antes de mandar qualquer senha: quem administra o servidor a vê com ssh-keygen -lf nos arquivos /etc/ssh/ssh_host_*_key.pub.',
      name,
      host,
    ),
    `${keyType} ${fingerprint}`,
  ];
  // Any other value of personal adds no block, so the message has two blocks or three.
  if (personal === 'same') blocks.push(t('É a mesma chave que você já aceitou no seu ssh (~/.ssh/known_hosts).'));
  if (personal === 'other') {
    blocks.push(t('Atenção: o seu ssh (~/.ssh/known_hosts) conhece outra chave para este endereço.'));
  }
  return blocks.join('\n\n');
}

/** Asks whether a server's key is the right one. True when the person said so and the engine has stored it. */
export async function trustHostKey(api: EngineApi, key: HostKey, toast: Toast): Promise<boolean> {
  // The arguments are worked out before the new sheet opens, so currentSheet() still gives the one
  // beneath it.
  const trusted = await confirm({
    name: 'host-key',
    title: t('Confiar em %@?', key.name),
    message: hostKeyMessage(key),
    confirm: t('Confiar e conectar'),
    stacked: currentSheet()?.name === 'server-editor',
  });
  if (!trusted) return false;
  // Sends the fingerprint that was on screen, so the request names the key the person compared and
  // not just the alias.
  const reply = await api.request('server.trustHost', { alias: key.alias, fingerprint: key.fingerprint });
  if (!('err' in reply)) return true;
  toast(t('Não consegui guardar a chave de %@: %@', key.name, reply.err.msg), 'error');
  return false;
}
