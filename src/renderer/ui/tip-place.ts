import type { Size } from './menu-place.ts';

export const TIP_GAP = 8; // between a control and its bubble
export const TIP_MARGIN = 8; // least distance from the window's left and right edges

/** What is this far from the mouse counts as another control, so that the bubble of a long row is where the person points. */
const NEAR = { x: 160, y: 40 };

export function partNear({ left, top, right, bottom }: DOMRect, x: number, y: number): DOMRect {
  const [from, above] = [Math.max(left, x - NEAR.x), Math.max(top, y - NEAR.y)];
  return new DOMRect(from, above, Math.min(right, x + NEAR.x) - from, Math.min(bottom, y + NEAR.y) - above);
}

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

/** Further away from the mouse nobody would see to what the bubble belongs. */
const FAR = 400;

/** Beside a row of a list, at its height, so that the rows around it can be read; null where there is no room. */
export function besideRow(
  { left, top, right, height }: DOMRect,
  mouseX: number,
  size: Size,
  bounds: Size,
): { x: number; y: number } | null {
  const [after, before] = [right + TIP_GAP, left - TIP_GAP - size.width];
  const fitsAfter = after + size.width <= bounds.width - TIP_MARGIN && after - mouseX <= FAR;
  const fitsBefore = before >= TIP_MARGIN && mouseX - left <= FAR;
  if (!fitsAfter && !fitsBefore) return null;
  const y = Math.min(top + (height - size.height) / 2, bounds.height - TIP_MARGIN - size.height);
  return { x: Math.round(fitsAfter ? after : before), y: Math.round(Math.max(TIP_MARGIN, y)) };
}

/** Above or below the submenu that a row has opened, whose entries are read next. */
export function bySubmenu(row: DOMRect, submenu: DOMRect, size: Size, bounds: Size): { x: number; y: number } {
  const left = submenu.left > row.left ? submenu.left : submenu.right - size.width;
  return tipOrigin(new DOMRect(left, submenu.top, size.width, submenu.height), size, bounds);
}
