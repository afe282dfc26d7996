// How long a card has worked, and what it does.
import type { WorkStatus } from '../../shared/attention.ts';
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

export function workingText(status: WorkStatus | null): string {
  if (!status) return t('Trabalhando no terminal');
  const { kind, text, done = 0, total = 0, count = 0 } = status;
  if (kind === 'workflow') return t('Workflow · %lld/%lld agentes', done, total);
  if (kind === 'activity' && text) return text;
  if (kind === 'agents')
    return count === 1 ? t('1 agente em segundo plano') : t('%lld agentes em segundo plano', count);
  return kind === 'background' ? t('Em segundo plano') : t('Trabalhando');
}
