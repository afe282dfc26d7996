import type { Camera, Point } from '../../../shared/workspace.ts';
import { svgElement } from '../../cards/card-outline.ts';
import { toScreen } from '../../geometry/camera.ts';
import { placeAt } from '../../ui/element.ts';

// The dashed rectangle that the person draws: to choose cards, or to make one.

export interface MarqueeBox {
  x: number;
  y: number;
  w: number;
  h: number;
  /** The width of its stroke, which lies wholly inside the box. */
  line: number;
  dash: [number, number];
}

/** In window pixels, on whole device pixels. The line follows the zoom but stays one device pixel thick. */
export function marqueeBox(a: Point, b: Point, zoom: number, dpr: number): MarqueeBox {
  const ratio = dpr > 0 ? dpr : 1;
  const snap = (value: number) => Math.round(value * ratio) / ratio;
  const x = snap(Math.min(a.x, b.x));
  const y = snap(Math.min(a.y, b.y));
  return {
    x,
    y,
    w: snap(Math.max(a.x, b.x)) - x,
    h: snap(Math.max(a.y, b.y)) - y,
    line: Math.max(1, Math.round(zoom * ratio)) / ratio,
    dash: [4 * zoom, 3 * zoom],
  };
}

/** Between two canvas points. */
export function paintMarquee(el: HTMLElement, cam: Camera, start: Point, end: Point): void {
  const a = toScreen(cam, start.x, start.y);
  const b = toScreen(cam, end.x, end.y);
  const { x, y, w, h, line, dash } = marqueeBox(a, b, cam.zoom, window.devicePixelRatio || 1);
  if (!(el.firstElementChild instanceof SVGSVGElement)) {
    const svg = svgElement('svg');
    svg.append(svgElement('rect'));
    el.replaceChildren(svg);
  }
  const svg = el.firstElementChild as SVGSVGElement;
  const rect = svg.firstElementChild as SVGRectElement;
  placeAt(el, { x, y, w, h });
  const set = (target: Element, values: Record<string, number | string>) => {
    for (const [name, value] of Object.entries(values)) target.setAttribute(name, String(value));
  };
  set(svg, { width: w, height: h });
  const inside = { width: Math.max(0, w - line), height: Math.max(0, h - line) };
  set(rect, { x: line / 2, y: line / 2, ...inside, 'stroke-width': line, 'stroke-dasharray': dash.join(' ') });
  el.dataset.line = String(line);
  el.hidden = false;
}

export function hideMarquee(el: HTMLElement): void {
  el.hidden = true;
}
