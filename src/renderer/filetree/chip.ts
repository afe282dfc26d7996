/*
 * Draws a button from a symbol, a row of short texts and an up-down mark, and hands a click on it
 * to the caller. The look last drawn is kept as a string, so an update that brings nothing new
 * leaves the elements alone.
 */
import { drawn, h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { treeIcon } from '../ui/icons.ts';
import { tip } from '../ui/tip.ts';

export interface ChipPart {
  readonly text: string;
  readonly tone?: 'secondary' | 'count' | 'removed';
}

export interface ChipLook {
  readonly symbol: string;
  readonly parts: readonly ChipPart[];
  readonly help: string;
  readonly danger?: boolean;
  readonly busy?: boolean;
}

/** A button of the tree's bar that tells a state and opens the menu for it. */
export class Chip {
  readonly el = h('button', 'ft-chip');
  private readonly label = h('span', 'ft-chip-label');
  /**
   * No look turns into an empty string, so the first `show` draws.
   */
  private shown = '';

  constructor(name: string, press: (el: HTMLElement) => void) {
    this.el.type = 'button';
    this.el.name = name;
    onClick(this.el, (event) => {
      event.stopPropagation();
      press(this.el);
    });
  }

  get text(): string {
    return this.label.textContent;
  }

  show(look: ChipLook): void {
    const key = JSON.stringify(look);
    if (key === this.shown) return;
    this.shown = key;
    const { symbol, parts, help, danger = false, busy = false } = look;
    this.el.classList.toggle('danger', danger);
    // Parts after the first bring their own space: `main` and `2` read as `main 2`, also in
    // `text`.
    const texts = parts.map(({ text, tone = '' }, index) => h('span', tone, index > 0 ? ` ${text}` : text));
    this.label.replaceChildren(...texts);
    this.label.hidden = parts.length === 0;
    const mark = busy ? h('i', 'spinner') : drawn('', treeIcon(symbol, 14));
    const arrows = drawn('ft-updown', treeIcon('updown', 10, { stroke: 2.1 }));
    this.el.replaceChildren(mark, this.label, arrows);
    tip(this.el, { title: help });
  }
}
