import { drawn, h } from '../ui/element.ts';
import { iconButton, onClick } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import { type MenuEntry, showMenu } from '../ui/menu.ts';
import { onMenu } from '../ui/side-row.ts';
import type { TipText } from '../ui/tip.ts';

export interface SectionOptions {
  title: string;
  menu?(): readonly MenuEntry[];
  add?: { tip: TipText; run(button: HTMLElement): void };
  folded?: boolean;
}

/** A part of the sidebar's list under a head that folds it. */
export class SideSection {
  readonly el = h('section');
  readonly list = h('div', 'side-list');
  private readonly fold = h('button', 'side-fold');
  private folded = false;

  constructor({ title, menu, add, folded = false }: SectionOptions) {
    const { el, fold, list } = this;
    fold.type = 'button';
    fold.append(drawn('side-chevron', icon('chevronDown', 12, { stroke: 2 })), title);
    onClick(fold, () => {
      this.folded = !list.hidden;
      this.show(!this.folded);
      if (!list.hidden) el.scrollIntoView({ block: 'nearest' }); // at the foot, its rows would open out of sight
    });
    const head = h('div', 'side-section');
    head.append(fold);
    if (add) head.append(iconButton(icon('plus', 14), add.tip, add.run));
    if (menu) onMenu(head, (at) => showMenu(menu(), { at }));
    el.append(head, list);
    this.folded = folded;
    this.show(!folded);
  }

  /** While the person looks for something, it shows also where they have folded it away. */
  searched(on: boolean): void {
    this.show(on || !this.folded);
  }

  private show(open: boolean): void {
    this.list.hidden = !open;
    this.fold.ariaExpanded = String(open);
  }
}
