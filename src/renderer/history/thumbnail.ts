import { unionAll } from '../../shared/rects.ts';
import type { Node } from '../../shared/workspace.ts';
import { h } from '../ui/element.ts';

const WIDTH = 330;
const HEIGHT = 190;
const MARGIN = 40;

const SVG = 'http://www.w3.org/2000/svg';

function shape(name: string, attributes: Readonly<Record<string, string | number>>): SVGElement {
  const el = document.createElementNS(SVG, name);
  for (const [key, value] of Object.entries(attributes)) el.setAttribute(key, String(value));
  return el;
}

/** How a canvas looked: the frames of everything on it. */
export function thumbnail(nodes: readonly Node[]): HTMLElement {
  const el = h('div', 'thumbnail');
  const box = unionAll(nodes.map((node) => node.frame));
  if (!box) return el;
  const [w, height] = [box.w + 2 * MARGIN, box.h + 2 * MARGIN];
  const scale = Math.min(WIDTH / w, HEIGHT / height);
  const left = (WIDTH - w * scale) / 2 + (MARGIN - box.x) * scale;
  const top = (HEIGHT - height * scale) / 2 + (MARGIN - box.y) * scale;
  const drawing = shape('svg', {
    width: WIDTH,
    height: HEIGHT,
    viewBox: `0 0 ${WIDTH} ${HEIGHT}`,
    'aria-hidden': 'true',
  });
  for (const { frame, kind } of nodes) {
    const rect = shape('rect', {
      x: (left + frame.x * scale).toFixed(1),
      y: (top + frame.y * scale).toFixed(1),
      width: (frame.w * scale).toFixed(1),
      height: (frame.h * scale).toFixed(1),
      rx: 4,
    });
    if (kind === 'note') rect.classList.add('note');
    drawing.append(rect);
  }
  el.append(drawing);
  return el;
}
