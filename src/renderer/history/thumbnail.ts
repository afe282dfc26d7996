import type { Node } from '../../shared/workspace.ts';
import { h } from '../ui/element.ts';
import { framesPicture } from '../ui/frames-picture.ts';

/** How a canvas looked: the frames of everything on it. */
export function thumbnail(nodes: readonly Node[]): HTMLElement {
  const el = h('div', 'thumbnail');
  const picture = framesPicture(nodes, { width: 330, height: 190, around: 40 });
  if (picture) el.append(picture.el);
  return el;
}
