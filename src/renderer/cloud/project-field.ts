/*
 * Edits draft.project through one form field, shown either as a text input or as a menu of known
 * projects. The draft is the single place where the choice is kept. render() compares the draft's
 * provider and the live account with what it last built, and replaces the control when they
 * differ. The menu's entries are worked out when the picker asks for them, from the account as it
 * is then.
 */
import type { CloudAccount } from '../../shared/cloud.ts';
import { t } from '../base/i18n.ts';
import { joined } from '../cards/texts.ts';
import { h, listen } from '../ui/element.ts';
import { field, textInput } from '../ui/forms.ts';
import type { MenuEntry } from '../ui/menu.ts';
import { roleTitle, type AccountDraft } from './account-draft.ts';
import { picker, type LabelPicker } from './label-picker.ts';

/** The project, or the account and role, that commands work in. Typed until the projects are known, then chosen among them. */
export class ProjectField {
  readonly el: HTMLElement;
  private readonly draft: AccountDraft;
  /** As the engine knows it now. */
  private readonly account: () => CloudAccount | null;
  private readonly box = h('div');
  private readonly caption: HTMLElement;
  private picker: LabelPicker | null = null;
  private shown = '';

  constructor(draft: AccountDraft, account: () => CloudAccount | null) {
    this.draft = draft;
    this.account = account;
    const { el, caption } = field(t('Projeto padrão'), this.box);
    this.el = el;
    this.caption = caption;
  }

  render(): void {
    const { draft, box } = this;
    const account = this.account();
    // Render goes on while hidden, so the control is up to date when it reappears.
    this.el.hidden = draft.isAws && draft.auth !== 'sso';
    this.caption.textContent = draft.isAws ? t('Conta e papel') : t('Projeto padrão');
    const projects = account?.projects ?? [];
    // draft.project stays out of the key: with it, every keystroke would replace the input and
    // lose the caret. A missing account and a null email both serialize as null.
    const key = JSON.stringify([draft.provider, projects, account?.email]);
    if (key === this.shown) return this.picker?.render();
    this.shown = key;
    const later = t('depois do login');
    if (!draft.isAws && projects.length === 0) {
      const placeholder = account?.email ? 'acme-prod' : later;
      const input = textInput({ mono: true, name: 'project', value: draft.project, placeholder });
      listen(input, 'input', () => (draft.project = input.value));
      // Otherwise the early return above would render a picker that is no longer in the box.
      this.picker = null;
      return box.replaceChildren(input);
    }
    // For AWS, an id missing from the list is shown as it stands.
    const chosen = (): string => {
      const known = projects.find(({ id }) => id === draft.project);
      if (!draft.isAws) return draft.project || t('Nenhum');
      return known ? roleTitle(known) : draft.project || (account?.email ? t('Escolher conta e papel') : later);
    };
    const choose = picker('project', chosen, () => this.entries());
    choose.el.disabled = projects.length === 0;
    choose.el.classList.toggle('mono', !draft.isAws);
    box.replaceChildren(choose.el);
    this.picker = choose;
  }

  private entries(): MenuEntry[] {
    const { draft } = this;
    const projects = this.account()?.projects ?? [];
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
      // Compares neighbours, so groups a, a, b give one separator, before b. The list has to
      // arrive ordered by group.
      const begins = index > 0 && projects[index - 1]!.group !== project.group;
      return [...(begins ? ['separator' as const] : []), entry(project.id, roleTitle(project))];
    });
  }
}
