// The pictures of one page. The browser sends no more than two that nobody has drawn yet, and forgets about what changes
// meanwhile. So when it may have left something out, it is asked once more for the page as it then is. These pictures are as
// sharp as the browser's own screen; a card that shows the page larger gets one sharp picture when the page rests.
import type { PortalView } from '../../shared/portal-bridge.ts';
import type { Session } from '../pipe.ts';

const QUALITY = 82;
const MOST_IN_FLIGHT = 2;
const SETTLED_MS = 120;
/** A page that has just come may have nothing to show yet, and then never says so. */
const PATIENCE_MS = 500;
const RESTS_MS = 250;
const SOME_FRAMES = 10;

export interface GuestPicture {
  /** JPEG, in base64. */
  data: string;
  /** The page waits with further pictures until enough were drawn. `seen`: the card shows it, and did not leave it out. */
  drawn(seen?: boolean): void;
}

/** `some`: enough for what shows only the edge of the page. */
export type Pace = 'all' | 'some' | 'none';

export class Screencast {
  private readonly session: Session;
  /** Pixels of the browser's screen for each pixel of the page. */
  private readonly ratio: number;
  private readonly picture: (picture: GuestPicture) => void;
  private view: PortalView | null = null;
  private pace: Pace = 'none';
  private taken: (() => void) | undefined;
  private isTaken = false;
  private measures = '';
  /** Pictures of an earlier one may still be on their way. */
  private series = 0;
  private inFlight = 0;
  private incomplete = false;
  /** The last one that the browser sent: the same one again is no news. */
  private latest = '';
  private isSharp = false;
  private next: NodeJS.Timeout | undefined;

  constructor(session: Session, ratio: number, picture: (picture: GuestPicture) => void) {
    this.session = session;
    this.ratio = ratio;
    this.picture = picture;
    session.on('Page.screencastFrame', ({ data, sessionId }) => {
      clearTimeout(this.next);
      const { series } = this;
      if (++this.inFlight >= MOST_IN_FLIGHT) this.incomplete = true;
      const drawn = (seen = false) => {
        this.inFlight--;
        if (seen && series === this.series && !this.isTaken) {
          this.isTaken = true;
          this.taken?.();
        }
        session.tell('Page.screencastFrameAck', { sessionId });
        this.settle();
      };
      if (data === this.latest) return drawn();
      this.latest = data;
      this.isSharp = false;
      if (this.pace === 'some') this.incomplete = true; // the last change may have been left out
      picture({ data, drawn });
    });
  }

  /** `taken`: the card has drawn the first of them. */
  show(view: PortalView, pace: Pace, taken?: () => void): void {
    const same = pace === this.pace && JSON.stringify([view.size, view.scale]) === this.measures;
    this.view = view;
    if (same) {
      if (this.isTaken) taken?.();
      else this.taken = taken;
      return;
    }
    this.measures = JSON.stringify([view.size, view.scale]);
    this.pace = pace;
    this.taken = taken;
    this.isTaken = false;
    this.series++;
    this.stop();
    if (pace === 'none') this.session.tell('Page.stopScreencast');
    this.renew();
  }

  /** Another page comes in the place of this one, or the same in another size: its first picture may be the old one's. */
  renew(): void {
    if (this.pace === 'none') return;
    this.latest = '';
    this.start();
    this.incomplete = true;
  }

  stop(): void {
    clearTimeout(this.next);
  }

  private settle(): void {
    const { view } = this;
    if (!view || this.pace === 'none') return;
    if (this.incomplete) this.again(SETTLED_MS);
    else if (!this.isSharp && view.scale > this.ratio) this.wait(RESTS_MS, () => void this.sharpen().catch(() => {}));
  }

  private again(wait: number): void {
    this.wait(wait, () => this.start());
  }

  private wait(ms: number, run: () => void): void {
    clearTimeout(this.next);
    this.next = setTimeout(run, ms);
  }

  private start(): void {
    const { size, scale } = this.view!;
    this.incomplete = false;
    this.session.tell('Page.stopScreencast'); // one that goes on may never hear that the page has another size
    this.session.tell('Page.startScreencast', {
      format: 'jpeg',
      quality: QUALITY,
      maxWidth: Math.round(size.w * scale),
      maxHeight: Math.round(size.h * scale),
      everyNthFrame: this.pace === 'all' ? 1 : SOME_FRAMES,
    });
    this.again(PATIENCE_MS);
  }

  /** The page learns nothing of it. */
  private async sharpen(): Promise<void> {
    const { session, latest, view } = this;
    const { w: width, h: height } = view!.size;
    const { pageX: x, pageY: y } = (await session.send('Page.getLayoutMetrics')).cssLayoutViewport;
    const clip = { x, y, width, height, scale: view!.scale / this.ratio };
    const { data } = await session.send('Page.captureScreenshot', { format: 'jpeg', quality: QUALITY, clip });
    if (view !== this.view || latest !== this.latest) return; // the page has gone on
    this.isSharp = true;
    this.picture({ data, drawn: () => {} });
  }
}
