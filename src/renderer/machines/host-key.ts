// The question whether a server shows the right key: at the first connection, and when it shows another one than before.
import type { HostKey } from '../../shared/machine-records.ts';
import type { EngineApi } from '../base/api.ts';
import { t } from '../base/i18n.ts';
import { ARM_MS } from '../base/typing-watch.ts';
import { h } from '../ui/element.ts';
import { confirm, currentSheet, message } from '../ui/sheet.ts';
import type { Toast } from '../ui/toasts.ts';

/** Why nothing connects before the person has looked at the key. */
export const keyWaits = ({ name, known }: HostKey): string =>
  known === undefined
    ? t('A chave de %@ ainda não foi confirmada.', name)
    : t('A chave de %@ mudou, e nada foi enviado.', name);

const SHOW_KEY = 'ssh-keygen -lf';

/** A text that names the command, which stays on one line. */
function withCommand(text: string): HTMLElement {
  const el = message('');
  const [before, after = ''] = text.split(SHOW_KEY);
  el.append(before!, h('code', '', SHOW_KEY), after);
  return el;
}

function newKeyMessage({ name, host, keyType, fingerprint, personal }: HostKey): HTMLElement[] {
  const said = [
    withCommand(
      t(
        'É a primeira conexão a %@ (%@). Confira se a impressão digital abaixo é a do servidor antes de mandar qualquer senha: quem administra o servidor a vê com ssh-keygen -lf nos arquivos /etc/ssh/ssh_host_*_key.pub.',
        name,
        host,
      ),
    ),
    h('div', 'code-box', `${keyType} ${fingerprint}`),
  ];
  if (personal === 'same')
    said.push(message(t('É a mesma chave que você já aceitou no seu ssh (~/.ssh/known_hosts).')));
  if (personal === 'other') {
    said.push(warning(t('Atenção: o seu ssh (~/.ssh/known_hosts) conhece outra chave para este endereço.')));
  }
  return said;
}

function changedKeyMessage({ name, host, keyType, fingerprint, known = '' }: HostKey): HTMLElement[] {
  return [
    warning(
      t(
        '%@ (%@) mostra outra chave. É assim depois de reinstalar o servidor; se ninguém o reinstalou, outra máquina pode estar no lugar dele.',
        name,
        host,
      ),
    ),
    h('div', 'host-key-side', t('Até agora')),
    h('div', 'code-box', known),
    h('div', 'host-key-side', `${t('Agora')} · ${keyType}`),
    h('div', 'code-box', fingerprint),
    withCommand(
      t('Quem administra o servidor vê a chave com ssh-keygen -lf nos arquivos /etc/ssh/ssh_host_*_key.pub.'),
    ),
  ];
}

function warning(text: string): HTMLElement {
  const el = message(text);
  el.classList.add('warning');
  return el;
}

/** Asks whether a server's key is the right one. True when the person said so and the engine has stored it. */
export async function trustHostKey(api: EngineApi, key: HostKey, toast: Toast): Promise<boolean> {
  const changed = key.known !== undefined;
  const said = h('div', 'host-key');
  said.append(...(changed ? changedKeyMessage(key) : newKeyMessage(key)));
  const trusted = await confirm({
    name: 'host-key',
    title: changed ? t('Confiar na chave nova de %@?', key.name) : t('Confiar em %@?', key.name),
    message: said,
    confirm: t('Confiar e conectar'),
    danger: changed,
    stacked: currentSheet()?.name === 'server-editor',
    armMs: ARM_MS, // Enter in a waiting terminal leads here, and more may follow
  });
  if (!trusted) return false;
  const reply = await api.request('server.trustHost', { alias: key.alias, fingerprint: key.fingerprint });
  if (!('err' in reply)) return true;
  toast(t('Não consegui guardar a chave de %@: %@', key.name, reply.err.msg), 'error');
  return false;
}
