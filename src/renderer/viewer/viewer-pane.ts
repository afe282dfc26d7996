// One frame with the file pane's page. What is said before the page is ready waits; of several files only the last counts.

import { pageAddress, pageOrigin } from '../../shared/addresses.ts';
import type { Disposer } from '../../shared/disposers.ts';
import { isRecord } from '../../shared/validate.ts';
import type { PaneFile, ViewerCalls, ViewerFn, ViewerMessage } from '../../shared/viewer.ts';
import { currentLanguage, t } from '../base/i18n.ts';
import { keepLast } from '../base/keep-last.ts';
import { h, listen } from '../ui/element.ts';

const ORIGIN = pageOrigin('viewer');
const KEEP = 50;

interface Call {
  readonly fn: ViewerFn;
  readonly arg: unknown;
}

const number = (value: unknown): number => (typeof value === 'number' && Number.isFinite(value) ? value : 0);

export class ViewerPane {
  readonly el = h('div', 'viewer-pane');
  /** Lies over the page while its card is not active: the wheel moves the canvas, and the first click selects the card too. */
  readonly shield = h('div', 'shield viewer-shield');
  isReady = false;
  onMessage: ((message: ViewerMessage) => void) | null = null;
  onTouch: (() => void) | null = null;
  /** The point is one of the window. */
  onZoom: ((deltaY: number, deltaMode: number, x: number, y: number) => void) | null = null;
  readonly stats = { loads: 0, readies: 0, shows: 0, messages: 0, jsErrors: [] as string[], csp: [] as unknown[] };
  private readonly frame = h('iframe', 'viewer-frame');
  private readonly listening: readonly Disposer[];
  private waitingFile: PaneFile | null = null;
  private waiting: Call[] = [];

  /** `lazy`: the page loads when it comes near the view. */
  constructor(lazy = false) {
    this.frame.title = t('Arquivo');
    if (lazy) this.frame.loading = 'lazy';
    const { theme = '' } = document.documentElement.dataset;
    this.frame.src = pageAddress('viewer', '/index.html', { lang: currentLanguage(), theme });
    this.el.append(this.frame, this.shield);
    this.listening = [
      listen(this.frame, 'load', () => this.stats.loads++),
      listen(window, 'message', ({ data, origin, source }) => {
        if (source === this.frame.contentWindow && origin === ORIGIN && isRecord(data)) this.receive(data);
      }),
    ];
  }

  get hasKeyboard(): boolean {
    return document.activeElement === this.frame;
  }

  focus(): void {
    this.frame.focus({ preventScroll: true });
    this.frame.contentWindow?.focus(); // the element alone may have the keyboard, without its page
  }

  show(file: PaneFile): void {
    if (!this.isReady) {
      this.waitingFile = file;
      return;
    }
    this.stats.shows++;
    this.post({ fn: 'show', arg: file });
  }

  call<F extends Exclude<ViewerFn, 'show'>>(fn: F, arg: ViewerCalls[F]): void {
    if (this.isReady) this.post({ fn, arg });
    else this.waiting.push({ fn, arg });
  }

  /** The frame would follow the desktop's theme, which need not be the window's. */
  showTheme(): void {
    this.frame.contentWindow?.postMessage({ kestTheme: document.documentElement.dataset.theme }, ORIGIN);
  }

  private post(call: Call): void {
    this.frame.contentWindow?.postMessage(call, ORIGIN);
  }

  private receive({ kestCSP, kestTouch, kestViewer, kestWheel }: Readonly<Record<string, unknown>>): void {
    if (kestTouch) this.onTouch?.();
    else if (isRecord(kestWheel)) this.zoom(kestWheel);
    else if (kestCSP) {
      keepLast(this.stats.csp, kestCSP, KEEP);
      console.warn('[viewer] violação de CSP na página:', JSON.stringify(kestCSP));
    } else if (isRecord(kestViewer) && typeof kestViewer.type === 'string') {
      this.stats.messages++;
      this.heard(kestViewer as unknown as ViewerMessage);
    }
  }

  private heard(message: ViewerMessage): void {
    if (message.type === 'jsError') {
      keepLast(this.stats.jsErrors, String(message.text), KEEP);
      console.warn(`[viewer] erro na página: ${message.text}`);
      return;
    }
    if (message.type === 'ready') this.ready();
    this.onMessage?.(message);
  }

  private ready(): void {
    this.stats.readies++;
    this.isReady = true;
    this.showTheme();
    this.frame.classList.add('ready');
    const { waiting, waitingFile } = this;
    this.waiting = [];
    this.waitingFile = null;
    if (waitingFile) this.show(waitingFile);
    for (const call of waiting) this.post(call);
  }

  /** The canvas draws the frame at its own zoom. */
  private zoom({ clientX, clientY, deltaMode, deltaY }: Readonly<Record<string, unknown>>): void {
    const { left, top, width } = this.frame.getBoundingClientRect();
    const scale = width / Math.max(1, this.frame.offsetWidth);
    this.onZoom?.(number(deltaY), number(deltaMode), left + number(clientX) * scale, top + number(clientY) * scale);
  }

  dispose(): void {
    for (const stop of this.listening) stop();
    this.el.remove();
  }
}
