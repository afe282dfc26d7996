// The sheet in which a cloud account is made or changed. Signing in and testing a key save the account first: what the
// engine tells of it afterwards shows while the sheet stays open.

import type { CloudAccount } from '../../shared/nuvem.ts';
import { hostOf, usesAccessKey } from '../../shared/nuvem-rules.ts';
import { report } from '../../shared/report.ts';
import { joined } from '../history/card-texts.ts';
import { t } from '../i18n.ts';
import { drawn, h, listen } from '../ui/element.ts';
import { button, field, onClick, row, section, Segmented, textInput, Toggle } from '../ui/forms.ts';
import { nuvemIcon } from '../ui/icons.ts';
import type { MenuEntry } from '../ui/menu.ts';
import { Sheet } from '../ui/sheet.ts';
import { AccountDraft, hoursText, roleTitle, WARNINGS } from './account-draft.ts';
import { AwsFields, note, warning } from './aws-fields.ts';
import { modeTitle } from './clock.ts';
import { picker, type LabelPicker } from './label-picker.ts';
import { drawLock } from './locks.ts';
import { signedInLine, waitingLine } from './login-area.ts';
import type { AccountSheetHost } from './sheet-host.ts';

/**
 * What the person enters lives in two places. Text inputs such as `name` and `region` keep their
 * own value until `store` reads them; choices go straight into `draft`. `render` derives the rest
 * from the draft and from `host.state()`, and it runs at every change the host tells of, so it
 * must not overwrite the values of `name` or `region` while somebody types.
 */
export class AccountSheet {
  private readonly host: AccountSheetHost;
  private readonly isNew: boolean;
  private readonly draft: AccountDraft;
  private readonly sheet: Sheet;
  private readonly name = textInput({ name: 'name', placeholder: t('ACME · produção') });
  private readonly groupName = textInput({ name: 'group-name', placeholder: 'ACME' });
  private readonly groupNameField = field(t('Nome do grupo'), this.groupName).el;
  private readonly region = textInput({ mono: true, name: 'region' });
  private readonly regionField = field(t('Região'), this.region);
  private readonly projectBox = h('div');
  private readonly projectField = field(t('Projeto padrão'), this.projectBox);
  private readonly tiles = new Map<'gcloud' | 'aws', HTMLButtonElement>();
  private readonly providerSection: HTMLElement;
  private readonly google = h('div', 'cloud-block');
  private readonly googleMissing = warning(
    t('Não achei o gcloud neste computador. Instale o Google Cloud SDK e abra esta janela de novo.'),
  );
  private readonly googleLogin = h('div');
  private readonly aws: AwsFields;
  private readonly hours: LabelPicker;
  private readonly warn: LabelPicker;
  private readonly sessionNote = note('');
  private readonly libraries: Toggle;
  private readonly sessionSection: HTMLElement;
  private readonly done: HTMLButtonElement;
  private saving = false;
  private testing = false;
  /**
   * The key of what `renderProject` drew last. While the key stays the same, the field in the
   * sheet is left as it is.
   */
  private drawnProject = '';

  constructor(host: AccountSheetHost, account: CloudAccount | null) {
    const draft = new AccountDraft(account);
    this.host = host;
    this.isNew = account === null;
    this.draft = draft;
    this.name.value = account?.name ?? '';
    this.region.value = account?.region ?? '';
    const render = (): void => this.render();
    const signIn = (): void => void this.signIn().catch(report);
    this.aws = new AwsFields(
      { draft, changed: render, signIn, testKey: () => void this.testKey().catch(report) },
      account,
    );
    // Fills `tiles` as well, which `render` walks through, so it has to run before the first
    // `render`.
    this.providerSection = this.providers();
    this.hours = picker(
      'session-hours',
      () => this.hoursLabel(),
      () => this.hourEntries(),
    );
    this.warn = picker(
      'warn-minutes',
      () => warningText(draft.warnMinutes),
      () =>
        WARNINGS.map((minutes) => ({
          label: warningText(minutes),
          checked: minutes === draft.warnMinutes,
          run: () => (draft.warnMinutes = minutes),
        })),
    );
    this.libraries = new Toggle(
      t('Também logar o Application Default'),
      t('Para bibliotecas e Terraform que usarem esta conta.'),
      draft.applicationDefault,
      'application-default',
    );
    this.libraries.onChange = (on) => (draft.applicationDefault = on);
    const times = row(field(t('Prazo do login'), this.hours.el).el, field(t('Avisar antes'), this.warn.el).el);
    this.sessionSection = section(t('Sessão'), times, this.sessionNote, this.libraries.el);

    this.sheet = new Sheet({
      icon: nuvemIcon('cloud', 20, { stroke: 1.6 }),
      title: account ? t('Editar conta') : t('Nova conta na nuvem'),
      width: 600,
      name: 'cloud-account',
      ink: true,
      onSubmit: () => void this.save().catch(report),
      // `unwatch` is declared further down. The arrow reads it only when the sheet closes, which
      // therefore must not happen before `host.watch` has returned.
      onClose: () => unwatch(),
    });
    this.sheet.el.classList.add('cloud-account');
    this.done = button(t('Salvar'), 'primary primary-action', () => void this.save().catch(report), 'confirm');
    // `render` touches `sheet` and `done`, so both are made before it is handed to the host or
    // called. The sheet opens last, already drawn.
    this.build(account);
    const unwatch = host.watch(render);
    listen(this.name, 'input', render);
    render();
    this.sheet.open(this.name);
  }

  /** As the engine knows it now; null before it is saved. */
  private get account(): CloudAccount | null {
    // Looked up at each read, so a value taken before an `await` can be out of date: `signIn`
    // reads it again after the login. It is also null while the host has no state.
    return this.host.state()?.accounts.find(({ id }) => id === this.draft.id) ?? null;
  }

  /**
   * The name is the one thing required here, and blanks alone do not count. `store` does not check
   * it: its callers do so first.
   */
  private get valid(): boolean {
    return this.name.value.trim() !== '';
  }

  /**
   * Only a login of this very account counts; one running for another account blocks nothing here.
   * Without the null check, an unsaved draft would seem to wait whenever `loggingIn` is null too.
   */
  private get waits(): boolean {
    return this.draft.id !== null && this.host.state()?.loggingIn === this.draft.id;
  }

  /**
   * Runs once, from the constructor. The elements placed here stay for the life of the sheet, and
   * `render` only hides them or changes what is in them. Fields that both providers use, such as
   * region and project, are therefore placed once and get other captions.
   */
  private build(account: CloudAccount | null): void {
    const { host, sheet, draft, google } = this;
    const groups = picker(
      'group',
      () => this.groupLabel(),
      () => this.groupEntries(),
    );
    google.append(
      this.googleMissing,
      field(t('Conta Google'), this.googleLogin).el,
      note(
        t(
          '“Entrar com o Google” abre o navegador. A conta fica numa pasta só dela, como um servidor no cadastro: vale em todos os workspaces, e o gcloud deste computador não muda.',
        ),
      ),
    );
    const mode = new Segmented(
      (['ask', 'read'] as const).map((value) => ({ value, label: modeTitle(value) })),
      draft.mode,
      'mode',
    );
    mode.el.ariaLabel = t('Agentes ligados');
    for (const segment of mode.buttons.values()) drawLock(segment);
    // The cast holds because the options above are just `ask` and `read`. Another value in that
    // list needs a wider type here too.
    mode.onChange = (value) => (draft.mode = value as 'ask' | 'read');
    const agents = t(
      'Perguntar: cada comando de um agente aparece para você permitir. Liberar por um tempo (ler e escrever sem perguntar) fica no próprio cartão. Sem tentáculo, nenhum agente vê a conta.',
    );
    sheet.body.append(
      section(t('Conta'), row(field(t('Nome'), this.name).el, field(t('Grupo'), groups.el).el), this.groupNameField),
      this.providerSection,
      google,
      this.aws.el,
      section(t('Onde trabalha'), row(this.projectField.el, this.regionField.el)),
      section(t('Agentes ligados por tentáculo'), mode.el, note(agents)),
      this.sessionSection,
    );
    // Decided by the account the sheet was opened with. A new account that gets saved by signing
    // in does not bring the button into the open sheet.
    if (account) {
      const remove = (): void => void host.remove(account).catch(report);
      sheet.footerLeft.append(button(t('Apagar conta…'), 'secondary danger-text', remove, 'delete'));
    }
    sheet.footerRight.append(
      button(t('Cancelar'), 'secondary', () => sheet.close(), 'cancel'),
      this.done,
    );
  }

  private providers(): HTMLElement {
    const tiles = h('div', 'tiles');
    tiles.role = 'radiogroup';
    tiles.ariaLabel = t('Provedor');
    const lines = {
      gcloud: ['Google Cloud', t('gcloud: entrar com a conta Google')],
      aws: ['AWS', t('AWS CLI v2: SSO da empresa, aws login ou chave de acesso')],
    } as const;
    for (const provider of ['gcloud', 'aws'] as const) {
      const el = h('button', 'tile cloud-tile');
      el.type = 'button';
      el.role = 'radio';
      el.value = provider;
      const [title, line] = lines[provider];
      const text = h('span');
      text.append(h('span', 'cloud-tile-title', title), h('span', 'kest-note', line));
      // The empty span only keeps the place of the icon. `render` replaces `firstElementChild` of
      // the tile, so the icon has to stay in front of the text.
      el.append(h('span', 'ico'), text);
      onClick(el, () => {
        this.draft.provider = provider;
        this.render();
      });
      this.tiles.set(provider, el);
      tiles.append(el);
    }
    return section(t('Provedor'), tiles);
  }

  /**
   * Can run any number of times: it sets flags, classes and texts from the current state and saves
   * nothing. The `AwsFields` and the host get it as their callback, so whatever is added here must
   * bear being repeated while the person types.
   */
  private render(): void {
    const { host, draft, account, valid, waits } = this;
    const state = host.state();
    // `isNew` stays true as long as the sheet is open, even after `store` has saved the account.
    // It is the email, known after a login, that ends the choice of a provider.
    const choosing = this.isNew && !account?.email;
    this.groupNameField.hidden = draft.group.kind !== 'new';
    this.providerSection.hidden = !host.aws() || !choosing;
    for (const [provider, tile] of this.tiles) {
      const chosen = provider === draft.provider;
      tile.classList.toggle('chosen', chosen);
      tile.ariaChecked = String(chosen);
      tile.firstElementChild!.replaceWith(drawn('ico', nuvemIcon(chosen ? 'checkCircle' : 'cloud', 18)));
    }
    // Waiting comes before being signed in: an account that has an email and logs in again shows
    // the waiting line with its way to cancel. Null means neither, and `renderGoogle` then draws
    // the button to sign in.
    const login = waits
      ? waitingLine(draft.isAws, draft.isAws && draft.auth === 'login', () => host.cancelLogin())
      : account?.email
        ? signedInLine(account, valid, () => void this.signIn().catch(report))
        : null;
    this.google.hidden = draft.isAws;
    this.aws.el.hidden = !draft.isAws;
    if (draft.isAws) this.aws.render({ state, account, choosing, valid, login, testing: this.testing });
    else this.renderGoogle(login);
    this.renderProject();
    const isSSO = draft.isAws && draft.auth === 'sso';
    this.regionField.caption.textContent = draft.isAws ? t('Região padrão') : t('Região');
    this.region.placeholder = draft.isAws ? 'us-east-1' : 'us-central1';
    this.regionField.el.classList.toggle('cloud-region', isSSO);
    this.sessionSection.hidden = draft.usesKey;
    this.libraries.el.hidden = draft.isAws;
    this.sessionNote.textContent = sessionHelp(draft);
    this.hours.render();
    // The same conditions as at the start of `save`, except `saving`. `save` has to check them
    // itself, because submitting the sheet calls it without the button.
    this.done.disabled = !valid || this.testing || waits;
    const place = isSSO ? hostOf(this.aws.startUrl.value.trim()) : null;
    this.sheet.setSubtitle(account?.email ?? (draft.isAws ? joined('AWS', place ?? '') : ''));
  }

  private renderGoogle(login: HTMLElement | null): void {
    const state = this.host.state();
    // Compared with `false` on purpose: as long as the state is not there, gcloud counts as
    // neither missing nor unsupported, and the button is not disabled for it. On an unsupported
    // system the warning about a missing gcloud stays hidden, so that only one reason shows.
    const isMissing = state?.tools.gcloud === false;
    const isSupported = state?.supported !== false;
    this.googleMissing.hidden = !isSupported || !isMissing;
    if (login) return this.googleLogin.replaceChildren(login);
    const enter = button(t('Entrar com o Google…'), 'primary', () => void this.signIn().catch(report), 'login-google');
    enter.prepend(drawn('', nuvemIcon('personCheck', 15)));
    enter.disabled = !this.valid || isMissing || !isSupported;
    const windows = t('As contas na nuvem ainda não funcionam no Windows.');
    this.googleLogin.replaceChildren(enter, ...(isSupported ? [] : [h('div', 'kest-note warn', windows)]));
  }

  /** Typed until the projects are known, then chosen among them. */
  private renderProject(): void {
    const { draft, account } = this;
    this.projectField.el.hidden = draft.isAws && draft.auth !== 'sso';
    this.projectField.caption.textContent = draft.isAws ? t('Conta e papel') : t('Projeto padrão');
    const projects = account?.projects ?? [];
    // `render` can run while somebody types a project, and a new input would lose the focus and
    // the caret. So the typed project is left out of the key: with no projects known, its last
    // part is `false` whatever `draft.project` holds. Once there are projects, the chosen id is
    // part of it, and another choice draws the field anew.
    const key = JSON.stringify([draft.provider, projects, account?.email, projects.length > 0 && draft.project]);
    if (key === this.drawnProject) return;
    this.drawnProject = key;
    const later = t('depois do login');
    if (!draft.isAws && projects.length === 0) {
      const placeholder = account?.email ? 'acme-prod' : later;
      const input = textInput({ mono: true, name: 'project', value: draft.project, placeholder });
      listen(input, 'input', () => (draft.project = input.value));
      return this.projectBox.replaceChildren(input);
    }
    // An id that is not among the projects shows as it is, so a project saved earlier does not
    // look like none at all.
    const chosen = (): string => {
      const known = projects.find(({ id }) => id === draft.project);
      if (!draft.isAws) return draft.project || t('Nenhum');
      return known ? roleTitle(known) : draft.project || (account?.email ? t('Escolher conta e papel') : later);
    };
    const choose = picker('project', chosen, () => this.projectEntries());
    // Only AWS gets here without projects, since Google has returned with a text input above.
    // There is nothing to choose from before the login has brought them.
    choose.el.disabled = projects.length === 0;
    choose.el.classList.toggle('mono', !draft.isAws);
    this.projectBox.replaceChildren(choose.el);
  }

  private projectEntries(): MenuEntry[] {
    const { draft, account } = this;
    const projects = account?.projects ?? [];
    const entry = (id: string, label: string): MenuEntry => ({
      label,
      checked: id === draft.project,
      run: () => (draft.project = id),
    });
    if (!draft.isAws) {
      const named = projects.map(({ id, name }) => entry(id, id === name ? id : joined(id, name)));
      return [entry('', t('Nenhum')), ...named];
    }
    return projects.flatMap((project, index): MenuEntry[] => {
      // Compares neighbours only, so projects of one group have to stand together. Groups A, A, B
      // give one separator, before the third; A, B, A would give two.
      const begins = index > 0 && projects[index - 1]!.group !== project.group;
      return [...(begins ? ['separator' as const] : []), entry(project.id, roleTitle(project))];
    });
  }

  private groupLabel(): string {
    const { group } = this.draft;
    if (group.kind === 'existing') return group.name;
    return group.kind === 'new' ? t('Novo grupo…') : t('Sem grupo');
  }

  private groupEntries(): MenuEntry[] {
    const { draft, host } = this;
    // Groups are compared as JSON because the entries are new objects each time. The order of the
    // keys counts: a group has to be written with `kind` first and `name` second, here and in the
    // draft.
    const choose = (label: string, group: AccountDraft['group']): MenuEntry => ({
      label,
      checked: JSON.stringify(group) === JSON.stringify(draft.group),
      run: () => {
        draft.group = group;
        this.render();
        // A hidden input cannot take the focus, so `render` has to show the field first. The timer
        // puts the focus after whatever the menu still does in the same turn.
        if (group.kind === 'new') setTimeout(() => this.groupName.focus());
      },
    });
    return [
      choose(t('Sem grupo'), { kind: 'none' }),
      ...(host.state()?.groups ?? []).map((name) => choose(name, { kind: 'existing', name })),
      choose(t('Novo grupo…'), { kind: 'new' }),
    ];
  }

  private hoursLabel(): string {
    const { draft, account } = this;
    // Hours chosen by hand win over learned ones, and 0 stands for detecting them. With 0 chosen
    // and 7.6 hours learned, the label shows 8; with nothing learned it says that they will be
    // detected.
    if (draft.sessionHours > 0) return hoursText(draft.sessionHours);
    if (!account?.sessionLearned || account.sessionHours === null) return t('Detectar sozinho');
    const hours = Math.round(account.sessionHours);
    return draft.isAws && draft.auth === 'sso' ? t('Do SSO (%lld horas)', hours) : t('Detectado: %lld h', hours);
  }

  private hourEntries(): MenuEntry[] {
    const { draft } = this;
    return [0, ...draft.hours].map((hours) => ({
      label: hours === 0 ? t('Detectar sozinho') : hoursText(hours),
      checked: hours === draft.sessionHours,
      run: () => (draft.sessionHours = hours),
    }));
  }

  /** Answers whether the engine has the account now. */
  private async store(): Promise<boolean> {
    // Reads the text inputs at this moment and saves them with the draft. The id that comes back
    // goes into the draft, which is how `account`, `waits`, `keepSecret` and the logins find the
    // account afterwards. When the host answers null the id stays as it was, and the callers stop.
    const { aws, draft, host } = this;
    const typed = {
      name: this.name.value,
      groupName: this.groupName.value,
      region: this.region.value,
      ssoStartUrl: aws.startUrl.value,
      ssoRegion: aws.ssoRegion.value,
      accessKeyId: aws.keyId.value,
    };
    const saved = await host.save(draft.input(typed, host.aws()));
    if (saved) draft.id = saved.id;
    return saved !== null;
  }

  /** `typed`: there was a new one. */
  private async keepSecret(): Promise<{ kept: boolean; typed: boolean }> {
    // Needs `draft.id`, so `store` must have succeeded before. With nothing typed, `kept` is true
    // and `typed` false: `testKey` then goes on to the login without setting a secret, while
    // `save` starts no login.
    const secret = this.aws.takeSecret();
    const typed = secret !== '';
    return { typed, kept: !typed || (await this.host.setSecret(this.draft.id!, secret)) };
  }

  private async save(): Promise<void> {
    // `saving` keeps a second submit from storing the account again while the first is still under
    // way. The `finally` below frees it after a refusal or an error too.
    if (!this.valid || this.saving || this.testing || this.waits) return;
    this.saving = true;
    try {
      if (!(await this.store())) return;
      const id = this.draft.id!;
      if (this.draft.usesKey) {
        const { kept, typed } = await this.keepSecret();
        // Not awaited: the sheet closes while the key is being tried, and an error goes to
        // `report`. It happens only when a new secret was stored.
        if (kept && typed) this.host.login(id).catch(report);
      }
      const { account } = this;
      this.sheet.close();
      // Only a new account that has an email or uses a key is handed on to `host.put`. One saved
      // without either, or an edited one, is just stored.
      if (this.isNew && account && (account.email || usesAccessKey(account))) this.host.put(id);
    } finally {
      this.saving = false;
    }
  }

  private async signIn(): Promise<void> {
    if (!this.valid || !(await this.store())) return;
    // The draft has its id by now, so this drawing can already show what the host knows of the
    // account.
    this.render();
    await this.host.login(this.draft.id!);
    const { account, draft } = this;
    // A project the engine names replaces the one in the draft. Otherwise a single project is
    // taken when none was chosen, and with two or more the choice stays with the person. The
    // region is filled in only if its input is empty. All this reaches the engine with the next
    // `store`, not here.
    const [only, ...others] = account?.projects ?? [];
    if (account?.project) draft.project = account.project;
    else if (!draft.project && only && others.length === 0) draft.project = only.id;
    if (account?.region && this.region.value === '') this.region.value = account.region;
    this.render();
  }

  private async testKey(): Promise<void> {
    if (!this.valid || this.testing) return;
    // While this is set, Save is disabled and a second test returns at once. It is cleared before
    // the last `render`, which would otherwise draw the sheet as still testing, and that happens
    // after a failed login too.
    this.testing = true;
    this.render();
    try {
      if ((await this.store()) && (await this.keepSecret()).kept) await this.host.login(this.draft.id!);
    } finally {
      this.testing = false;
      this.render();
    }
  }
}

/**
 * Only exactly 60 becomes an hour: 30 gives “30 min”, and 120 would give “120 min”.
 */
const warningText = (minutes: number): string => (minutes === 60 ? t('1 hora') : t('%lld min', minutes));

/**
 * The last text stands for every AWS way but `login`. `render` hides the section while the draft
 * uses a key, so it does not show there.
 */
function sessionHelp(draft: AccountDraft): string {
  if (!draft.isAws) {
    return t(
      'O Google Workspace pode pedir login de novo a cada tantas horas. Sem prazo informado, o Kestrun aprende na primeira vez que a sessão vence; o cartão mostra quanto falta e tem o botão Renovar.',
    );
  }
  return draft.auth === 'login'
    ? t(
        'O aws login dura até 12 horas (menos, se a conta pedir). O Kestrun aprende o prazo na primeira vez que a sessão vence; o cartão mostra quanto falta e tem o botão Renovar.',
      )
    : t(
        'O IAM Identity Center pede login de novo a cada tantas horas (8 h, se a empresa não mudou). O Kestrun aprende o prazo na primeira vez que a sessão vence; o cartão mostra quanto falta e tem o botão Renovar.',
      );
}
