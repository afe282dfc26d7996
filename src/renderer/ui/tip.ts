// Tooltips. A control takes part by carrying the attributes that `tip` sets, or a `title`, which `src/bridge/hints.ts` hands over
// while the mouse is on it. One set of listeners serves a whole window.
//
//   idle → waiting 400 ms → shown → left: for 500 ms the next control shows at once
//                 └── pressed, typed, scrolled, or come under a mouse at rest: silent until the pointer has left this control

import { h } from './element.ts';
import { besideRow, bySubmenu, partNear, tipOrigin } from './tip-place.ts';

export interface TipText {
  title: string;
  /** The shortcut in the chip beside the title. */
  key?: string | undefined;
  line?: string | undefined;
}

const DELAY = 400;
const WARM = 500;

const bubbles = new WeakMap<Window, Tooltips>();

/** Gives a control its tooltip and its accessible name: `long`, or the title. */
export function tip(el: HTMLElement, value: TipText, long?: string): void {
  el.dataset.tip = value.title;
  if (value.key) el.dataset.tipKey = value.key;
  else delete el.dataset.tipKey;
  if (value.line) el.dataset.tipLine = value.line;
  else delete el.dataset.tipLine;
  el.removeAttribute('title');
  el.ariaLabel = long || value.title;
  const view = el.ownerDocument.defaultView;
  if (view) bubbles.get(view)?.changed(el);
}

/** Once for each window; a second call does nothing. */
export function installTips(view: Window = window): void {
  if (!bubbles.has(view)) bubbles.set(view, new Tooltips(view));
}

class Tooltips {
  private readonly view: Window;
  private readonly document: Document;
  private readonly name = h('span', 'kest-tip-name');
  private readonly key = h('span', 'kest-tip-key');
  private readonly line = h('div', 'kest-tip-line');
  private bubble: HTMLElement | undefined;
  private hovered: HTMLElement | undefined;
  private shown: HTMLElement | undefined;
  private silenced: HTMLElement | undefined;
  /** Where the mouse is: a page that changes under a mouse at rest sends events as if that had moved. */
  private mouse = new PointerEvent('pointermove', { screenX: -1 });
  private timer = 0;
  private warmUntil = 0;

  constructor(view: Window) {
    this.view = view;
    this.document = view.document;
    const { document } = this;
    const dismiss = () => this.dismiss();
    document.addEventListener('pointerover', (event) => this.over(event), true);
    document.addEventListener('pointerout', (event) => this.out(event), true);
    document.addEventListener('pointermove', (event) => (this.mouse = event), true);
    document.addEventListener('pointerdown', dismiss, true);
    document.addEventListener('keydown', dismiss, true);
    document.addEventListener('wheel', dismiss, { capture: true, passive: true });
    document.addEventListener('dragstart', dismiss, true);
    view.addEventListener('blur', dismiss);
  }

  changed(el: HTMLElement): void {
    if (el === this.shown) this.render(el);
  }

  private over(event: PointerEvent): void {
    if (event.pointerType !== 'mouse') return;
    const control = controlAt(event.target);
    if (control && control === this.hovered) return;
    this.leave(event);
    if (this.silenced !== control) this.unsilence(event);
    if (!control) return;
    this.hovered = control;
    const { silenced } = this;
    // A control that drew itself anew under the pointer, or gave its place to another like it, stays silent.
    const isTwin = silenced && !silenced.checkVisibility() && textOf(silenced) === textOf(control);
    if (isTwin || !this.hasMoved(event)) this.silenced = control;
    if (control === this.silenced) return;
    this.silenced = undefined;
    this.mouse = event;
    if (event.buttons !== 0 || isDisabled(control)) return;
    if (performance.now() < this.warmUntil && !saysMore(control)) this.show(control);
    else this.timer = this.view.setTimeout(() => this.show(control), DELAY);
  }

  private out(event: PointerEvent): void {
    if (!this.hovered?.contains(event.relatedTarget as Node | null)) this.leave(event);
  }

  private leave(event: PointerEvent): void {
    if (!this.hovered) return;
    if (this.hovered === this.silenced) this.unsilence(event);
    this.hovered = undefined;
    this.hide(true);
  }

  private unsilence(event: PointerEvent): void {
    if (this.hasMoved(event) && this.silenced?.isConnected) this.silenced = undefined;
  }

  private hasMoved({ screenX, screenY }: PointerEvent): boolean {
    return screenX !== this.mouse.screenX || screenY !== this.mouse.screenY;
  }

  private dismiss(): void {
    this.silenced = this.hovered;
    this.hide(false);
  }

  private hide(warm: boolean): void {
    this.view.clearTimeout(this.timer);
    if (this.shown) {
      this.shown = undefined;
      this.bubble!.classList.remove('on');
      this.bubble!.hidden = true;
      if (warm) this.warmUntil = performance.now() + WARM;
    }
    if (!warm) this.warmUntil = 0;
  }

  private show(control: HTMLElement): void {
    if (control !== this.hovered || !control.isConnected || !this.document.hasFocus()) return;
    this.shown = control;
    this.render(control);
  }

  private render(control: HTMLElement): void {
    const { tip: title = '', tipKey = '', tipLine = '' } = control.dataset;
    const bubble = (this.bubble ??= this.makeBubble());
    this.name.textContent = title;
    this.key.textContent = tipKey;
    this.key.hidden = !tipKey;
    this.line.textContent = tipLine;
    this.line.hidden = !tipLine;

    bubble.classList.remove('on');
    bubble.hidden = false;
    bubble.style.left = '-9999px'; // away from the edges, so that it takes its full width
    bubble.style.top = '0';
    const size = bubble.getBoundingClientRect();
    const bounds = { width: this.view.innerWidth, height: this.view.innerHeight };
    const { clientX, clientY } = this.mouse;
    const row = rowOf(control)?.getBoundingClientRect();
    const submenu = this.submenuOf(control)?.getBoundingClientRect();
    const beside = row && (submenu ? bySubmenu(row, submenu, size, bounds) : besideRow(row, clientX, size, bounds));
    const origin = beside ?? tipOrigin(partNear(control.getBoundingClientRect(), clientX, clientY), size, bounds);
    bubble.style.left = `${origin.x}px`;
    bubble.style.top = `${origin.y}px`;
    this.view.requestAnimationFrame(() => {
      if (this.shown === control) bubble.classList.add('on');
    });
  }

  private submenuOf({ dataset: { key } }: HTMLElement): Element | null {
    return key === undefined ? null : this.document.querySelector(`.kest-menu[data-parent="${CSS.escape(key)}"]`);
  }

  private makeBubble(): HTMLElement {
    const bubble = h('div', 'kest-tip');
    bubble.ariaHidden = 'true';
    const row = h('div', 'kest-tip-row');
    row.append(this.name, this.key);
    bubble.append(row, this.line);
    this.document.body.append(bubble);
    return bubble;
  }
}

/** The nearest control with a tooltip. Elements of the second window belong to another realm: no `instanceof`. */
function controlAt(target: EventTarget | null): HTMLElement | undefined {
  return (target as Partial<Element> | null)?.closest?.<HTMLElement>('[data-tip]') ?? undefined;
}

const textOf = ({ dataset, title }: HTMLElement): string => dataset.tip ?? title;

/** The row of a list in which the control stands: its hint is shown beside the list, whose other rows are read next. */
const rowOf = (control: HTMLElement): Element | null => control.closest('[data-tip-beside]');

/** Whoever goes down a list reads its rows, and what more there is to say of one only when they rest there. */
const saysMore = (control: HTMLElement): boolean =>
  rowOf(control) !== null || (control.hasAttribute('title') && control.textContent!.trim() !== '');

/** A title may say why the control is disabled. */
function isDisabled(control: HTMLElement): boolean {
  if (control.hasAttribute('title')) return false;
  return (control as Partial<HTMLButtonElement>).disabled === true || control.ariaDisabled === 'true';
}
