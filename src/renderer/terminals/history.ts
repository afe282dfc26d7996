// Under mouse reporting a wheel turned upwards would go to the program one step at a time, each a round trip. Instead
// the card asks once for the session's history and scrolls locally, in a second, read-only emulator over the live one:
//
//   no view ── wheel up ──▶ asked ── text ──▶ view ── bottom, key, resize ──▶ no view
//                             └── nothing ──▶ the wheel stays with the program for a moment
//
// While the answer is on its way the wheel events are held; without history the program gets them after all.

import type { Terminal } from '@xterm/xterm';
import type { Size } from '../../shared/frame.ts';
import { historyFeed } from '../../shared/term-history.ts';
import { api } from '../base/api.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { h, listen } from '../ui/element.ts';
import { makeEmulator, openEmulator } from './emulator.ts';
import { termSettings } from './look.ts';
import { distance, dragThreshold } from './mouse.ts';
import { useWideEmoji } from './private.ts';

/** An answer counts, and the wheel stays with a program without history, for this long after the last wheel event. */
const GESTURE_MS = 1500;
const LINES = 3000;
const MOST_LINES_UP = 500;

export interface HistoryHost {
  readonly workspace: string;
  readonly node: string;
  readonly term: Terminal;
  /** Holds the live emulator; the view lies over it. */
  readonly el: HTMLElement;
  cell(): Size;
  isRelayed(event: Event): boolean;
  relay(event: MouseEvent): void;
  openLink(text: string, event: MouseEvent): void;
  /** The card has the keyboard, in whichever of its parts. */
  hasKeyboard(): boolean;
}

interface View {
  readonly term: Terminal;
  readonly el: HTMLElement;
  /** The history stands in it, at the wheel's place; before that, wheel events on it would be lost. */
  ready: boolean;
  /** Told once it is ready, or closed before. */
  readonly opened: ((term?: Terminal) => void) | undefined;
}

export class TerminalHistory {
  private readonly host: HistoryHost;
  private view: View | undefined;
  private fetching = false;
  private held: WheelEvent[] = [];
  /** Grows with whatever makes an answer on its way unwanted. */
  private request = 0;
  private lastWheelUp = 0;
  private declinedUntil = 0;
  private disposed = false;

  constructor(host: HistoryHost) {
    this.host = host;
  }

  get shown(): boolean {
    return this.view !== undefined;
  }

  get selection(): string {
    return this.view?.term.getSelection() ?? '';
  }

  clearSelection(): void {
    this.view?.term.clearSelection();
  }

  /** The person went on to something else: an answer on its way opens no view. */
  forget(): void {
    this.request++;
  }

  /** Whether the session keeps what has scrolled away, and not the emulator. */
  get apart(): boolean {
    return this.host.term.modes.mouseTrackingMode !== 'none' && has('terminalHistory');
  }

  get screen(): Terminal | undefined {
    return this.view?.ready ? this.view.term : undefined;
  }

  /** Shows the history from its end, for a search in it. */
  async open(): Promise<Terminal | undefined> {
    const request = ++this.request;
    const text = await this.ask();
    if (this.disposed || request !== this.request || text === '') return undefined;
    if (this.view) return this.screen;
    return new Promise((opened) => this.show(text, 0, opened));
  }

  private async ask(): Promise<string> {
    const { workspace, node } = this.host;
    const answer = await api.request('terminal.history', { workspace, node, lines: LINES });
    const text = 'ok' in answer ? (answer.ok as { text?: unknown } | null)?.text : undefined;
    return typeof text === 'string' ? text : '';
  }

  /** Whether the emulator handles the wheel itself; otherwise the event is taken. */
  wheel(event: WheelEvent): boolean {
    if (this.host.isRelayed(event)) return true;
    const now = performance.now();
    if (now < this.declinedUntil) {
      this.declinedUntil = now + GESTURE_MS;
      return true;
    }
    const plainUp = event.deltaY < 0 && !event.shiftKey && !event.altKey && !event.ctrlKey;
    if (this.view || !plainUp || !this.apart) return true;
    event.preventDefault();
    this.held.push(event);
    this.lastWheelUp = now;
    if (!this.fetching) void this.fetch();
    return false;
  }

  private async fetch(): Promise<void> {
    this.fetching = true;
    const request = ++this.request;
    const text = await this.ask();
    this.fetching = false;
    const events = this.held;
    this.held = [];
    const now = performance.now();
    if (this.disposed || request !== this.request || now - this.lastWheelUp > GESTURE_MS) return;
    if (text !== '') {
      const lines = Math.round(events.reduce((sum, event) => sum + this.linesOf(event), 0));
      this.show(text, Math.min(MOST_LINES_UP, Math.max(1, lines)));
      return;
    }
    this.declinedUntil = now + GESTURE_MS;
    for (const { clientX, clientY, deltaX, deltaY, deltaMode } of events) {
      const place = { clientX, clientY, deltaX, deltaY, deltaMode, bubbles: true, cancelable: true };
      this.host.relay(new WheelEvent('wheel', place));
    }
  }

  private linesOf({ deltaY, deltaMode }: WheelEvent): number {
    const lineHeight = (this.host.term.options.fontSize || 13) * 1.2;
    return Math.abs(deltaMode === WheelEvent.DOM_DELTA_PIXEL ? deltaY / lineHeight : deltaY);
  }

  private show(text: string, linesUp: number, opened?: View['opened']): void {
    const live = this.host.term;
    const el = h('div', 'term-history');
    const holder = el.appendChild(h('div', 'term-history-screen'));
    const badge = h('div', 'term-pill', t('Histórico · role até o fim ou digite para voltar'));
    badge.style.zoom = String(live.options.fontSize! / termSettings.fontSize); // as large as the card, like the text
    el.append(badge);
    this.host.el.append(el);
    live.clearSelection();
    const term = makeEmulator({
      cols: live.cols,
      rows: live.rows,
      fontSize: live.options.fontSize!,
      scrollback: 20_000,
      disableStdin: true,
      fileLinks: true,
      openLink: this.host.openLink,
    });
    useWideEmoji(term);
    openEmulator(term, holder);
    const view: View = { term, el, ready: false, opened };
    this.view = view;
    term.write(historyFeed(text), () => {
      if (this.view !== view) return;
      term.scrollToBottom();
      term.scrollLines(-linesUp);
      view.ready = true;
      opened?.(term);
    });
    if (term.textarea) listen(term.textarea, 'focus', () => live.focus());
    this.takeMouse(view);
  }

  private takeMouse({ term, el }: View): void {
    let press: MouseEvent | undefined;
    listen(el, 'mousedown', (event) => {
      press = event.button === 0 ? event : undefined;
    });
    listen(el, 'mouseup', (event) => {
      const selected = press && (press.detail > 1 || distance(press, event) >= dragThreshold(this.host.cell()));
      press = undefined;
      if (selected && term.hasSelection()) native().writeClipboard(term.getSelection(), true);
      else term.clearSelection();
    });
    const closeAtBottom = (event: WheelEvent) => {
      const { viewportY, baseY } = term.buffer.active;
      if (this.view?.ready && this.view.term === term && event.deltaY > 0 && viewportY >= baseY) this.close();
    };
    listen(el, 'wheel', (event) => void setTimeout(() => closeAtBottom(event)), { passive: true });
  }

  close(): void {
    this.request++;
    const { view } = this;
    if (!view) return;
    const hadKeyboard = this.host.hasKeyboard();
    this.view = undefined;
    view.term.dispose();
    view.el.remove();
    view.opened?.();
    if (hadKeyboard && !this.disposed) this.host.term.focus();
  }

  /** The lines that the view shows now, for inspection. */
  lines(): string[] | undefined {
    if (!this.view?.ready) return undefined;
    const { term } = this.view;
    const { active } = term.buffer;
    return Array.from(
      { length: term.rows },
      (_, row) => active.getLine(active.viewportY + row)?.translateToString(true) ?? '',
    );
  }

  /** The palette colour of the first line that starts with the text: -1 for the default one. */
  color(text: string): number | undefined {
    const buffer = this.view?.term.buffer.active;
    for (let row = 0; buffer && row < buffer.length; row++) {
      const line = buffer.getLine(row);
      const cell = line?.getCell(0);
      if (cell && line?.translateToString(true).startsWith(text)) return cell.isFgPalette() ? cell.getFgColor() : -1;
    }
    return undefined;
  }

  dispose(): void {
    this.disposed = true;
    this.close();
  }
}
