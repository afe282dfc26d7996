/*
 * Passes the typed text to the card's model as its filter and has the rows drawn again from the
 * top. Escape also empties the field and gives the focus back to the card. Calling clear() alone
 * empties only the text; the model keeps its filter until apply runs.
 */
import { t } from '../base/i18n.ts';
import { drawn, h, listen } from '../ui/element.ts';
import { treeIcon } from '../ui/icons.ts';
import type { FileTreeCard } from './card.ts';

/** The field under the rows that finds listed items by their name. */
export class FilterField {
  readonly el = h('label', 'ft-filter');
  private readonly field = h('input');
  private readonly card: FileTreeCard;

  constructor(card: FileTreeCard) {
    this.card = card;
    const { el, field } = this;
    field.placeholder = field.ariaLabel = t('Filtrar por nome');
    field.spellcheck = false;
    field.autocomplete = 'off';
    el.append(drawn('ft-glass', treeIcon('search', 13, { stroke: 2 })), field);
    listen(field, 'input', () => this.apply());
    listen(field, 'keydown', (event) => {
      // Keeps typed keys from handlers further up the page.
      event.stopPropagation();
      // During composition, Escape belongs to the input method.
      if (event.key !== 'Escape' || event.isComposing) return;
      event.preventDefault();
      this.end();
      card.focusContent();
    });
  }

  focus(): void {
    this.field.focus({ preventScroll: true });
    this.field.select();
  }

  clear(): void {
    this.field.value = '';
  }

  /** All rows show again. */
  end(): void {
    this.clear();
    this.apply();
  }

  private apply(): void {
    const { model, rows } = this.card;
    model.filter = this.field.value;
    rows.el.scrollTop = 0;
    rows.render();
  }
}
