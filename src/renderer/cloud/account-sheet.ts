// The sheet in which a cloud account is made or changed. Signing in and testing a key save the account first: what the
// engine tells of it afterwards shows while the sheet stays open.

import type { CloudAccount } from '../../shared/cloud.ts';
import { hostOf, usesAccessKey } from '../../shared/cloud-rules.ts';
import { report } from '../../shared/report.ts';
import { t } from '../base/i18n.ts';
import { joined } from '../cards/texts.ts';
import { listen } from '../ui/element.ts';
import { button, field, row, section, textInput } from '../ui/forms.ts';
import { cloudIcon } from '../ui/icons.ts';
import { Sheet } from '../ui/sheet.ts';
import { AccountDraft } from './account-draft.ts';
import { agentsSection } from './agents-section.ts';
import { AwsFields } from './aws-fields.ts';
import { GoogleFields } from './google-fields.ts';
import { GroupField } from './group-field.ts';
import { signedInLine, waitingLine } from './login-area.ts';
import { ProjectField } from './project-field.ts';
import { ProviderTiles } from './provider-tiles.ts';
import { SessionFields } from './session-fields.ts';
import type { AccountSheetHost } from './sheet-host.ts';

export class AccountSheet {
  private readonly host: AccountSheetHost;
  private readonly isNew: boolean;
  private readonly draft: AccountDraft;
  private readonly sheet: Sheet;
  private readonly name = textInput({ name: 'name', placeholder: t('ACME · produção') });
  private readonly group: GroupField;
  private readonly provider: ProviderTiles;
  private readonly google: GoogleFields;
  private readonly aws: AwsFields;
  private readonly project: ProjectField;
  private readonly region = textInput({ mono: true, name: 'region' });
  private readonly regionField = field(t('Região'), this.region);
  private readonly session: SessionFields;
  private readonly done: HTMLButtonElement;
  private saving = false;
  private storing = false;
  private testing = false;

  constructor(host: AccountSheetHost, account: CloudAccount | null) {
    const draft = new AccountDraft(account);
    this.host = host;
    this.isNew = account === null;
    this.draft = draft;
    this.name.value = account?.name ?? '';
    this.region.value = account?.region ?? '';
    const render = (): void => this.render();
    const signIn = (): void => void this.signIn().catch(report);
    const current = (): CloudAccount | null => this.account;
    this.group = new GroupField(draft, () => host.state()?.groups ?? [], render);
    this.provider = new ProviderTiles((provider) => {
      draft.provider = provider;
      render();
    });
    this.google = new GoogleFields(signIn);
    this.aws = new AwsFields(
      { draft, changed: render, signIn, testKey: () => void this.testKey().catch(report) },
      account,
    );
    this.project = new ProjectField(draft, current);
    this.session = new SessionFields(draft, current);

    this.sheet = new Sheet({
      icon: cloudIcon('cloud', 20, { stroke: 1.6 }),
      title: account ? t('Editar conta') : t('Nova conta na nuvem'),
      width: 600,
      name: 'cloud-account',
      ink: true,
      onSubmit: () => void this.save().catch(report),
      onClose: () => unwatch(),
    });
    this.sheet.el.classList.add('cloud-account');
    this.done = button(t('Salvar'), 'primary primary-action', () => void this.save().catch(report), 'confirm');
    this.build(account);
    const unwatch = host.watch(render);
    listen(this.name, 'input', render);
    render();
    this.sheet.open(this.name);
  }

  /** As the engine knows it now; null before it is saved. */
  private get account(): CloudAccount | null {
    return this.host.state()?.accounts.find(({ id }) => id === this.draft.id) ?? null;
  }

  private get valid(): boolean {
    return this.name.value.trim() !== '';
  }

  private get waits(): boolean {
    return this.draft.id !== null && this.host.state()?.loggingIn === this.draft.id;
  }

  private build(account: CloudAccount | null): void {
    const { host, sheet, group } = this;
    sheet.body.append(
      section(t('Conta'), row(field(t('Nome'), this.name).el, group.el), group.nameField),
      this.provider.el,
      this.google.el,
      this.aws.el,
      section(t('Onde trabalha'), row(this.project.el, this.regionField.el)),
      agentsSection(this.draft),
      this.session.el,
    );
    if (account) {
      const remove = (): void => void host.remove(account).catch(report);
      sheet.footerLeft.append(button(t('Apagar conta…'), 'secondary danger-text', remove, 'delete'));
    }
    sheet.footerRight.append(
      button(t('Cancelar'), 'secondary', () => sheet.close(), 'cancel'),
      this.done,
    );
  }

  private render(): void {
    const { host, draft, account, valid, waits } = this;
    const state = host.state();
    const choosing = this.isNew && !account?.email;
    this.group.render();
    this.provider.el.hidden = !host.aws() || !choosing;
    this.provider.render(draft.provider);
    const login = waits
      ? waitingLine(draft.isAws, draft.isAws && draft.auth === 'login', () => host.cancelLogin())
      : account?.email
        ? signedInLine(account, valid, () => void this.signIn().catch(report))
        : null;
    this.google.el.hidden = draft.isAws;
    this.aws.el.hidden = !draft.isAws;
    if (draft.isAws) this.aws.render({ state, account, choosing, valid, login, testing: this.testing });
    else this.google.render({ state, valid, login });
    this.project.render();
    const isSSO = draft.isAws && draft.auth === 'sso';
    this.regionField.caption.textContent = draft.isAws ? t('Região padrão') : t('Região');
    this.region.placeholder = draft.isAws ? 'us-east-1' : 'us-central1';
    this.regionField.el.classList.toggle('cloud-region', isSSO);
    this.session.render();
    this.done.disabled = !valid || this.testing || waits;
    const place = isSSO ? hostOf(this.aws.startUrl.value.trim()) : null;
    this.sheet.setSubtitle(account?.email ?? (draft.isAws ? joined('AWS', place ?? '') : ''));
  }

  /** Answers whether the engine has the account now. */
  private async store(): Promise<boolean> {
    if (this.storing) return false; // the second click of two would make another account
    const { aws, draft, host } = this;
    const typed = {
      name: this.name.value,
      groupName: this.group.name.value,
      region: this.region.value,
      ssoStartUrl: aws.startUrl.value,
      ssoRegion: aws.ssoRegion.value,
      accessKeyId: aws.keyId.value,
    };
    this.storing = true;
    const saved = await host.save(draft.input(typed, host.aws())).finally(() => (this.storing = false));
    if (saved) draft.id = saved.id;
    return saved !== null;
  }

  /** `typed`: there was a new one. */
  private async keepSecret(): Promise<{ kept: boolean; typed: boolean }> {
    const secret = this.aws.takeSecret();
    const typed = secret !== '';
    return { typed, kept: !typed || (await this.host.setSecret(this.draft.id!, secret)) };
  }

  private async save(): Promise<void> {
    if (!this.valid || this.saving || this.testing || this.waits) return;
    this.saving = true;
    try {
      if (!(await this.store())) return;
      const id = this.draft.id!;
      if (this.draft.usesKey) {
        const { kept, typed } = await this.keepSecret();
        if (kept && typed) this.host.login(id).catch(report);
      }
      const { account } = this;
      this.sheet.close();
      if (this.isNew && account && (account.email || usesAccessKey(account))) this.host.put(id);
    } finally {
      this.saving = false;
    }
  }

  private async signIn(): Promise<void> {
    if (!this.valid || !(await this.store())) return;
    this.render();
    await this.host.login(this.draft.id!);
    const { account, draft } = this;
    const [only, ...others] = account?.projects ?? [];
    if (account?.project) draft.project = account.project;
    else if (!draft.project && only && others.length === 0) draft.project = only.id;
    if (account?.region && this.region.value === '') this.region.value = account.region;
    this.render();
    if (document.activeElement === document.body) this.done.focus(); // the pressed button has gone
  }

  private async testKey(): Promise<void> {
    if (!this.valid || this.testing) return;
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
