// The pictures of one page. The browser sends no more than two that nobody has drawn yet, and forgets about what changes
// meanwhile. So when it may have left something out, it is asked once more for the page as it then is.
import type { PortalView } from '../../shared/portal-bridge.ts';
import type { Session } from '../pipe.ts';

const QUALITY = 82;
const MOST_IN_FLIGHT = 2;
const SETTLED_MS = 120;
/** A page that has just come may have nothing to show yet, and then never says so. */
const PATIENCE_MS = 500;

export interface GuestPicture {
  /** JPEG, in base64. */
  data: string;
  /** The page waits with further pictures until enough were drawn. */
  drawn(): void;
}

export class Screencast {
  private readonly session: Session;
  private view: PortalView | null = null;
  private inFlight = 0;
  private incomplete = false;
  private next: NodeJS.Timeout | undefined;

  constructor(session: Session, picture: (picture: GuestPicture) => void) {
    this.session = session;
    session.on('Page.screencastFrame', ({ data, sessionId }) => {
      clearTimeout(this.next);
      if (++this.inFlight >= MOST_IN_FLIGHT) this.incomplete = true;
      const drawn = () => {
        this.inFlight--;
        session.tell('Page.screencastFrameAck', { sessionId });
        if (this.incomplete && this.view?.shown) this.again(SETTLED_MS);
      };
      picture({ data, drawn });
    });
  }

  show(view: PortalView): void {
    this.view = view;
    this.stop();
    this.session.tell('Page.stopScreencast');
    if (view.shown) this.renew();
  }

  /** Another page comes in the place of this one, or the same in another size: its first picture may be the old one's. */
  renew(): void {
    if (!this.view?.shown) return;
    this.start();
    this.incomplete = true;
  }

  stop(): void {
    clearTimeout(this.next);
  }

  private again(wait: number): void {
    clearTimeout(this.next);
    this.next = setTimeout(() => this.start(), wait);
  }

  private start(): void {
    const { size, scale } = this.view!;
    this.incomplete = false;
    this.session.tell('Page.startScreencast', {
      format: 'jpeg',
      quality: QUALITY,
      maxWidth: Math.round(size.w * scale),
      maxHeight: Math.round(size.h * scale),
    });
    this.again(PATIENCE_MS);
  }
}
