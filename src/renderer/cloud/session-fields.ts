// How long a login holds, and when the person hears of its end.

import type { CloudAccount } from '../../shared/cloud.ts';
import { t } from '../base/i18n.ts';
import { field, row, section, Toggle } from '../ui/forms.ts';
import type { MenuEntry } from '../ui/menu.ts';
import { hoursText, WARNINGS, type AccountDraft } from './account-draft.ts';
import { picker, type LabelPicker } from './label-picker.ts';
import { note } from './sheet-notes.ts';

/**
 * The controls write straight into the shared draft, and render() reads it back along with the
 * live account. In the draft, sessionHours 0 means that the length is to be detected.
 */
export class SessionFields {
  readonly el: HTMLElement;
  private readonly draft: AccountDraft;
  /** As the engine knows it now. */
  private readonly account: () => CloudAccount | null;
  private readonly hours: LabelPicker;
  private readonly help = note('');
  private readonly libraries: Toggle;

  constructor(draft: AccountDraft, account: () => CloudAccount | null) {
    this.draft = draft;
    this.account = account;
    this.hours = picker(
      'session-hours',
      () => this.hoursLabel(),
      () => this.hourEntries(),
    );
    // Kept local because its label and entries depend on the draft alone. The label of the hours
    // also depends on what the account has learned, so render() refreshes that picker.
    const warn = picker(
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
    // The toggle takes the draft's value once, at construction; from then on the value flows from
    // the toggle to the draft.
    this.libraries.onChange = (on) => (draft.applicationDefault = on);
    const times = row(field(t('Prazo do login'), this.hours.el).el, field(t('Avisar antes'), warn.el).el);
    this.el = section(t('Sessão'), times, this.help, this.libraries.el);
  }

  render(): void {
    const { draft } = this;
    this.el.hidden = draft.usesKey;
    this.libraries.el.hidden = draft.isAws;
    this.help.textContent = helpText(draft);
    this.hours.render();
  }

  private hoursLabel(): string {
    const { draft } = this;
    const account = this.account();
    // Hours set in the draft win over learned ones. Learned hours are shown when the account is
    // marked as learned and has a number; otherwise the label says that they will be detected.
    if (draft.sessionHours > 0) return hoursText(draft.sessionHours);
    if (!account?.sessionLearned || account.sessionHours === null) return t('Detectar sozinho');
    // A learned length may be a fraction: 7.6 is shown as 8.
    const hours = Math.round(account.sessionHours);
    return draft.isAws && draft.auth === 'sso' ? t('Do SSO (%lld horas)', hours) : t('Detectado: %lld h', hours);
  }

  private hourEntries(): MenuEntry[] {
    const { draft } = this;
    // The leading 0 is the choice to detect, the same value that hoursLabel() takes as not set.
    // Choosing 8 stores 8 and moves the tick to that entry.
    return [0, ...draft.hours].map((hours) => ({
      label: hours === 0 ? t('Detectar sozinho') : hoursText(hours),
      checked: hours === draft.sessionHours,
      run: () => (draft.sessionHours = hours),
    }));
  }
}

/**
 * 60 is the one value put in hours; 30 reads as 30 min.
 */
const warningText = (minutes: number): string => (minutes === 60 ? t('1 hora') : t('%lld min', minutes));

/**
 * Access-key drafts would fall into the last text, but render() hides the whole section for them.
 */
function helpText(draft: AccountDraft): string {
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
