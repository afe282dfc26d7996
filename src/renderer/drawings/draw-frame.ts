// One frame with the whiteboard's page. What is asked of it before it is ready waits.

import { pageAddress, pageOrigin } from '../../shared/addresses.ts';
import type { Disposer } from '../../shared/disposers.ts';
import type { DrawCalls, DrawFn, DrawLook, DrawMessage, DrawText } from '../../shared/drawings.ts';
import { isRecord } from '../../shared/validate.ts';
import { currentLanguage, t } from '../base/i18n.ts';
import { keepLast } from '../base/keep-last.ts';
import { h, listen } from '../ui/element.ts';

/**
 * Used both ways: messages from another origin are ignored, and posts are addressed to this one.
 */
const ORIGIN = pageOrigin('draw');
const KEEP = 100;

export interface PageOptions {
  readonly mode: 'card' | 'worker';
  readonly theme: 'dark' | 'light';
  readonly look: DrawLook;
}

export const lookName = (look: DrawLook): string => (look === 'clean' ? t('Limpo') : t('À mão'));

/** What the page's address tells it. */
export function query({ look, mode, theme }: PageOptions): Readonly<Record<string, string>> {
  const texts: Readonly<Record<DrawText, string>> = {
    hint: t('Desenhe aqui'),
    lookLabel: t('Traço'),
    sketch: lookName('sketch'),
    clean: lookName('clean'),
    tooBig: t('O desenho ficou grande demais: tire uma imagem.'),
  };
  return { mode, lang: currentLanguage(), theme, look, ...texts };
}

/**
 * The page's values arrive untyped. Anything but a finite number becomes 0, so NaN never reaches
 * the zoom.
 */
const number = (value: unknown): number => (typeof value === 'number' && Number.isFinite(value) ? value : 0);

/**
 * Carries messages both ways. call() posts a function name and its argument, or queues them until
 * the page is ready; receive() sorts what comes back into touch, wheel, CSP reports and drawing
 * messages.
 */
export class DrawFrame {
  readonly el = h('iframe', 'draw-frame');
  isReady = false;
  onMessage: ((message: DrawMessage) => void) | null = null;
  onTouch: (() => void) | null = null;
  /** Ctrl and the wheel over the page; the point is one of the window. */
  onZoom: ((deltaY: number, deltaMode: number, x: number, y: number) => void) | null = null;
  readonly stats = { readies: 0, calls: [] as DrawFn[], jsErrors: [] as string[] };
  private readonly stop: Disposer;
  private waiting: (() => void)[] = [];

  constructor(options: PageOptions) {
    this.el.title = t('Draw');
    this.el.allow = 'clipboard-read; clipboard-write';
    // The browser then puts off loading until the frame nears the view. A worker's frame loads
    // without that wait.
    if (options.mode === 'card') this.el.loading = 'lazy';
    this.el.src = pageAddress('draw', '/index.html', query(options));
    this.stop = listen(window, 'message', ({ data, origin, source }) => {
      // The window hears messages from other frames too; the source tells this card's page from
      // another drawing with the same origin.
      if (source === this.el.contentWindow && origin === ORIGIN && isRecord(data)) this.receive(data);
    });
  }

  call<F extends DrawFn>(fn: F, arg: DrawCalls[F]): void {
    // The call is logged when it is posted, so stats.calls leaves out those still waiting.
    const post = (): void => {
      keepLast(this.stats.calls, fn, KEEP);
      this.el.contentWindow?.postMessage({ fn, arg }, ORIGIN);
    };
    if (this.isReady) post();
    else this.waiting.push(post);
  }

  private receive({ kestCSP, kestDraw, kestTouch, kestWheel }: Readonly<Record<string, unknown>>): void {
    if (kestTouch) this.onTouch?.();
    else if (isRecord(kestWheel)) this.zoom(kestWheel);
    else if (kestCSP) console.warn('[draw] violação de CSP na página:', JSON.stringify(kestCSP));
    else if (isRecord(kestDraw)) this.heard(kestDraw as unknown as DrawMessage);
  }

  private heard(message: DrawMessage): void {
    if (message.type === 'jsError') {
      keepLast(this.stats.jsErrors, String(message.text), KEEP);
      console.warn(`[draw] erro na página: ${message.text}`);
      return;
    }
    if (message.type === 'ready') {
      this.stats.readies++;
      // Set before the handler runs, so calls that the handler makes directly are posted at once,
      // ahead of the queued ones.
      this.isReady = true;
    }
    this.onMessage?.(message);
    if (message.type !== 'ready') return;
    const { waiting } = this;
    // Emptied before posting, so a second "ready" does not repeat old calls.
    this.waiting = [];
    for (const post of waiting) post();
  }

  /** The canvas draws the frame at its own zoom. */
  private zoom({ clientX, clientY, deltaMode, deltaY }: Readonly<Record<string, unknown>>): void {
    const { left, top } = this.el.getBoundingClientRect();
    const { scale } = this;
    // Turns the page's coordinates into the window's. With the frame's left edge at 100 and a
    // scale of 0.5, clientX 40 becomes 120.
    this.onZoom?.(number(deltaY), number(deltaMode), left + number(clientX) * scale, top + number(clientY) * scale);
  }

  /** How much larger the window shows the page than the page believes. */
  get scale(): number {
    // The bounding box includes the canvas's transform and offsetWidth does not: 300 over 600
    // gives 0.5. The minimum of 1 avoids dividing by zero while the frame has no layout.
    return this.el.getBoundingClientRect().width / Math.max(1, this.el.offsetWidth);
  }

  dispose(): void {
    this.stop();
    this.el.remove();
  }
}
