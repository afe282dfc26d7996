// Who is signed in, or that the browser is waited for, in the account's sheet.

import type { CloudAccount } from '../../shared/cloud.ts';
import { isAws, remaining, usesAccessKey } from '../../shared/cloud-rules.ts';
import { t } from '../base/i18n.ts';
import { joined } from '../cards/texts.ts';
import { drawn, h } from '../ui/element.ts';
import { button } from '../ui/forms.ts';
import { cloudIcon } from '../ui/icons.ts';
import { since, span } from './clock.ts';

/** What would look the same stays, with the keyboard in it. */
export function showLogin(area: HTMLElement, ...parts: readonly HTMLElement[]): void {
  // isEqualNode compares markup and not listeners: a part that stays keeps its old handlers, so
  // those must still be right after a redraw.
  const isSame =
    parts.length === area.childElementCount && parts.every((one, at) => one.isEqualNode(area.children[at]!));
  if (!isSame) area.replaceChildren(...parts);
}

/**
 * The two notes are independent of each other: one is for AWS in general, the other for its
 * browser login alone.
 */
export function waitingLine(aws: boolean, awsLogin: boolean, cancel: () => void): HTMLElement {
  const el = h('div', 'cloud-login');
  const text = h('div', 'grow');
  text.append(h('div', '', t('Esperando o login no navegador…')));
  if (aws) text.append(h('div', 'kest-note', t('Termine na página da AWS que abriu; o Kestrun continua sozinho.')));
  if (awsLogin) {
    const help = t('Se a página da AWS der erro, escolha “Sign into new session” ou entre com uma chave de acesso.');
    text.append(h('div', 'kest-note', help));
  }
  el.append(h('span', 'spinner'), text, button(t('Cancelar'), 'secondary small', cancel, 'cancel-login'));
  return el;
}

export function signedInLine(account: CloudAccount, valid: boolean, again: () => void): HTMLElement {
  const el = h('div', 'cloud-login');
  const text = h('div', 'grow');
  text.append(h('div', 'cut', account.email ?? ''), h('div', 'kest-note', sessionText(account)));
  el.append(drawn('cloud-ok', cloudIcon('checkCircle', 16)), text);
  // An access key has no login to renew, so it gets no button.
  if (!usesAccessKey(account)) {
    const renew = button(t('Entrar de novo'), 'secondary small', again, 'login-again');
    renew.disabled = !valid;
    el.append(renew);
  }
  return el;
}

/**
 * The order of the cases matters: an access key is answered before the session is looked at, so it
 * is never called expired, and an expired session is named before any time is worked out.
 */
function sessionText(account: CloudAccount): string {
  const { aws, loggedInAt, session, sessionHours } = account;
  const now = Date.now();
  if (usesAccessKey(account)) return t('Chave de acesso · sem prazo');
  if (session.state === 'expired') return t('Sessão vencida');
  // Empty when the time of the login is unknown, so that the texts below show only what is left.
  const begun = loggedInAt === null ? '' : t('Login há %@', since(loggedInAt, now, true));
  if (!isAws(account)) {
    // An unknown remainder counts as 0, and the text then falls back to when the login began.
    const left = remaining(account, now) ?? 0;
    return left > 0 ? t('Sessão vence em %@', span(left)) : begun;
  }
  if (aws?.auth === 'login') return joined(begun, t('pelo navegador (aws login)'));
  // The length is rounded to whole hours, so 7.6 is shown as 8; when unknown it is left out.
  const sso = sessionHours === null ? t('sessão do SSO') : t('sessão do SSO de %lld h', Math.round(sessionHours));
  return joined(begun, sso);
}
