// The pages of a PDF one under the other, as wide as the element. A page is drawn when it comes near the view, and let go
// when it is far: a long document would fill the memory. Nothing is read before the element itself comes into sight.

import type { PDFDocumentLoadingTask, PDFDocumentProxy } from 'pdfjs-dist';
import { report } from '../../shared/report.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { scriptAddress } from '../ui/markup.ts';

const NEAR = '800px 0px';
/** Device pixels in each direction for one of the page's: a little more than the screen has looks sharper. */
const MORE = 1.25;
/** No page takes more than some thirty megabytes. */
const MOST_PIXELS = 8_000_000;
/** A page that is a little too coarse is not drawn again. */
const ENOUGH = 0.8;

/** The library is a file of its own for the browser, and so is the part that reads documents beside the window. */
async function reader() {
  const pdf = await import('pdfjs-dist');
  pdf.GlobalWorkerOptions.workerPort ??= new Worker(scriptAddress('./pdf-worker.js'), { type: 'module' });
  return pdf;
}

/** A long document is read where it is looked at, and never sent as a whole. */
const PART = 512 * 1024;

/** Some bytes of the file, at times fewer than were asked for, and its length. */
async function part(url: string, from: number, to: number): Promise<[bytes: Uint8Array, length: number]> {
  const answer = await fetch(url, { headers: { range: `bytes=${from}-${to - 1}` } });
  if (answer.status !== 206) throw new Error(`${url}: ${answer.status}`);
  const [, length] = /\/(\d+)$/.exec(answer.headers.get('content-range') ?? '') ?? [];
  return [new Uint8Array(await answer.arrayBuffer()), Number(length)];
}

async function whole(url: string, from: number, to: number): Promise<Uint8Array> {
  const bytes = new Uint8Array(to - from);
  for (let at = 0; at < bytes.length;) {
    const [more] = await part(url, from + at, to);
    if (more.length === 0) throw new Error(`${url}: ended early`);
    bytes.set(more, at);
    at += more.length;
  }
  return bytes;
}

export class PdfView {
  readonly el = h('div', 'pdf-view');
  private task: PDFDocumentLoadingTask | null = null;
  private disposed = false;
  private readonly drawn = new Map<HTMLElement, HTMLCanvasElement>();
  private readonly near = new IntersectionObserver((seen) => this.seen(seen), { root: this.el, rootMargin: NEAR });
  private readonly shown: IntersectionObserver;
  private pages: PDFDocumentProxy | null = null;

  constructor(url: string) {
    this.el.tabIndex = 0;
    this.shown = new IntersectionObserver((seen) => {
      if (!seen.some(({ isIntersecting }) => isIntersecting)) return;
      this.shown.disconnect();
      void this.open(url).catch((error: unknown) => {
        if (this.disposed) return;
        report(error);
        this.el.replaceChildren(h('p', 'pdf-failed', t('Não consegui abrir este PDF.')));
      });
    });
    this.shown.observe(this.el);
  }

  /** 0 until the document has been read. */
  get pageCount(): number {
    return this.pages?.numPages ?? 0;
  }

  focus(): void {
    this.el.focus({ preventScroll: true });
  }

  private async open(url: string): Promise<void> {
    const pdf = await reader();
    if (this.disposed) return;
    const [start, length] = await part(url, 0, PART);
    if (this.disposed) return;
    const range = new pdf.PDFDataRangeTransport(length, start);
    const failed = new Promise<never>((_, reject) => {
      range.requestDataRange = (from, to) => {
        whole(url, from, to).then((bytes) => range.onDataRange(from, bytes), reject);
      };
    });
    const reading = { rangeChunkSize: PART, disableAutoFetch: true, disableStream: true };
    this.task = pdf.getDocument({ range, enableXfa: false, ...reading });
    const pages = await Promise.race([this.task.promise, failed]);
    if (this.disposed) return;
    this.pages = pages;
    const first = (await pages.getPage(1)).getViewport({ scale: 1 });
    const places = Array.from({ length: pages.numPages }, (_, index) => {
      const place = h('div', 'pdf-page');
      place.dataset.page = String(index + 1);
      place.style.aspectRatio = `${first.width} / ${first.height}`;
      return place;
    });
    this.el.replaceChildren(...places);
    for (const place of places) this.near.observe(place);
  }

  private seen(entries: readonly IntersectionObserverEntry[]): void {
    for (const { isIntersecting, target } of entries) {
      const place = target as HTMLElement;
      if (isIntersecting && !this.drawn.has(place)) void this.draw(place).catch(report);
      if (isIntersecting) continue;
      this.drawn.get(place)?.remove();
      this.drawn.delete(place);
    }
  }

  /** The pages show at another size: they are drawn again where they are too coarse now. */
  sharpen(): void {
    for (const [place, canvas] of this.drawn) {
      const wanted = place.getBoundingClientRect().width * devicePixelRatio;
      if (canvas.isConnected && canvas.width < wanted * ENOUGH) void this.draw(place).catch(report);
    }
  }

  /** What stands there goes only when the new drawing is whole. */
  private async draw(place: HTMLElement): Promise<void> {
    const canvas = h('canvas');
    this.drawn.set(place, canvas);
    const page = await this.pages!.getPage(Number(place.dataset.page));
    if (this.disposed || this.drawn.get(place) !== canvas) return;
    const plain = page.getViewport({ scale: 1 });
    place.style.aspectRatio = `${plain.width} / ${plain.height}`;
    const shown = Math.max(place.clientWidth, place.getBoundingClientRect().width); // a canvas may show it larger
    const sharp = (shown / plain.width) * Math.max(1, devicePixelRatio) * MORE;
    const scale = Math.min(sharp, Math.sqrt(MOST_PIXELS / (plain.width * plain.height)));
    const viewport = page.getViewport({ scale });
    canvas.width = Math.floor(viewport.width);
    canvas.height = Math.floor(viewport.height);
    await page.render({ canvas, viewport }).promise;
    if (this.drawn.get(place) === canvas) place.replaceChildren(canvas);
  }

  dispose(): void {
    this.disposed = true;
    this.shown.disconnect();
    this.near.disconnect();
    this.drawn.clear();
    this.el.remove();
    void this.task?.destroy().catch(report);
  }
}
