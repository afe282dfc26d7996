import type { Frame, Size } from '../../shared/workspace.ts';
import { roundedToPoints, unionAll } from './rects.ts';

/** Scales frames up about their common top-left corner until they fill the area; never down. */
export function groupStandard(frames: ReadonlyMap<string, Frame>, area: Size): Map<string, Frame> {
  const box = unionAll([...frames.values()]);
  if (!box || !(box.w > 0 && box.h > 0)) return new Map(frames);
  const scale = Math.max(1, Math.min(area.w / box.w, area.h / box.h));
  const scaled = ({ x, y, w, h }: Frame): Frame =>
    roundedToPoints({
      x: box.x + (x - box.x) * scale,
      y: box.y + (y - box.y) * scale,
      w: w * scale,
      h: h * scale,
    });
  return new Map([...frames].map(([id, frame]) => [id, scaled(frame)]));
}
