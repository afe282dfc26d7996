import type { Frame } from '../../shared/workspace.ts';
import type { CardView } from '../cards/card.ts';
import { encloses, inset, intersects } from '../geometry/rects.ts';

/**
 * Cards far from the view are invisible and wait with their drawing: the browser goes through every visible one for each
 * frame of a camera move and each turn of the wheel. The view moves freely within the region around it before cards have
 * to be looked at again.
 */
export class NearView {
  private readonly cards: ReadonlyMap<string, CardView>;
  /** A card comes near. */
  private readonly appears: (card: CardView) => void;
  private readonly far = new WeakSet<CardView>();
  private region: Frame | null = null;

  constructor(cards: ReadonlyMap<string, CardView>, appears: (card: CardView) => void) {
    this.cards = cards;
    this.appears = appears;
  }

  has(card: CardView): boolean {
    return !this.far.has(card);
  }

  /** `view` is the part of the canvas on screen. */
  follow(view: Frame, atRest = false): void {
    if (!atRest && this.region && encloses(this.region, view)) return;
    this.region = inset(view, -view.w / 4, -view.h / 4);
    this.update();
  }

  /** Cards came, or moved. */
  update(): void {
    const { region, far } = this;
    if (!region) return;
    for (const card of this.cards.values()) {
      const isFar = !intersects(card.frame, region);
      if (isFar === far.has(card)) continue;
      card.el.classList.toggle('far', isFar);
      if (isFar) far.add(card);
      else {
        far.delete(card);
        this.appears(card);
      }
    }
  }
}
