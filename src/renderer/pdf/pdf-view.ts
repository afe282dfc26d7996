// The pages of a PDF one under the other, as wide as the element. A page is drawn when it comes near the view, and let go
// when it is far: a long document would fill the memory.

import type { PDFDocumentLoadingTask, PDFDocumentProxy } from 'pdfjs-dist';
import { report } from '../../shared/report.ts';
import { t } from '../i18n.ts';
import { h } from '../ui/element.ts';
import { scriptAddress } from '../ui/markup.ts';

const NEAR = '800px 0px';
/** Sharp enough, and no page takes more than some ten megabytes. */
const DENSEST = 2;

/** The library is a file of its own for the browser, and so is the part that reads documents beside the window. */
async function reader() {
  const pdf = await import('pdfjs-dist');
  pdf.GlobalWorkerOptions.workerPort ??= new Worker(scriptAddress('./pdf-worker.js'), { type: 'module' });
  return pdf;
}

export class PdfView {
  readonly el = h('div', 'pdf-view');
  private task: PDFDocumentLoadingTask | null = null;
  private disposed = false;
  private readonly drawn = new Map<Element, HTMLCanvasElement>();
  private readonly near = new IntersectionObserver((seen) => this.seen(seen), { root: this.el, rootMargin: NEAR });
  private pages: PDFDocumentProxy | null = null;

  constructor(url: string) {
    this.el.tabIndex = 0;
    void this.open(url).catch((error: unknown) => {
      if (this.disposed) return;
      report(error);
      this.el.replaceChildren(h('p', 'pdf-failed', t('Não consegui abrir este PDF.')));
    });
  }

  private async open(url: string): Promise<void> {
    const pdf = await reader();
    if (this.disposed) return;
    this.task = pdf.getDocument({ url, enableXfa: false });
    const pages = await this.task.promise;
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
      if (isIntersecting && !this.drawn.has(target)) void this.draw(target as HTMLElement).catch(report);
      if (isIntersecting) continue;
      this.drawn.get(target)?.remove();
      this.drawn.delete(target);
    }
  }

  private async draw(place: HTMLElement): Promise<void> {
    const canvas = h('canvas');
    this.drawn.set(place, canvas);
    const page = await this.pages!.getPage(Number(place.dataset.page));
    if (this.disposed || this.drawn.get(place) !== canvas) return;
    const plain = page.getViewport({ scale: 1 });
    place.style.aspectRatio = `${plain.width} / ${plain.height}`;
    const density = Math.min(DENSEST, Math.max(1, devicePixelRatio) * 1.25);
    const viewport = page.getViewport({ scale: (place.clientWidth / plain.width) * density });
    canvas.width = Math.floor(viewport.width);
    canvas.height = Math.floor(viewport.height);
    await page.render({ canvas, viewport }).promise;
    if (this.drawn.get(place) === canvas) place.replaceChildren(canvas);
  }

  dispose(): void {
    this.disposed = true;
    this.near.disconnect();
    this.drawn.clear();
    this.el.remove();
    void this.task?.destroy().catch(report);
  }
}
