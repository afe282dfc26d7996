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

/** What lifted and docked cards need of their board. */
export interface CardPile {
  readonly cards: ReadonlyMap<string, CardView>;
  /** Gives every card its depth. */
  restack(): void;
}

/**
 * The cards of a board that show elsewhere than in their place on the canvas: one lifted over it, with a veil over the
 * rest, and one docked at each edge of the window. This keeps who they are and marks their places.
 */
export class AwayCards {
  /** Marks the lifted card's place. */
  readonly mark = new PlaceMark(t('Elevado'));
  private readonly board: CardPile;

  liftedId: string | null = null;
  /** The lifted card is flying back to its place. */
  landing = false;
  readonly veil = h('div', 'lift-veil');
  readonly docked = new Map<DockSide, string>();
  private readonly dockMarks = new Map<string, PlaceMark>();

  constructor(board: CardPile) {
    this.board = board;
    this.veil.hidden = this.mark.el.hidden = true;
    this.veil.style.zIndex = String(Z_VEIL);
  }

  /** Brings the marks in line with the cards. */
  update(): void {
    this.markLifted();
    this.markDocks();
  }

  /** The card is gone. When another tab of its folder is open instead, that one stands where it stood. */
  forget({ id, lift }: CardView, heir?: CardView): void {
    const side = this.dockSide(id);
    const isLifted = this.liftedId === id;
    const next = (side ? heir?.node.dock?.side === side : isLifted && !this.landing) ? heir : undefined;
    next?.setLift(lift);
    if (side) this.clearDocked(side);
    if (side && next) this.setDocked(side, next.id);
    else if (next) this.setLifted(next.id);
    else if (isLifted) this.clearLift();
  }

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
    const card = this.board.cards.get(id);
    card?.el.classList.remove('docked-left', 'docked-right');
    card?.el.classList.add(`docked-${side}`);
    this.markDocks();
    this.board.restack();
  }

  clearDocked(side: DockSide): void {
    const id = this.docked.get(side);
    if (id === undefined) return;
    this.docked.delete(side);
    this.board.cards.get(id)?.el.classList.remove('docked-left', 'docked-right');
    this.dockMarks.get(id)?.el.remove();
    this.dockMarks.delete(id);
    this.board.restack();
  }

  private markDocks(): void {
    for (const id of this.docked.values()) {
      const card = this.board.cards.get(id);
      if (!card) continue;
      let mark = this.dockMarks.get(id);
      if (!mark) {
        mark = new PlaceMark(t('Acoplado'), 'dock-mark');
        mark.el.dataset.id = id;
        this.dockMarks.set(id, mark);
        this.mark.el.after(mark.el);
      }
      mark.show(card);
    }
  }

  setLifted(id: string): void {
    this.liftedId = id;
    this.landing = false;
    this.markLifted();
    this.mark.el.hidden = this.veil.hidden = false;
    requestAnimationFrame(() => {
      if (this.liftedId === id) this.veil.classList.add('shown'); // from the next frame on, so that it fades in
    });
    this.board.restack();
  }

  /** The card is going back; its place stays marked until it lands. */
  fadeVeil(): void {
    this.veil.classList.remove('shown');
  }

  clearLift(): void {
    this.liftedId = null;
    this.landing = false;
    this.fadeVeil();
    this.mark.el.hidden = this.veil.hidden = true;
    this.board.restack();
  }

  private markLifted(): void {
    const card = this.board.cards.get(this.liftedId ?? '');
    if (card) this.mark.show(card);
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
