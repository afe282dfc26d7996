import type { HostKey } from '../../shared/machine-records.ts';
import type { EngineApi } from '../base/api.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { confirm, currentSheet, message } from '../ui/sheet.ts';
import type { Toast } from '../ui/toasts.ts';

function hostKeyMessage({ name, host, keyType, fingerprint, personal }: HostKey): HTMLElement {
  const el = h('div', 'host-key');
  const say = (text: string) => el.append(message(text));
  say(
    t(
      'É a primeira conexão a %@ (%@). Confira se a impressão digital abaixo é a do servidor antes de mandar qualquer senha: quem administra o servidor a vê com ssh-keygen -lf nos arquivos /etc/ssh/ssh_host_*_key.pub.',
      name,
      host,
    ),
  );
  el.append(h('div', 'code-box', `${keyType} ${fingerprint}`));
  if (personal === 'same') say(t('É a mesma chave que você já aceitou no seu ssh (~/.ssh/known_hosts).'));
  if (personal === 'other') {
    say(t('Atenção: o seu ssh (~/.ssh/known_hosts) conhece outra chave para este endereço.'));
    el.lastElementChild!.classList.add('warning');
  }
  return el;
}

/** Asks whether a server's key is the right one. True when the person said so and the engine has stored it. */
export async function trustHostKey(api: EngineApi, key: HostKey, toast: Toast): Promise<boolean> {
  const trusted = await confirm({
    name: 'host-key',
    title: t('Confiar em %@?', key.name),
    message: hostKeyMessage(key),
    confirm: t('Confiar e conectar'),
    stacked: currentSheet()?.name === 'server-editor',
  });
  if (!trusted) return false;
  const reply = await api.request('server.trustHost', { alias: key.alias, fingerprint: key.fingerprint });
  if (!('err' in reply)) return true;
  toast(t('Não consegui guardar a chave de %@: %@', key.name, reply.err.msg), 'error');
  return false;
}
