/*
 * Builds and opens a sheet that asks for a name and a choice of cards, then hands both to the
 * caller's `create`. The set of ticked ids is the shared state: the boxes change it, `update`
 * derives the count and the button's state from it, and `submit` reads it. Cancelling closes the
 * sheet without calling `create`.
 */
import { t } from '../base/i18n.ts';
import { drawn, h, listen } from '../ui/element.ts';
import { button, field, textInput } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import { Sheet } from '../ui/sheet.ts';

export interface NewGroupCard {
  readonly id: string;
  readonly title: string;
  /** A drawing. */
  readonly icon: string;
  /** The name of its group. */
  readonly group: string;
}

export interface NewTabsGroup {
  /** The workspace's name. */
  readonly workspace: string;
  readonly cards: readonly NewGroupCard[];
  /** Those ticked when the sheet opens. */
  readonly chosen: readonly string[];
  /**
   * Called after the sheet has closed, with a trimmed name that is not empty and the ids in the
   * order of `cards`.
   */
  create(name: string, cards: readonly string[]): void;
}

const WIDTH = 460;

export function newTabsGroupSheet({ workspace, cards, chosen, create }: NewTabsGroup): Sheet {
  const ticked = new Set(chosen);
  const name = textInput({ name: 'name', placeholder: 'Deploys' });
  const count = h('span', 'sheet-count');
  // Uses `done` and `sheet`, which are declared further down. That works because it runs only once
  // both exist.
  const submit = (): void => {
    // The sheet's own submit comes here without passing the button, so the button's state has to
    // be checked again.
    if (done.disabled) return;
    sheet.close();
    create(
      name.value.trim(),
      cards.map(({ id }) => id).filter((id) => ticked.has(id)),
    );
  };
  const sheet = new Sheet({
    icon: icon('squareDashed', 20, { stroke: 1.6 }),
    title: t('Novo grupo'),
    subtitle: t('Junta abas num grupo do workspace %@.', workspace),
    width: WIDTH,
    ink: true,
    name: 'new-tabs-group',
    onSubmit: submit,
  });
  const done = button(t('Criar grupo'), 'primary primary-action', submit, 'create');
  const update = (): void => {
    // Both are needed: a name of blanks counts as none, and a group needs at least one card.
    done.disabled = name.value.trim() === '' || ticked.size === 0;
    const { size } = ticked;
    count.textContent = size === 0 ? '' : size === 1 ? t('1 aba') : t('%lld abas', size);
  };

  const list = h('div', 'new-group-cards');
  list.append(
    ...cards.map((card) => {
      const { row, box } = cardRow(card);
      box.checked = ticked.has(card.id);
      listen(box, 'change', () => {
        if (box.checked) ticked.add(card.id);
        else ticked.delete(card.id);
        update();
      });
      return row;
    }),
  );
  const note = t('Dá para arrastar outras abas até o grupo depois.');
  sheet.body.append(field(t('Nome'), name).el, field(t('Abas no grupo'), list, note).el);
  sheet.footerLeft.append(count);
  sheet.footerRight.append(
    button(t('Cancelar'), 'secondary', () => sheet.close(), 'cancel'),
    done,
  );
  listen(name, 'input', update);
  // Setting `checked` from code fires no change event, so the first count and button state are
  // made by hand.
  update();
  sheet.open(name);
  return sheet;
}

function cardRow({ title, icon: drawing, group }: NewGroupCard): { row: HTMLElement; box: HTMLInputElement } {
  // As a label around the box, the whole row ticks it, and no id is needed to join them.
  const row = h('label', 'new-group-card');
  row.dataset.test = `new-group-card:${title}`;
  const box = h('input');
  box.type = 'checkbox';
  row.append(box, drawn('ico', drawing), h('span', 'grow cut', title), h('span', 'new-group-of cut', group));
  return { row, box };
}
