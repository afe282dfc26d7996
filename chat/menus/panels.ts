// The two panels over the chips: effort and usage. One is open at a time, and neither with a menu.
import { byId } from '../element.ts';
import { closeMenu } from './menu.ts';

const GAP = 6;
const EDGE = 8;
/** The lowest that a panel in a flat page gets. */
const LEAST_HEIGHT = 160;

export class ChipPanel {
  private static readonly all: ChipPanel[] = [];
  readonly el: HTMLElement;
  private readonly chip: HTMLElement;
  /** How far the panel reaches beyond the right end of its chip. */
  private readonly beyond: number;
  private readonly onOpen: () => void;

  constructor(id: string, chip: string, beyond: number, onOpen: () => void) {
    this.el = byId(id);
    this.chip = byId(chip);
    this.beyond = beyond;
    this.onOpen = onOpen;
    ChipPanel.all.push(this);
    this.chip.addEventListener('click', ({ detail: presses }) => {
      if (this.close()) return;
      this.open();
      if (presses === 0) this.el.querySelector<HTMLElement>('[tabindex], button')?.focus(); // a key opened it
    });
    addEventListener('resize', () => this.isOpen && this.place());
  }

  get isOpen(): boolean {
    return !this.el.hidden;
  }

  private open(): void {
    closeMenu();
    for (const other of ChipPanel.all) other.close();
    this.el.hidden = false;
    this.onOpen();
    this.place();
  }

  private place(): void {
    const { right, top } = this.chip.getBoundingClientRect();
    const { style, offsetWidth } = this.el;
    const end = Math.max(EDGE, innerWidth - right - this.beyond);
    style.right = `${Math.max(EDGE, Math.min(end, innerWidth - offsetWidth - EDGE))}px`;
    style.bottom = `${innerHeight - top + GAP}px`;
    style.maxHeight = `${Math.max(LEAST_HEIGHT, top - GAP - 4)}px`;
  }

  /** Answers whether it was open. */
  close(): boolean {
    if (!this.isOpen) return false;
    const hadKeyboard = this.el.contains(document.activeElement);
    this.el.hidden = true;
    if (hadKeyboard) byId('input').focus();
    return true;
  }

  closeUnlessIn(target: Element): void {
    if (!this.el.contains(target) && !this.chip.contains(target)) this.close();
  }
}
