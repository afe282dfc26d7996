// The mouse in a terminal. When the program has asked for the mouse, a drag would travel to it one step at a time, and a
// click that moved by a pixel would make it copy a single letter. So a plain press is held back here: a drag selects
// text and copies it, and a click is handed on at its release, as a new event marked as relayed.

import type { Terminal } from '@xterm/xterm';
import { Disposers, type Disposer } from '../../shared/disposers.ts';
import type { Size } from '../../shared/frame.ts';
import { native } from '../base/native.ts';
import { listen } from '../ui/element.ts';
import { forceSelection, screenElement } from './private.ts';

export interface MouseHost {
  cell(): Size;
  /** A press anywhere in the terminal. */
  pressed(event: MouseEvent): void;
}

/** Double and triple clicks go to the program, which selects the word or line itself. */
const isPlainPress = (event: MouseEvent) =>
  event.button === 0 && event.detail <= 1 && !event.shiftKey && !event.altKey && !event.ctrlKey && !event.metaKey;

export const dragThreshold = (cell: Size): number => Math.max(3, cell.w / 2);

export const distance = (one: MouseEvent, other: MouseEvent): number =>
  Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY);

export class TerminalMouse {
  private readonly term: Terminal;
  private readonly el: HTMLElement;
  private readonly host: MouseHost;
  private readonly relayed = new WeakSet<Event>();
  private readonly owned = new Disposers();
  private kept: MouseEvent | undefined;

  constructor(term: Terminal, el: HTMLElement, host: MouseHost) {
    this.term = term;
    this.el = el;
    this.host = host;
  }

  /** Called once, when the emulator was opened. */
  opened(): void {
    this.owned.add(unscalePointer(this.el, (event) => this.relayed.has(event)));
    forceSelection(this.term, (event, own) => {
      if (this.relayed.has(event)) return false;
      return own || (event.type === 'mousedown' && isPlainPress(event));
    });
    this.owned.add(listen(this.el, 'mousedown', (event) => this.pressed(event), true));
    this.owned.add(listen(window, 'mouseup', (event) => this.released(event)));
    // A page inside a card would keep a release over it to itself, and the selection would follow the free mouse.
    this.owned.add(listen(this.el, 'pointerdown', (event) => screenOf(event)?.setPointerCapture(event.pointerId)));
  }

  isRelayed(event: Event): boolean {
    return this.relayed.has(event);
  }

  /** Hands an event that the card made to the program, past all filters. */
  relay(event: MouseEvent): void {
    this.relayed.add(event);
    screenElement(this.term)?.dispatchEvent(event);
  }

  private pressed(event: MouseEvent): void {
    if (this.relayed.has(event)) return;
    this.host.pressed(event);
    const inHistory = event.target instanceof Element && event.target.closest('.term-history') !== null;
    const taken = this.term.modes.mouseTrackingMode !== 'none' && isPlainPress(event) && !inHistory;
    this.kept = taken ? event : undefined;
  }

  private released(event: MouseEvent): void {
    const press = this.kept;
    if (!press || this.relayed.has(event)) return;
    this.kept = undefined;
    if (distance(press, event) >= dragThreshold(this.host.cell()) && this.term.hasSelection()) {
      native().writeClipboard(this.term.getSelection());
      return;
    }
    this.term.clearSelection();
    const { clientX, clientY } = press;
    const place = { clientX, clientY, button: 0, detail: 1, bubbles: true, cancelable: true };
    this.relay(new MouseEvent('mousedown', { ...place, buttons: 1 }));
    this.relay(new MouseEvent('mouseup', { ...place, buttons: 0 }));
  }

  dispose(): void {
    this.owned.dispose();
  }
}

/**
 * In a scaled element the emulator reckons the mouse's cell from unscaled sizes and takes the wrong one. Before it sees
 * an event, the event gets the place that it would have without the scale; during a drag also outside the element.
 */
function unscalePointer(el: HTMLElement, keep: (event: Event) => boolean): Disposer {
  const corrected = new WeakSet<Event>();
  let dragged: HTMLElement | null = null;

  const correct = (event: MouseEvent) => {
    const screen = dragged ?? screenOf(event) ?? el.querySelector<HTMLElement>('.xterm-screen');
    if (!screen || keep(event) || corrected.has(event)) return;
    corrected.add(event);
    const { left, top, width, height } = screen.getBoundingClientRect();
    if (width === 0 || height === 0) return;
    const x = ((event.clientX - left) / width) * Number.parseFloat(screen.style.width);
    const y = ((event.clientY - top) / height) * Number.parseFloat(screen.style.height);
    Object.defineProperties(event, { clientX: { value: left + x }, clientY: { value: top + y } });
  };

  const release = (event?: MouseEvent) => {
    if (event) correct(event);
    dragged = null;
    removeEventListener('mousemove', correct, true);
    removeEventListener('mouseup', release, true);
  };
  const press = (event: MouseEvent) => {
    correct(event);
    dragged = screenOf(event);
    addEventListener('mousemove', correct, true);
    addEventListener('mouseup', release, true);
  };

  const owned = new Disposers();
  owned.add(() => release());
  owned.add(listen(el, 'mousedown', press, true));
  for (const type of ['mousemove', 'mouseup', 'wheel'] as const) {
    owned.add(listen(el, type, correct, { capture: true, passive: true }));
  }
  return () => owned.dispose();
}

const screenOf = ({ target }: Event) =>
  target instanceof Element ? target.closest<HTMLElement>('.xterm-screen') : null;
