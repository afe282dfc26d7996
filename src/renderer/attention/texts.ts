// How long a card has worked, and what it does.
import type { WorkStatus } from '../../shared/attention.ts';
import type { ChatActivity } from '../../shared/chat-status.ts';
import { t } from '../base/i18n.ts';

/** How long a card has worked. */
export function elapsed(milliseconds: number): string {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000));
  if (seconds < 60) return t('%lld s', seconds);
  const minutes = Math.floor(seconds / 60);
  if (minutes < 60) return t('%lld min', minutes);
  const hours = Math.floor(minutes / 60);
  return minutes % 60 === 0 ? t('%lld h', hours) : t('%lld h %lld min', hours, minutes % 60);
}

const ACTIVITIES: Readonly<Record<ChatActivity['kind'], string>> = {
  think: 'Pensando',
  answer: 'Escrevendo',
  silent: 'A API não respondeu: tentativa %@',
  limit: 'Limite de uso atingido: tentativa %@',
  account: 'A conta não foi aceita: tentativa %@',
  overloaded: 'O serviço está sobrecarregado: tentativa %@',
  network: 'Sem conexão com o serviço: tentativa %@',
  read: 'Lendo %@',
  look: 'Vendo %@',
  edit: 'Editando %@',
  write: 'Escrevendo %@',
  run: 'Rodando %@',
  search: 'Buscando %@',
  open: 'Abrindo %@',
  use: 'Usando %@',
};

const activityText = ({ kind, subject = '…' }: ChatActivity): string =>
  t(ACTIVITIES[kind] ?? ACTIVITIES.think, subject).replace(' …', '…');

export function workingText(status: WorkStatus | null): string {
  if (!status) return t('Trabalhando no terminal');
  const { kind, activity, done = 0, total = 0, count = 0 } = status;
  if (kind === 'workflow') return t('Workflow · %lld/%lld agentes', done, total);
  if (kind === 'activity' && activity) return activityText(activity);
  if (kind === 'agents')
    return count === 1 ? t('1 agente em segundo plano') : t('%lld agentes em segundo plano', count);
  return kind === 'background' ? t('Em segundo plano') : t('Trabalhando');
}
