// How a person signs in to Google Cloud.

import type { CloudState } from '../../shared/cloud.ts';
import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { button, field } from '../ui/forms.ts';
import { cloudIcon } from '../ui/icons.ts';
import { showLogin } from './login-area.ts';
import { note, warning } from './sheet-notes.ts';

export interface GoogleShown {
  readonly state: CloudState | null;
  /**
   * Whether signing in may start; when false, the button is drawn but disabled.
   */
  readonly valid: boolean;
  /** Who is signed in, or what is waited for; null when neither. */
  readonly login: HTMLElement | null;
}

/**
 * The notes are built once; render() then only hides or shows the warning and fills the login
 * area.
 */
export class GoogleFields {
  readonly el = h('div', 'cloud-block');
  private readonly signIn: () => void;
  private readonly missing = warning(
    t('Não achei o gcloud neste computador. Instale o Google Cloud SDK e abra esta janela de novo.'),
  );
  private readonly loginArea = h('div');

  constructor(signIn: () => void) {
    this.signIn = signIn;
    this.el.append(
      this.missing,
      field(t('Conta Google'), this.loginArea).el,
      note(
        t(
          '“Entrar com o Google” abre o navegador. A conta fica numa pasta só dela, como um servidor no cadastro: vale em todos os workspaces, e o gcloud deste computador não muda.',
        ),
      ),
    );
  }

  render({ state, valid, login }: GoogleShown): void {
    // Compared with false, so while no state is known the tool does not count as missing.
    const isMissing = state?.tools.gcloud === false;
    const isSupported = state?.supported !== false;
    // Where the system is not supported, installing the tool would not help, so that message takes
    // the place of this one.
    this.missing.hidden = !isSupported || !isMissing;
    if (login) return showLogin(this.loginArea, login);
    // Made anew at each render, but showLogin() keeps the button on screen when both look alike.
    // The kept one still works because signIn never changes.
    const enter = button(t('Entrar com o Google…'), 'primary', this.signIn, 'login-google');
    enter.prepend(drawn('', cloudIcon('personCheck', 15)));
    enter.disabled = !valid || isMissing || !isSupported;
    const windows = t('As contas na nuvem ainda não funcionam no Windows.');
    showLogin(this.loginArea, enter, ...(isSupported ? [] : [h('div', 'kest-note warn', windows)]));
  }
}
