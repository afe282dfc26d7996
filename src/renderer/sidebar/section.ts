import { h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';
import { type MenuEntry, showMenu } from '../ui/menu.ts';
import { tip, type TipText } from '../ui/tip.ts';
import { onMenu } from './side-row.ts';

export interface SectionOptions {
  title: string;
  menu(): readonly MenuEntry[];
  add: { tip: TipText; run(button: HTMLElement): void };
}

/** A part of the sidebar's list under a head that folds it. */
export class SideSection {
  readonly el = h('section');
  readonly list = h('div', 'side-list');
  private readonly fold = h('button', 'side-fold');
  private readonly chevron = h('span', 'side-chevron');

  constructor({ title, menu, add }: SectionOptions) {
    const { el, fold, list } = this;
    fold.type = 'button';
    this.chevron.innerHTML = markup(icon('chevronDown', 12, { stroke: 2 }));
    fold.append(this.chevron, title);
    onClick(fold, () => this.setFolded(!list.hidden));
    const plus = h('button', 'icon-button');
    plus.type = 'button';
    plus.innerHTML = markup(icon('plus', 14));
    tip(plus, add.tip);
    onClick(plus, () => add.run(plus));
    const head = h('div', 'side-section');
    head.append(fold, plus);
    onMenu(head, (at) => showMenu(menu(), { at }));
    el.append(head, list);
    this.setFolded(false);
  }

  private setFolded(folded: boolean): void {
    this.list.hidden = folded;
    this.fold.ariaExpanded = String(!folded);
  }
}
