// How a person signs in to AWS: through their company, in the browser, or with a key.

import type { CloudAccount, CloudAuth, CloudState } from '../../shared/cloud.ts';
import { t } from '../base/i18n.ts';
import { orSealed } from '../base/vault-place.ts';
import { drawn, h, listen } from '../ui/element.ts';
import { button, field, row, Segmented, textInput } from '../ui/forms.ts';
import { cloudIcon } from '../ui/icons.ts';
import type { AccountDraft } from './account-draft.ts';
import { showLogin } from './login-area.ts';
import { note, warning } from './sheet-notes.ts';

export interface AwsFieldsHost {
  readonly draft: AccountDraft;
  changed(): void;
  signIn(): void;
  testKey(): void;
}

export interface AwsShown {
  readonly state: CloudState | null;
  readonly account: CloudAccount | null;
  /** The account is new, and nobody has signed in yet. */
  readonly choosing: boolean;
  readonly valid: boolean;
  readonly testing: boolean;
  /** Who is signed in, or what is waited for; null when neither. */
  readonly login: HTMLElement | null;
}

const STORED = '•'.repeat(16);

export class AwsFields {
  readonly el = h('div', 'cloud-block');
  readonly startUrl = textInput({ mono: true, name: 'sso-url', placeholder: 'https://acme.awsapps.com/start' });
  readonly ssoRegion = textInput({ mono: true, name: 'sso-region', placeholder: 'us-east-1' });
  readonly keyId = textInput({ mono: true, name: 'key-id', placeholder: 'AKIAIOSFODNN7EXAMPLE' });
  private readonly secret = textInput({ mono: true, name: 'secret', secret: true });
  private readonly host: AwsFieldsHost;
  private readonly missing = warning(
    t('Não achei o AWS CLI neste computador. Instale a versão 2 e abra esta janela de novo.'),
  );
  private readonly old = warning(
    t(
      'Este computador tem o AWS CLI v1: só dá para entrar com chave de acesso. Para SSO e aws login, instale a versão 2.',
    ),
  );
  private readonly auth: Segmented;
  private readonly how: HTMLElement;
  private readonly loginArea = h('div');
  private readonly login = field(t('Conta AWS'), this.loginArea).el;
  private readonly ssoPart = h('div', 'cloud-block');
  private readonly browserPart = h('div', 'cloud-block');
  private readonly keyPart = h('div', 'cloud-block');
  private readonly ssoButton: HTMLButtonElement;
  private readonly browserButton: HTMLButtonElement;
  private readonly testButton: HTMLButtonElement;
  private readonly stored = h('span', 'cloud-stored');
  private readonly result = h('span', 'cloud-result');

  constructor(host: AwsFieldsHost, account: CloudAccount | null) {
    const { startUrl, ssoRegion, keyId, secret } = this;
    this.host = host;
    const icon = (name: string): string => cloudIcon(name, 14);
    this.auth = new Segmented(
      [
        { value: 'sso', label: t('SSO da empresa'), icon: icon('user') },
        { value: 'login', label: 'aws login', icon: icon('globe') },
        { value: 'accessKey', label: t('Chave de acesso'), icon: icon('key') },
      ],
      host.draft.auth,
      'auth',
    );
    this.auth.onChange = (auth) => {
      host.draft.auth = auth as CloudAuth;
      host.changed();
    };
    this.how = field(t('Como entrar'), this.auth.el).el;
    startUrl.value = account?.aws?.ssoStartUrl ?? '';
    ssoRegion.value = account?.aws?.ssoRegion ?? '';
    keyId.value = account?.aws?.accessKeyId ?? '';
    for (const input of [startUrl, ssoRegion, keyId, secret]) listen(input, 'input', () => host.changed());

    const signIn = (symbol: string, label: string, name: string): HTMLButtonElement => {
      const el = button(label, 'primary', () => host.signIn(), name);
      el.prepend(drawn('', cloudIcon(symbol, 15)));
      return el;
    };
    this.ssoButton = signIn('personCheck', t('Entrar com o SSO…'), 'login-sso');
    this.browserButton = signIn('globe', t('Entrar com aws login…'), 'login-aws');
    this.testButton = button(t('Testar'), 'secondary', () => host.testKey(), 'test-key');
    this.testButton.prepend(drawn('', cloudIcon('plug', 14)));
    this.build();
  }

  /** Reads the typed key, which does not stay in the page. */
  takeSecret(): string {
    const { value } = this.secret;
    this.secret.value = '';
    return value;
  }

  render({ state, account, choosing, valid, testing, login }: AwsShown): void {
    const { draft } = this.host;
    const isMissing = state?.tools.aws === false;
    const isOld = state?.awsSSO === false;
    const lacksLogin = state?.awsVersion != null && !state.awsLogin;
    if (choosing && isOld) draft.auth = 'accessKey';
    this.auth.set(draft.auth);
    this.missing.hidden = !isMissing;
    this.how.hidden = !choosing;
    this.old.hidden = !choosing || !isOld;
    for (const auth of ['sso', 'login']) this.auth.buttons.get(auth)!.disabled = isOld;
    this.auth.buttons.get('login')!.hidden = lacksLogin && !isOld;

    const withKey = draft.auth === 'accessKey';
    const shownLogin = withKey ? null : login;
    this.login.hidden = !shownLogin;
    showLogin(this.loginArea, ...(shownLogin ? [shownLogin] : []));
    this.ssoPart.hidden = draft.auth !== 'sso' || shownLogin !== null;
    this.browserPart.hidden = draft.auth !== 'login' || shownLogin !== null;
    this.keyPart.hidden = !withKey;
    const cannot = !valid || isMissing || isOld;
    this.ssoButton.disabled = cannot || !this.startUrl.value.trim() || !this.ssoRegion.value.trim();
    this.browserButton.disabled = cannot || lacksLogin;

    const hasSecret = account?.aws?.hasSecret === true;
    const { secret } = this;
    secret.placeholder = hasSecret ? STORED : t('Chave secreta');
    this.stored.hidden = !hasSecret || secret.value !== '';
    const noKey = !this.keyId.value.trim() || (secret.value === '' && !hasSecret);
    this.testButton.disabled = !valid || testing || isMissing || noKey;
    this.showResult(account, testing);
  }

  private showResult(account: CloudAccount | null, testing: boolean): void {
    const { result } = this;
    const { state, message } = account?.session ?? {};
    const isValid = state === 'valid' && account?.email;
    const refused = state === 'expired' ? (message ?? t('A AWS recusou a chave de acesso.')) : '';
    result.dataset.tone = isValid ? 'running' : 'error';
    result.replaceChildren(testing ? h('span', 'spinner') : isValid || refused);
  }

  private build(): void {
    const { el, ssoPart, browserPart, keyPart, secret, stored } = this;
    const regionField = field(t('Região do SSO'), this.ssoRegion).el;
    regionField.classList.add('cloud-region');
    ssoPart.append(
      row(field(t('Endereço do SSO (start URL)'), this.startUrl).el, regionField),
      this.ssoButton,
      note(
        t(
          '“Entrar com o SSO” abre o navegador. A conta fica numa pasta só dela: vale em todos os workspaces, e o ~/.aws deste computador não muda.',
        ),
      ),
    );
    browserPart.append(
      this.browserButton,
      note(
        t(
          'Para quem não tem o SSO de uma empresa: entra com o seu usuário da AWS pelo navegador. A conta fica numa pasta só dela, e o ~/.aws deste computador não muda.',
        ),
      ),
    );
    stored.append(drawn('', cloudIcon('check', 12)), t('no cofre'));
    const box = h('div', 'cloud-secret');
    box.append(secret, stored);
    const test = h('div', 'cloud-test');
    test.append(this.testButton, this.result);
    keyPart.append(
      field(t('ID da chave de acesso'), this.keyId).el,
      field(t('Chave secreta'), box).el,
      test,
      orSealed(
        note(
          t(
            'A chave secreta fica só no cofre do sistema e na memória do app, nunca em arquivo. Chave de acesso não vence: troque de tempos em tempos.',
          ),
        ),
        t(
          'A chave secreta fica cifrada neste computador, que não tem cofre do sistema. Chave de acesso não vence: troque de tempos em tempos.',
        ),
      ),
    );
    el.append(this.missing, this.how, this.old, this.login, ssoPart, browserPart, keyPart);
  }
}
