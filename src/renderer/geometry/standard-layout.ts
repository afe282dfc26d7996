// Where the cards of standard mode go: tiles that share the screen, placed near where the cards stood.
import type { Camera, Frame } from '../../shared/workspace.ts';
import { place } from './free-spot.ts';
import { groupStandard } from './group-standard.ts';
import { midX, unionAll } from './rects.ts';
import { limits, plan, type ScreenItem } from './screen-tiles.ts';

export interface StandardLayout {
  shown: Map<string, Frame>;
  zoom: number;
}

/** The tile of a lone card may shrink to find room beside the others, but stays readable. */
function placeAlone(item: ScreenItem, tile: Frame, area: Frame, others: readonly Frame[]): StandardLayout {
  const { minWidth, minHeight } = limits(item.kind);
  const floor = { w: Math.min(tile.w, minWidth), h: Math.min(tile.h, Math.max(minHeight, 0.6 * tile.h)) };
  const frame = place(tile, floor, item.frame, others);
  return { shown: new Map([[item.id, frame]]), zoom: Math.min(1, area.w / frame.w, area.h / frame.h) };
}

/** `area` is the reading area in screen pixels; `others` are the frames that must stay free. */
export function standardLayout(
  items: readonly ScreenItem[],
  lead: string | undefined,
  area: Frame,
  others: readonly Frame[],
  whole = true,
): StandardLayout {
  const tiles = plan(items, lead, area, whole);
  if (!tiles) {
    const shown = groupStandard(new Map(items.map((item) => [item.id, item.frame])), area);
    const box = unionAll([...shown.values()]);
    return { shown, zoom: box ? Math.min(1, area.w / box.w, area.h / box.h) : 1 };
  }
  const [only] = items;
  if (items.length === 1 && only && only.kind !== 'fixed') {
    return placeAlone(only, tiles.frames.get(only.id)!, area, others);
  }
  const home = unionAll(items.map((item) => item.frame))!;
  const block = place(tiles.size, tiles.size, home, others);
  const moved = ({ x, y, w, h }: Frame): Frame => ({ x: x + block.x, y: y + block.y, w, h });
  return { shown: new Map([...tiles.frames].map(([id, frame]) => [id, moved(frame)])), zoom: tiles.zoom };
}

/**
 * The view that shows `box` in the reading area: centred across; centred down when it fits, else from its top. The
 * result is the canvas point at the view's top-left corner.
 */
export function standardCamera(box: Frame, zoom: number, area: Frame): Camera {
  const spare = area.h - box.h * zoom;
  const top = area.y + Math.max(0, spare / 2);
  return { x: midX(box) - (area.x + area.w / 2) / zoom, y: box.y - top / zoom, zoom };
}
