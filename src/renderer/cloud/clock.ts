// How the screens of cloud accounts tell of times, logins and what agents may do.

import type { CloudAccount, CloudMode } from '../../shared/cloud.ts';
import { effectiveMode, isAws, remaining, usesAccessKey, type CloudUrgency } from '../../shared/cloud-rules.ts';
import { t } from '../base/i18n.ts';

/** `short` leaves out the minutes beside hours. */
export function span(seconds: number, short = false): string {
  const minutes = Math.max(0, Math.ceil(seconds / 60));
  if (minutes < 60) return t('%lld min', minutes);
  const hours = Math.floor(minutes / 60);
  if (hours >= 48) return t('%lld dias', Math.floor(hours / 24));
  const rest = minutes % 60;
  return rest === 0 || short ? t('%lld h', hours) : t('%lld h %lld min', hours, rest);
}

export const since = (time: number | null, now: number, short = false): string =>
  span(time === null ? 0 : (now - time) / 1000, short);

export function modeTitle(mode: CloudMode): string {
  if (mode === 'ask') return t('🔒 Perguntar');
  return mode === 'read' ? t('Leitura livre') : t('🔓 Liberado');
}

export const loginTitle = (account: CloudAccount): string =>
  isAws(account) ? t('Entrar na AWS') : t('Entrar com o Google');

/** The account in one line: its login when that needs the person, else what its agents may do. */
export function statusLine(account: CloudAccount, level: CloudUrgency, now: number): string {
  const { access, email, session } = account;
  const withKey = usesAccessKey(account);
  const loggedOut = withKey ? t('Chave não conferida') : t('Sem login');
  if (session.state === 'loggingIn') return t('Esperando o login no navegador…');
  if (session.state === 'loggedOut') return loggedOut;
  if (session.state === 'expired') {
    return withKey ? t('A AWS recusou a chave') : t('Sessão vencida há %@', since(session.since, now, true));
  }
  if (!email) return loggedOut;
  const left = remaining(account, now);
  if (level === 'soon' && left !== null) return t('Sessão vence em %@', span(left));
  const mode = modeTitle(effectiveMode(access, now));
  return session.state === 'unreachable' ? mode + t(' · sem conexão') : mode;
}

const AVATARS = ['#8AB4F8', '#9CCFD8', '#F6C177', '#C4A7E7', '#A6D189', '#F4B8A8'];

/** The same person has the same colour everywhere. */
export function avatarColor(text: string): string {
  const sum = [...text].reduce((total, letter) => (total + letter.codePointAt(0)!) | 0, 0);
  return AVATARS[Math.abs(sum) % AVATARS.length]!;
}
