import type { Frame } from '../../shared/workspace.ts';
import { h } from '../ui/element.ts';

/** How long the pill stays transparent: a faster switch never shows it. The style sheet knows the same time. */
const UNSEEN_MS = 150;

/** Tells which workspace is being opened. Only the compositor animates it, so it shows while the page builds the world. */
export class SwitchingPill {
  /** The last switch, for inspection. */
  last: { ms: number; visible: boolean } | null = null;
  private readonly parent: HTMLElement;
  private readonly el = h('div', 'switching-pill glass');
  private readonly label = h('span');
  private since = 0;

  constructor(parent: HTMLElement) {
    this.parent = parent;
    this.el.role = 'status';
    this.el.append(h('span', 'spinner'), this.label);
  }

  get text(): string | null {
    return this.el.isConnected ? this.label.textContent : null;
  }

  show(text: string, { x, y, w, h: height }: Frame): void {
    this.label.textContent = text;
    this.el.style.left = `${x + w / 2}px`;
    this.el.style.top = `${y + height / 2}px`;
    if (this.el.isConnected) return;
    this.since = performance.now();
    this.parent.append(this.el);
  }

  hide(): void {
    if (!this.el.isConnected) return;
    const ms = performance.now() - this.since;
    this.last = { ms, visible: ms > UNSEEN_MS };
    this.el.remove();
  }
}
