import { inset } from '../../shared/rects.ts';
import type { SavedGroup } from '../../shared/saved-groups.ts';
import { h } from '../ui/element.ts';
import { framesPicture } from '../ui/frames-picture.ts';

const HEIGHT = 120;
/** From the cards to the group's outline, and from there to the edge. */
const OUTLINE = 7;
const EDGE = 9;

/** How the group stood on its canvas. */
export function groupPicture({ nodes }: SavedGroup, width: number): HTMLElement {
  const el = h('div', 'saved-picture');
  const picture = framesPicture(nodes, { width, height: HEIGHT, margin: OUTLINE + EDGE });
  if (!picture) return el;
  picture.rect(inset(picture.box, -OUTLINE, -OUTLINE), 8).classList.add('outline');
  el.append(picture.el);
  return el;
}
