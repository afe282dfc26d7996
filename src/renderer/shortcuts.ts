import { t } from './i18n.ts';

/** The chord that arms the leader keys, as it is shown: a leader shortcut is this, a blank and the key. */
export function leaderKey(): string {
  return `Ctrl⇧${t('Espaço')}`;
}
