export interface Size {
  width: number;
  height: number;
}

/** A rectangle of the window, such as an element's box, or a point. */
export type MenuAnchor = { left: number; top: number; right: number; bottom: number } | { x: number; y: number };

const EDGE = 8; // least distance from the window's edges
const GAP = 6; // between a control and the menu below or above it
const BESIDE = 4; // between an item and its submenu
const LIFT = 5; // puts a submenu's first item beside the item that opened it

/** Where a menu's top left corner goes: below its anchor, or wherever there is room. */
export function menuOrigin(
  { at, side, align }: { at: MenuAnchor; side?: boolean | undefined; align?: 'right' | undefined },
  { width: w, height: h }: Size,
  { width: W, height: H }: Size,
): { x: number; y: number } {
  let x: number;
  let y: number;
  if (!('left' in at)) {
    x = at.x;
    y = at.y + h > H - EDGE ? at.y - h : at.y;
  } else if (side) {
    x = at.right + BESIDE + w > W - EDGE ? at.left - w - BESIDE : at.right + BESIDE;
    y = Math.min(at.top - LIFT, H - h - EDGE);
  } else {
    x = align === 'right' ? at.right - w : at.left;
    y = at.bottom + GAP + h > H - EDGE ? at.top - h - GAP : at.bottom + GAP;
  }
  return { x: Math.max(EDGE, Math.min(x, W - w - EDGE)), y: Math.max(EDGE, y) };
}
