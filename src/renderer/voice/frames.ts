import type { Frame } from '../../shared/frame.ts';

/** Where an element is in the window; null when nobody can see it. */
export function shownFrame(el: Element | null | undefined): Frame | null {
  if (!el?.checkVisibility()) return null;
  const { x, y, width: w, height: h } = el.getBoundingClientRect();
  return w > 0 && h > 0 ? { x, y, w, h } : null;
}
