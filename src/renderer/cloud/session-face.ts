// What a card says of its account's login, and the one thing that the person can do about it there.

import type { CloudAccount } from '../../shared/cloud.ts';
import { effectiveMode, remaining, urgency, usesAccessKey } from '../../shared/cloud-rules.ts';
import { t } from '../base/i18n.ts';
import { loginTitle, since, span } from './clock.ts';

export type Tone = '' | 'error' | 'waiting' | 'running' | 'free';

export interface SessionFace {
  readonly line: string;
  readonly tone: Tone;
  /** null: there is nothing to do. */
  readonly action: { readonly label: string; readonly primary: boolean } | null;
}

/**
 * Without a label the action is null, whatever primary says.
 */
const face = (line: string, label?: string, primary = false, tone: Tone = ''): SessionFace => ({
  ...{ line, tone },
  action: label === undefined ? null : { label, primary },
});

/**
 * A login under way wins over everything else, for access keys too. Being unreachable is no face
 * of its own: the usual line, tone and action stay, and the line gets a suffix.
 */
export function sessionFace(account: CloudAccount, now: number): SessionFace {
  const { session } = account;
  if (session.state === 'loggingIn') return face(t('Esperando o login no navegador…'), t('Cancelar'));
  const shown = usesAccessKey(account) ? keyFace(account) : loginFace(account, now);
  const isAway = session.state === 'unreachable';
  return isAway ? { ...shown, line: shown.line + t(' · sem conexão') } : shown;
}

function keyFace({ email, session: { state } }: CloudAccount): SessionFace {
  if (state === 'checking') return face(t('Conferindo a chave…'));
  if (state === 'expired') return face(t('A AWS recusou a chave'), t('Trocar a chave…'), true, 'error');
  // An unknown state counts as tried when there is an email; a logged-out one does not, even with
  // an email.
  const isTried = state !== 'loggedOut' && (state !== 'unknown' || email !== null);
  return isTried ? face(t('Chave de acesso · sem prazo')) : face(t('Chave não conferida'), t('Testar'), true);
}

/**
 * The order matters: an expired session is told before a missing email, and the time left is
 * looked at when neither applies.
 */
function loginFace(account: CloudAccount, now: number): SessionFace {
  const { email, loggedInAt, session } = account;
  if (session.state === 'expired') {
    return face(t('Sessão vencida há %@', since(session.since, now)), t('Entrar de novo'), true, 'error');
  }
  if (session.state === 'loggedOut' || !email) return face(t('Sem login'), loginTitle(account), true);
  // An unknown remainder becomes 0 and, like one that has run out, falls through to the last line,
  // which tells the time since the login instead.
  const left = remaining(account, now) ?? 0;
  if (left > 0) {
    // Nearing the end changes both the tone and the weight of the button; the words stay the same.
    const soon = urgency(account, now) === 'soon';
    return face(t('Sessão vence em %@', span(left)), t('Renovar'), soon, soon ? 'waiting' : '');
  }
  return face(loggedInAt === null ? t('Logada') : t('Login há %@', since(loggedInAt, now, true)), t('Renovar'));
}

export interface AccessFace {
  readonly line: string;
  readonly title: string;
}

/** What the agents of the account may do now. */
export function accessFace({ access }: CloudAccount, now: number): AccessFace {
  const mode = effectiveMode(access, now);
  if (mode === 'ask') return { line: t('Cada comando aparece para você permitir.'), title: '' };
  if (mode === 'read') return { line: t('Ler (list, describe, get) passa; o resto pede.'), title: '' };
  const { freeUntil, freeUntilQuit, askDestructive } = access;
  // freeUntilQuit is looked at before freeUntil, where null means no end. The difference is in
  // milliseconds and span() gets seconds: 600000 ms left gives span(600).
  const until = freeUntilQuit
    ? t('até fechar o Kestrun')
    : freeUntil === null
      ? t('sempre')
      : t('faltam %@', span((freeUntil - now) / 1000));
  return {
    line: t('🔓 Ler e escrever · %@', until),
    title: askDestructive
      ? t('Apagar recursos e mudar permissões (IAM) ainda perguntam.')
      : t('Tudo sem perguntar, inclusive apagar e mudar permissões (IAM).'),
  };
}
