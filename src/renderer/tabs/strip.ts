// The tabs at the top of the window. Only whole chips show; those that do not fit are counted on a capsule beside them,
// and the open tab always shows. Chips are measured once after each drawing and then only fitted to the room.

import { tabStripShown } from '../../shared/tabs-reading.ts';
import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import { tip } from '../ui/tip.ts';
import { TIPS } from '../ui/tips.ts';
import { type ChipHandlers, markOpen, tabChip, type TabLook } from './chip.ts';

const DIVIDER = 1;
const GAP = 8;
/** The capsule's width before it was ever drawn. */
const MORE_WIDTH = 47;

const lookKey = ({ card, count, icon: drawing, node, server, status }: TabLook) =>
  JSON.stringify([card, count, node.title, drawing, status, server]);

interface DrawnChip {
  readonly card: string;
  /** Everything that it shows, but not whether it is open. */
  readonly key: string;
  readonly el: HTMLElement;
  /** The line before it; the first one's never shows. */
  readonly divider: HTMLElement;
}

export class TabStrip {
  readonly el = h('div', 'tab-strip glass');
  readonly more = h('div', 'tabs-capsule glass');
  readonly moreButton = h('button', 'tabs-list-button');
  /** The cards of the tabs that did not fit, in the strip's order. */
  leftOut: readonly string[] = [];

  private readonly row = h('div', 'tab-strip-scroll');
  private readonly left = h('span');
  private readonly handlers: ChipHandlers;
  private chips: readonly DrawnChip[] = [];
  private open: number | null = null;
  private widths: number[] | null = null;
  private moreWidth = MORE_WIDTH;
  /** What the capsule said when its width was read. */
  private moreMeasured = '';
  private fitted = '';

  constructor(handlers: ChipHandlers, toggleList: () => void) {
    this.handlers = handlers;
    this.el.hidden = this.more.hidden = true;
    this.el.append(this.row);
    this.more.append(this.moreButton);
    this.moreButton.type = 'button';
    this.moreButton.append(drawn('tabs-chevron', icon('chevronDown', 12, { stroke: 2 })), this.left);
    tip(this.moreButton, TIPS.moreTabs(), t('As abas que não couberam'));
    onClick(this.moreButton, toggleList);
  }

  /** Chips that show the same as before stay, so that opening another tab measures nothing. */
  draw(tabs: readonly TabLook[]): void {
    this.el.hidden = tabs.length === 0;
    const before = new Map(this.chips.map((chip) => [chip.key, chip]));
    const chips = tabs.map((tab) => before.get(lookKey(tab)) ?? this.make(tab));
    if (chips.length !== this.chips.length || chips.some((chip, index) => chip !== this.chips[index])) {
      this.chips = chips;
      this.widths = null;
      this.row.replaceChildren(...chips.flatMap(({ divider, el }) => [divider, el]));
    }
    const open = tabs.findIndex((tab) => tab.open);
    this.open = open < 0 ? null : open;
    chips.forEach(({ el }, index) => markOpen(el, index === open));
  }

  private make(tab: TabLook): DrawnChip {
    const el = tabChip(tab, this.handlers);
    el.hidden = this.leftOut.includes(tab.card); // until it is measured
    return { card: tab.card, key: lookKey(tab), el, divider: h('i', 'capsule-divider') };
  }

  /** Other fonts came: nothing measured so far holds. */
  remeasure(): void {
    this.widths = null;
    this.moreMeasured = '';
  }

  /** Shows the chips that fit the room, which the strip shares with the capsule. */
  fit(room: number): void {
    if (this.chips.length === 0) {
      this.more.hidden = true;
      this.leftOut = [];
      return;
    }
    const fitted = `${room} ${this.open}`;
    if (this.widths && fitted === this.fitted) return;
    this.widths ??= this.measure();
    if (!this.widths) return;
    this.fitted = fitted;
    this.place(this.widths, room);
    if (this.moreWidthChanged()) this.place(this.widths, room);
  }

  /** Reads the layout, but only for another number. */
  private moreWidthChanged(): boolean {
    const text = this.left.textContent;
    if (this.more.hidden || text === this.moreMeasured) return false;
    this.moreMeasured = text;
    const { width } = this.more.getBoundingClientRect();
    if (Math.abs(width - this.moreWidth) <= 0.5) return false;
    this.moreWidth = width;
    return true;
  }

  /** Null while the screen is not laid out. */
  private measure(): number[] | null {
    for (const { el } of this.chips) {
      el.hidden = false;
      el.style.maxWidth = '';
    }
    const widths = this.chips.map(({ el }) => el.getBoundingClientRect().width);
    return widths.some((width) => width > 0) ? widths : null;
  }

  private place(widths: readonly number[], room: number): void {
    const { chips, open } = this;
    const taken = this.moreWidth + GAP;
    const shown = new Set(tabStripShown(widths, DIVIDER, room, taken, open));
    const [first] = shown;
    const limit = Math.max(0, shown.size === chips.length ? room : room - taken);
    chips.forEach(({ el, divider }, index) => {
      const shows = shown.has(index);
      el.hidden = !shows;
      divider.hidden = !shows || index === first;
      el.style.maxWidth = shows && shown.size === 1 && widths[index]! > limit ? `${limit}px` : '';
    });
    this.leftOut = chips.filter((_, index) => !shown.has(index)).map(({ card }) => card);
    const left = this.leftOut.length;
    this.more.hidden = left === 0;
    if (left > 0 && this.left.textContent !== String(left)) this.left.textContent = String(left);
  }
}
