/*
 * Lets the person pick no group, an existing one or a new one, and writes the choice into the
 * shared draft. The draft is the only place the choice is kept: the picker's label, the tick in
 * the menu and the visibility of the name field are all read from it. The owner places both
 * elements and calls render() after a change.
 */
import { t } from '../base/i18n.ts';
import { field, textInput } from '../ui/forms.ts';
import type { MenuEntry } from '../ui/menu.ts';
import type { AccountDraft } from './account-draft.ts';
import { picker } from './label-picker.ts';

/** The group that the account stands in. A new one gets its name in a field of its own. */
export class GroupField {
  readonly el: HTMLElement;
  readonly name = textInput({ name: 'group-name', placeholder: 'ACME' });
  readonly nameField = field(t('Nome do grupo'), this.name).el;
  private readonly draft: AccountDraft;
  private readonly groups: () => readonly string[];
  private readonly changed: () => void;

  constructor(draft: AccountDraft, groups: () => readonly string[], changed: () => void) {
    this.draft = draft;
    this.groups = groups;
    this.changed = changed;
    const choice = picker(
      'group',
      () => this.label(),
      () => this.entries(),
    );
    this.el = field(t('Grupo'), choice.el).el;
  }

  render(): void {
    this.nameField.hidden = this.draft.group.kind !== 'new';
  }

  private label(): string {
    const { group } = this.draft;
    if (group.kind === 'existing') return group.name;
    return group.kind === 'new' ? t('Novo grupo…') : t('Sem grupo');
  }

  private entries(): MenuEntry[] {
    const { draft } = this;
    // The choices are small objects made anew for each menu, so they are compared by content;
    // identity would never match the draft.
    const choose = (label: string, group: AccountDraft['group']): MenuEntry => ({
      label,
      checked: JSON.stringify(group) === JSON.stringify(draft.group),
      run: () => {
        // Set before changed(), so that whoever is told already reads the new group.
        draft.group = group;
        this.changed();
        // Put off because the picker focuses its own button right after this runs, which would
        // take the focus away from the name field.
        if (group.kind === 'new') setTimeout(() => this.name.focus());
      },
    });
    return [
      choose(t('Sem grupo'), { kind: 'none' }),
      ...this.groups().map((name) => choose(name, { kind: 'existing', name })),
      choose(t('Novo grupo…'), { kind: 'new' }),
    ];
  }
}
