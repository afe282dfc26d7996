import type { Camera, Size } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import type { CardView } from '../cards/card.ts';
import { h, placeAt } from '../ui/element.ts';
import type { DockSide } from './reading/focus-geometry.ts';

const Z_VEIL = 2_000_000;
export const Z_LIFTED = 3_000_000;

/** Marks the place on the canvas of a card that shows elsewhere: lifted over it, or docked at the window's edge. */
class PlaceMark {
  readonly el: HTMLElement;
  private readonly title = h('span', 'ph-title');

  constructor(state: string, className = '') {
    this.el = h('div', `lift-placeholder ${className}`.trim());
    this.el.title = t('Dois cliques devolvem o nó ao canvas');
    this.el.append(this.title, h('span', 'ph-state', state));
  }

  show(card: CardView): void {
    placeAt(this.el, card.frame);
    this.title.textContent = card.node.title || t('Sem título');
  }
}

/**
 * The cards of a board that show elsewhere than in their place on the canvas: one lifted over it, with a veil over the
 * rest, and one docked at each edge of the window. This keeps who they are and marks their places.
 */
export abstract class AwayCards {
  abstract readonly cards: ReadonlyMap<string, CardView>;

  liftedId: string | null = null;
  /** The lifted card is flying back to its place. */
  landing = false;
  readonly veil = h('div', 'lift-veil');
  readonly docked = new Map<DockSide, string>();
  protected readonly placeholder = new PlaceMark(t('Elevado'));
  private readonly dockMarks = new Map<string, PlaceMark>();

  constructor() {
    this.veil.hidden = this.placeholder.el.hidden = true;
    this.veil.style.zIndex = String(Z_VEIL);
  }

  /** Gives every card its depth. */
  abstract restack(): void;

  isAway(id: string): boolean {
    return id === this.liftedId || this.dockSide(id) !== null;
  }

  dockSide(id: string): DockSide | null {
    for (const [side, card] of this.docked) if (card === id) return side;
    return null;
  }

  /** The side is free: whoever docks a card puts the one that stood there back first. */
  setDocked(side: DockSide, id: string): void {
    const other = this.dockSide(id);
    if (other && other !== side) this.clearDocked(other);
    this.docked.set(side, id);
    const card = this.cards.get(id);
    card?.el.classList.remove('docked-left', 'docked-right');
    card?.el.classList.add(`docked-${side}`);
    this.markDocks();
    this.restack();
  }

  clearDocked(side: DockSide): void {
    const id = this.docked.get(side);
    if (id === undefined) return;
    this.docked.delete(side);
    this.cards.get(id)?.el.classList.remove('docked-left', 'docked-right');
    this.dockMarks.get(id)?.el.remove();
    this.dockMarks.delete(id);
    this.restack();
  }

  protected markDocks(): void {
    for (const id of this.docked.values()) {
      const card = this.cards.get(id);
      if (!card) continue;
      let mark = this.dockMarks.get(id);
      if (!mark) {
        mark = new PlaceMark(t('Acoplado'), 'dock-mark');
        mark.el.dataset.id = id;
        this.dockMarks.set(id, mark);
        this.placeholder.el.after(mark.el);
      }
      mark.show(card);
    }
  }

  setLifted(id: string): void {
    this.liftedId = id;
    this.landing = false;
    this.markPlaceholder();
    this.placeholder.el.hidden = this.veil.hidden = false;
    requestAnimationFrame(() => {
      if (this.liftedId === id) this.veil.classList.add('shown'); // from the next frame on, so that it fades in
    });
    this.restack();
  }

  /** The card is going back; its place stays marked until it lands. */
  fadeVeil(): void {
    this.veil.classList.remove('shown');
  }

  clearLift(): void {
    this.liftedId = null;
    this.landing = false;
    this.fadeVeil();
    this.placeholder.el.hidden = this.veil.hidden = true;
    this.restack();
  }

  protected markPlaceholder(): void {
    const card = this.cards.get(this.liftedId ?? '');
    if (card) this.placeholder.show(card);
  }

  /** Covers exactly the view, at screen size whatever the zoom, so that its blur has the same radius everywhere. */
  layoutVeil(cam: Camera, size: Size): void {
    if (this.veil.hidden) return;
    Object.assign(this.veil.style, {
      left: `${-cam.x / cam.zoom}px`,
      top: `${-cam.y / cam.zoom}px`,
      width: `${size.w}px`,
      height: `${size.h}px`,
      transform: cam.zoom === 1 ? '' : `scale(${1 / cam.zoom})`,
    });
  }
}
