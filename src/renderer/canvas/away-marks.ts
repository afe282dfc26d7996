import type { Camera, Size } from '../../shared/workspace.ts';
import { t } from '../i18n.ts';
import { h } from '../ui/element.ts';
import type { CardView } from './card.ts';

/** Marks the place on the canvas of a card that shows elsewhere: lifted over it, or docked at the window's edge. */
export class PlaceMark {
  readonly el: HTMLElement;
  private readonly title = h('span', 'ph-title');

  constructor(state: string, className = '') {
    this.el = h('div', `lift-placeholder ${className}`.trim());
    this.el.title = t('Dois cliques devolvem o nó ao canvas');
    this.el.append(this.title, h('span', 'ph-state', state));
  }

  show(card: CardView): void {
    const { x, y, w, h: height } = card.frame;
    Object.assign(this.el.style, { left: `${x}px`, top: `${y}px`, width: `${w}px`, height: `${height}px` });
    this.title.textContent = card.node.title || t('Sem título');
  }
}

/** Covers exactly the view, at screen size whatever the zoom, so that its blur has the same radius everywhere. */
export function layoutVeil(veil: HTMLElement, cam: Camera, size: Size): void {
  if (veil.hidden) return;
  Object.assign(veil.style, {
    left: `${-cam.x / cam.zoom}px`,
    top: `${-cam.y / cam.zoom}px`,
    width: `${size.w}px`,
    height: `${size.h}px`,
    transform: cam.zoom === 1 ? '' : `scale(${1 / cam.zoom})`,
  });
}
