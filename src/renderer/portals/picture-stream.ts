import { report } from '../../shared/report.ts';
import { h } from '../ui/element.ts';

/** Pictures asked for at the same time: one travels while the other is drawn. */
const IN_FLIGHT = 2;

/** Draws the pictures of a page. Asking for the next one tells that the last was drawn. */
export class PictureStream {
  readonly el = h('canvas', 'pt-picture');
  /** Gives the next picture, with the number of the last behind it. */
  address = '';
  drawn = 0;
  private readonly context = this.el.getContext('bitmaprenderer')!;
  private asking = 0;
  private latest = 0;
  private stopped = false;

  run(): void {
    while (this.asking < IN_FLIGHT && this.address && !this.stopped) {
      this.asking++;
      this.follow(this.address)
        .catch(report)
        .finally(() => this.asking--);
    }
  }

  stop(): void {
    this.stopped = true;
  }

  private async follow(address: string): Promise<void> {
    for (let last = 0; address === this.address && !this.stopped;) {
      const response = await fetch(`${address}${last}`);
      if (response.status !== 200) return; // out of view, or gone
      last = Number(response.headers.get('x-picture'));
      const picture = await createImageBitmap(await response.blob());
      if (last < this.latest || this.stopped) picture.close();
      else this.draw(picture, last);
    }
  }

  private draw(picture: ImageBitmap, number: number): void {
    const { el } = this;
    this.latest = number;
    if (el.width !== picture.width || el.height !== picture.height)
      Object.assign(el, { width: picture.width, height: picture.height });
    this.context.transferFromImageBitmap(picture);
    this.drawn++;
  }
}
