// Shows one page by its own window as long as its card rests, and by pictures while the card moves or lies under much of
// the app. Either takes over only when it shows the page as it is now.
//
//   asleep → (seen, or used by an agent) → pictures → (rests in the open, the page is drawn in this size) → window
//                     pictures ← (the card has drawn the first one) ← window, which follows the card until then
//
// An enlarged page stays with its pictures: in a window larger than itself, the browser would scroll it away under whoever
// selects text with the mouse.
import type { PortalView } from '../../shared/portal-bridge.ts';
import type { Frame, Size } from '../../shared/frame.ts';
import type { Session } from '../pipe.ts';
import type { LaidWindow } from './laid-windows.ts';
import type { Screencast } from './screencast.ts';

/** A page that is covered further is better shown whole by its pictures. */
const MOST_COVERED = 0.5;
/** Around what covers the page, for its shadow. */
const SHADOW = 16;
/** Either window needs a moment until it shows what it has drawn. */
const SHOWS_MS = 60;
/** The browser's own question goes slowly. */
const FADES_MS = 400;
/** A page that asks as soon as it comes gives no picture until it is answered. */
const DRAWS_MS = 500;

/** Until the page has drawn, unless it is too busy for that. */
export const TWO_FRAMES = `new Promise((done) => {
  setTimeout(done, 300);
  requestAnimationFrame(() => requestAnimationFrame(done));
})`;

export interface LaidPageParts {
  session: Session;
  window: LaidWindow;
  /** What the browser draws around this page, in pixels of the screen. */
  bars: Size;
  pictures: Screencast;
  /** How long the page stays awake after an agent has used it, in milliseconds. */
  linger: number;
  /** How many pixels of the screen a pixel of the page takes when it is not enlarged. */
  ratio: number;
  /** Gives the page the view's size, in a window of that size times the scale. False: it has it already. */
  resize(view: PortalView, scale: number): boolean;
}

export class LaidPage {
  private readonly parts: LaidPageParts;
  private view: PortalView | null = null;
  private lies = false;
  private isAwake: boolean | undefined;
  private isAsking = false;
  private answered: NodeJS.Timeout | undefined;
  private usedAt = 0;
  private later: NodeJS.Timeout | undefined;
  private leaving: NodeJS.Timeout | undefined;
  private left: (() => void) | undefined;

  constructor(parts: LaidPageParts) {
    this.parts = parts;
  }

  /** Pop-ups may share the window with the page that opened them: it belongs to the one that is seen. */
  private get isInFront(): boolean {
    return this.parts.window.front === this;
  }

  show(view: PortalView): void {
    const { pictures, window } = this.parts;
    const { place, shown } = view;
    this.view = view;
    if (shown) window.front = this;
    else window.front ??= this; // nobody has seen it yet: an agent opened it
    clearTimeout(this.later);
    if (!shown || !place) {
      this.stay();
      this.lies = false;
      pictures.show(view, 'none');
      if (this.isInFront) window.hide();
      return this.rest();
    }
    this.wake();
    if (place.rests && !this.isAsking)
      void this.lay(view).catch(() => {}); // it has gone
    else this.leave(view);
  }

  /** The page waits for an answer. Its card asks for it, but the browser also draws the question into the window. */
  ask(isAsking: boolean): void {
    clearTimeout(this.answered);
    const follow = () => {
      this.isAsking = isAsking;
      if (this.view) this.show(this.view);
    };
    if (isAsking) follow();
    this.answered = isAsking ? setTimeout(() => this.gone(), DRAWS_MS) : setTimeout(follow, FADES_MS);
  }

  /** A sleeping page answers scripts, but takes no mouse and draws nothing. */
  use(): void {
    this.usedAt = Date.now();
    if (this.view?.shown && this.view.place) return;
    if (!this.isAwake && this.isInFront) this.parts.window.hide();
    this.wake();
    this.rest();
  }

  stop(): void {
    this.stay();
    clearTimeout(this.later);
    clearTimeout(this.answered);
  }

  private wake(): void {
    if (this.isAwake !== true) this.keepAwake(true);
  }

  private rest(): void {
    clearTimeout(this.later);
    const wait = this.usedAt + this.parts.linger - Date.now();
    if (wait > 0) this.later = setTimeout(() => this.rest(), wait);
    else {
      if (this.isInFront) this.parts.window.sleep();
      this.keepAwake(false);
    }
  }

  /** A page that believes to have the keyboard also believes to be seen. */
  private keepAwake(enabled: boolean): void {
    this.isAwake = enabled;
    this.parts.session.tell('Emulation.setFocusEmulationEnabled', { enabled });
  }

  /** Pictures take over. Until the card shows the first one, the window goes along with it. */
  private leave(view: PortalView, left?: () => void): void {
    this.left = left;
    const { pictures, window } = this.parts;
    const { at, covers } = view.place!;
    if (this.lies) window.show(at, covers);
    pictures.show(view, 'all', () => (this.leaving ??= setTimeout(() => this.gone(), SHOWS_MS)));
  }

  private gone(): void {
    this.stay();
    this.lies = false;
    if (this.isInFront) this.parts.window.hide();
    this.left?.();
  }

  private stay(): void {
    clearTimeout(this.leaving);
    this.leaving = undefined;
  }

  /**
   * The window in the size of the view, and the page with it. Pictures show the card until that is drawn, and go on where
   * the window cannot show the page; they are as sharp as it.
   */
  private async lay(view: PortalView): Promise<void> {
    const { bars, pictures, ratio, resize, session, window } = this.parts;
    const { size, place } = view;
    const scale = Math.min(view.scale, ratio);
    const whole = { w: Math.round(size.w * scale), h: Math.round(size.h * scale) };
    const isPast = () => this.view !== view || this.isAsking;
    const isFitting = window.fits(whole, bars);
    if (this.lies && !isFitting) await new Promise<void>((left) => this.leave(view, left));
    if (isPast()) return;
    const resized = resize(view, scale);
    if (resized || !isFitting) {
      window.hide();
      window.fit(whole, bars);
      pictures.show(view, 'all');
      await session.send('Runtime.evaluate', { expression: TWO_FRAMES, awaitPromise: true });
      if (isPast()) return;
      pictures.renew(); // the last one may still have the old size
    }
    const { at, covers } = place!;
    if (view.scale > scale || covered(at, covers) > MOST_COVERED) return this.leave(view);
    this.stay();
    this.lies = true;
    window.show(at, covers);
    this.later = setTimeout(() => {
      if (covers.length === 0) return pictures.show(view, 'none');
      pictures.show(view, 'some', () => window.show(at, covers.map(withShadow)));
    }, SHOWS_MS);
  }
}

/** What lies over the page casts its shadow on a picture of it. */
const withShadow = ({ x, y, w, h }: Frame): Frame => {
  return { x: x - SHADOW, y: y - SHADOW, w: w + 2 * SHADOW, h: h + 2 * SHADOW };
};

/** How much of the area. What covers it may overlap, as the parts of one card do. */
function covered({ x, y, w, h }: Frame, covers: readonly Frame[]): number {
  const within = (value: number, from: number, size: number) => Math.max(from, Math.min(from + size, value));
  const [across, down] = [
    [x, x + w, ...covers.flatMap((cover) => [cover.x, cover.x + cover.w])].map((value) => within(value, x, w)),
    [y, y + h, ...covers.flatMap((cover) => [cover.y, cover.y + cover.h])].map((value) => within(value, y, h)),
  ].map((edges) => edges.toSorted((one, other) => one - other)) as [number[], number[]];
  let area = 0;
  for (let column = 1; column < across.length; column++) {
    for (let row = 1; row < down.length; row++) {
      const [left, top] = [across[column - 1]!, down[row - 1]!];
      const isCovered = covers.some(
        (cover) => left >= cover.x && left < cover.x + cover.w && top >= cover.y && top < cover.y + cover.h,
      );
      if (isCovered) area += (across[column]! - left) * (down[row]! - top);
    }
  }
  return area / (w * h);
}
