import type { Node } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { CardView } from './card.ts';
import { cardTraits } from './kinds.ts';

/** Stands for a node that this window cannot show. The canvas moves and groups it like any other card, but never deletes it. */
export class PlaceholderCard extends CardView {
  constructor(node: Node) {
    super(node);
    this.closeEl.remove();
    const { glyph, name } = cardTraits(node.kind);
    const hint = t('Este tipo de cartão ainda não aparece no Kestrun Desktop.');
    this.content.classList.add('placeholder');
    this.content.append(drawn('big-ico', glyph), h('span', 'kind', name()), h('span', 'hint', hint));
  }
}
