import { Disposers } from '../../shared/disposers.ts';
import { onEscape, onPressOutside } from './dismiss.ts';
import { h, listen } from './element.ts';
import { borrowKeyboard } from './keyboard.ts';

export interface SidePanelOptions {
  /** Names the panel for tests and styles. */
  readonly name: string;
  readonly label: string;
  /** What else belongs to it: a press there leaves it open. The button that toggles the panel closes it itself. */
  readonly toggle: string;
  close(): void;
}

/** Menus and sheets that a panel opens leave it open. */
const BELONGING = '.kest-menu, .sheet-backdrop';

/**
 * A panel over the left edge of the canvas. It takes the keyboard while it is open, closes with Escape and with a press
 * anywhere else, and gives the keyboard back.
 */
export class SidePanel {
  readonly el = h('div', 'panel side-panel');
  private readonly options: SidePanelOptions;
  private readonly owned = new Disposers();
  private readonly giveKeyboardBack = borrowKeyboard(this.el);

  constructor(options: SidePanelOptions) {
    const { el } = this;
    this.options = options;
    el.role = 'dialog';
    el.ariaLabel = options.label;
    el.dataset.panel = options.name;
    el.tabIndex = -1;
    onEscape(() => options.close(), el);
    for (const type of ['pointerdown', 'wheel'] as const) {
      listen(el, type, (event) => event.stopPropagation(), { passive: true });
    }
    listen(el, 'keydown', (event) => this.search(event));
  }

  /** Who opens the panel and types looks for something. The field has the keyboard in time for the letter. */
  private search({ key, ctrlKey, altKey, metaKey, target }: KeyboardEvent): void {
    if (key.length > 1 || key === ' ' || ctrlKey || altKey || metaKey || target instanceof HTMLInputElement) return;
    this.el.querySelector<HTMLInputElement>('.filter')?.focus();
  }

  mount(parent: HTMLElement): void {
    parent.append(this.el);
    this.el.focus({ preventScroll: true });
    this.owned.add(onPressOutside((by) => this.leave(by), this.el, BELONGING, this.options.toggle));
  }

  /** For ages, which change by themselves. */
  every(ms: number, run: () => void): void {
    const timer = setInterval(run, ms);
    this.owned.add(() => clearInterval(timer));
  }

  dispose(): void {
    this.owned.dispose();
    this.el.remove();
    this.giveKeyboardBack();
  }

  private leave({ type }: Event): void {
    if (type === 'message') return this.options.close(); // its release comes to the page in the card
    this.el.hidden = true;
    // closing draws the sidebar anew, and a row that goes between press and release gets no click
    const released = (): void => void setTimeout(this.options.close);
    this.owned.add(listen(window, 'pointerup', released, true));
    this.owned.add(listen(window, 'pointercancel', released, true));
  }
}
