// The pictures of one guest on their way to its card. The card asks for the next one when it has drawn the last, so a busy
// window gets fewer of them, not later ones.
import type { GuestPicture, PageResponse } from '../../shell/index.ts';

const NOTHING: PageResponse = { status: 204 };

export class Pictures {
  private readonly ready: GuestPicture[] = [];
  private readonly waiting: ((response: PageResponse) => void)[] = [];
  private readonly shown = new Map<number, GuestPicture>();
  private last = 0;

  /** `drawn` is the picture that the card had asked for before, if any. */
  next(drawn: number): Promise<PageResponse> {
    this.shown.get(drawn)?.drawn(true);
    this.shown.delete(drawn);
    return new Promise((resolve) => {
      this.waiting.push(resolve);
      this.deliver();
    });
  }

  add(picture: GuestPicture): void {
    this.ready.push(picture);
    while (this.ready.length > 1) this.ready.shift()!.drawn(); // only the latest counts
    this.deliver();
  }

  /** The card is out of view: it stops asking until it is seen again. */
  pause(): void {
    for (const { drawn } of [...this.ready, ...this.shown.values()]) drawn();
    this.ready.length = 0;
    this.shown.clear();
    for (const answer of this.waiting.splice(0)) answer(NOTHING);
  }

  private deliver(): void {
    if (!this.waiting.length || !this.ready.length) return;
    const picture = this.ready.shift()!;
    const id = ++this.last;
    this.shown.set(id, picture);
    const headers = { 'content-type': 'image/jpeg', 'cache-control': 'no-store', 'x-picture': String(id) };
    this.waiting.shift()!({ status: 200, headers, body: Buffer.from(picture.data, 'base64') });
  }
}
