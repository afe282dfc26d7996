import type { Size } from './menu-place.ts';

export const TIP_GAP = 8; // between a control and its bubble
export const TIP_MARGIN = 8; // least distance from the window's left and right edges

/** The bubble's top left corner: below a control of the upper half, above one of the lower half. */
export function tipOrigin(
  anchor: { left: number; top: number; width: number; height: number },
  size: Size,
  bounds: Size,
): { x: number; y: number } {
  const below = anchor.top + anchor.height / 2 < bounds.height / 2;
  const y = below ? anchor.top + anchor.height + TIP_GAP : anchor.top - TIP_GAP - size.height;
  const x = Math.round(anchor.left + anchor.width / 2 - size.width / 2);
  return { x: Math.max(TIP_MARGIN, Math.min(x, bounds.width - TIP_MARGIN - size.width)), y: Math.round(y) };
}
