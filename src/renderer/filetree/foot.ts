/*
 * Builds the foot once and, at each `update()`, puts the place of the card's current spec into its
 * text and tooltip.
 */
import { footerPlace } from '../canvas/tab-icon.ts';
import { drawn, h } from '../ui/element.ts';
import { icon } from '../ui/icons.ts';
import type { FileTreeCard } from './card.ts';

/** The folder and its machine, under the card's content. */
export class TreeFoot {
  readonly el = h('div', 'card-foot term-foot moves-card');
  private readonly card: FileTreeCard;
  private readonly text = h('bdi');

  constructor(card: FileTreeCard) {
    this.card = card;
    const place = h('span', 'term-place');
    place.append(this.text);
    this.el.append(drawn('term-folder', icon('folder', 13)), place);
  }

  update(): void {
    const { host, spec } = this.card;
    const text = footerPlace(spec.target, spec.root, host.machineName(spec.target));
    // The element's own text is the record of the last write, so an unchanged place leaves the DOM
    // untouched.
    if (text === this.text.textContent) return;
    this.text.textContent = text;
    this.el.title = text;
  }
}
