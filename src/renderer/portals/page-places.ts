// Where pages stand in the window, while anything there moves. Nothing tells of every move, so each change of the window's
// elements begins a look at every frame, which ends when all pages have rested for a while.
import type { Disposer } from '../../shared/disposers.ts';
import type { PortalPlace } from '../../shared/portal-bridge.ts';
import type { Frame } from '../../shared/workspace.ts';
import { coversOf } from './covers.ts';

/** Longer than the canvas takes to settle on whole pixels. */
const RESTS_MS = 220;

interface Watched {
  tell(place: PortalPlace): void;
  place: PortalPlace;
  told: string;
  movedAt: number;
}

export class PagePlaces {
  private readonly pages = new Map<Element, Watched>();
  private readonly changes = new MutationObserver((changes) => {
    if (changes.some(({ target }) => this.concerns(target))) this.stir();
  });
  private readonly stirred = () => this.stir();
  private stirredAt = 0;
  private frame = 0;

  /** Tells at once, and whenever the place has changed. */
  watch(el: Element, tell: (place: PortalPlace) => void): Disposer {
    const place = { at: pixels(el.getBoundingClientRect()), rests: false, covers: [] };
    if (this.pages.size === 0) this.listen();
    this.pages.set(el, { tell, place, told: '', movedAt: performance.now() });
    this.stir();
    return () => {
      this.pages.delete(el);
      if (this.pages.size === 0) this.leave();
    };
  }

  private listen(): void {
    const attributeFilter = ['style', 'class', 'hidden', 'open'];
    this.changes.observe(document.body, { attributeFilter, childList: true, subtree: true });
    for (const type of EVENTS) window.addEventListener(type, this.stirred, true);
  }

  private leave(): void {
    this.changes.disconnect();
    for (const type of EVENTS) window.removeEventListener(type, this.stirred, true);
    cancelAnimationFrame(this.frame);
    this.frame = 0;
  }

  /** What changes inside of another card stays there. */
  private concerns(target: Node): boolean {
    const content = (target instanceof Element ? target : target.parentElement)?.closest('.card > .body > .content');
    return !content || [...this.pages.keys()].some((el) => content.contains(el) && !el.contains(target));
  }

  private stir(): void {
    this.stirredAt = performance.now();
    this.frame ||= requestAnimationFrame(() => this.look());
  }

  private look(): void {
    this.frame = 0;
    const now = performance.now();
    let goesOn = now - this.stirredAt < RESTS_MS;
    for (const [el, page] of this.pages) {
      const at = pixels(el.getBoundingClientRect());
      if (JSON.stringify(at) !== JSON.stringify(page.place.at)) page.movedAt = now;
      const rests = now - page.movedAt >= RESTS_MS;
      goesOn ||= !rests;
      page.place = {
        at,
        rests,
        covers: [...coversOf(el).map(pixels), ...hidden(at, pixels(el.parentElement!.getBoundingClientRect()))],
      };
      const told = JSON.stringify(page.place);
      if (told !== page.told) page.tell(page.place);
      page.told = told;
    }
    if (goesOn) this.frame ||= requestAnimationFrame(() => this.look());
  }
}

const EVENTS = ['resize', 'scroll', 'transitionrun', 'transitionend', 'animationstart', 'animationend'] as const;

/** The parts of a page that is larger than what it is seen through. */
function hidden({ x, y, w, h }: Frame, through: Frame): Frame[] {
  const [above, left] = [through.y - y, through.x - x];
  const [below, right] = [h - above - through.h, w - left - through.w];
  return [
    { x, y, w, h: above },
    { x, y: y + h - below, w, h: below },
    { x, y, w: left, h },
    { x: x + w - right, y, w: right, h },
  ].filter((part) => part.w > 0 && part.h > 0);
}

function pixels({ left, top, right, bottom }: DOMRect): Frame {
  const ratio = devicePixelRatio;
  const [x, y] = [Math.round(left * ratio), Math.round(top * ratio)];
  return { x, y, w: Math.round(right * ratio) - x, h: Math.round(bottom * ratio) - y };
}

export const pagePlaces = new PagePlaces();
