import { Disposers } from '../../shared/disposers.ts';
import { onEscape, onKeyboardGone, onPressOutside } from './dismiss.ts';
import { drawn, h, listen } from './element.ts';
import { onClick } from './forms.ts';
import { icon } from './icons.ts';
import { borrowKeyboard, usesMouse } from './keyboard.ts';
import { walkRows } from './row-keys.ts';

interface OpenPanel {
  el: HTMLElement;
  button: HTMLElement;
  owned: Disposers;
  giveBack: () => void;
}

/**
 * Holds one panel at a time, which belongs to the button that opened it. The keyboard goes into the panel and back to
 * whoever had it; with `giveBack` it stays where it is when the mouse opens the panel, and that function takes it afterwards.
 */
export class AnchoredPanel {
  private open: OpenPanel | null = null;
  private readonly giveBack: (() => void) | undefined;

  constructor(giveBack?: () => void) {
    this.giveBack = giveBack;
  }

  get shown(): boolean {
    return this.open !== null;
  }

  /** Opens the panel, or closes it when it is this button's already. */
  toggle(button: HTMLElement, make: () => HTMLElement, place: (panel: HTMLElement, anchor: DOMRect) => void): void {
    const before = this.open?.button;
    this.close();
    if (before === button) return;
    const el = make();
    const owned = new Disposers();
    el.classList.toggle('pointed', usesMouse());
    owned.add(listen(window, 'keydown', () => el.classList.remove('pointed'), true));
    const giveBack = this.giveBack ?? borrowKeyboard(el);
    document.body.append(el);
    place(el, button.getBoundingClientRect());
    button.classList.add('open');
    this.open = { el, button, owned, giveBack };
    walkRows(el, 'button');
    if (!this.giveBack || document.activeElement === button) {
      const first = el.querySelector<HTMLElement>('.chosen, .selected') ?? el.querySelector('button');
      first?.focus({ preventScroll: true });
    }
    owned.add(onPressOutside(() => this.close(), el, button));
    owned.add(onKeyboardGone(() => this.close(), el, button));
    owned.add(
      onEscape(() => {
        this.close();
        this.giveBack?.();
      }),
    );
  }

  close(): void {
    const { open } = this;
    if (!open) return;
    this.open = null;
    open.owned.dispose();
    const hadFocus = open.el.contains(document.activeElement);
    open.el.remove();
    open.button.classList.remove('open');
    if (hadFocus || !this.giveBack) open.giveBack();
  }
}

export interface PanelRowOptions {
  name?: string;
  /** Shown at the right, such as a count. */
  trailing?: string;
  shortcut?: string;
}

/** `symbol` is an icon's name, or a drawing of its own. */
export function panelMenuRow(
  symbol: string,
  title: string,
  run: () => void,
  { name, trailing, shortcut }: PanelRowOptions = {},
): HTMLButtonElement {
  const el = h('button', 'panel-row');
  el.type = 'button';
  if (name) el.name = name;
  const ico = drawn('ico', symbol.startsWith('<') ? symbol : icon(symbol, 15, { stroke: 1.6 }));
  el.append(ico, h('span', 'grow cut', title));
  if (trailing) el.append(h('span', 'number', trailing));
  if (shortcut) el.append(h('span', 'hint', shortcut));
  onClick(el, run);
  return el;
}
