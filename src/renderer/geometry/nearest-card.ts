import type { Direction } from '../../shared/keymap.ts';
import type { Frame } from '../../shared/workspace.ts';
import { maxX, maxY, midX, midY } from './rects.ts';

/** The free space between two extents; 0 where they touch or overlap. */
const between = (from1: number, to1: number, from2: number, to2: number): number =>
  Math.max(0, Math.max(from1, from2) - Math.min(to1, to2));

/**
 * The card to go to from a frame. Outside the frame's own band a card must lie within 45° of the direction, and every
 * step aside counts double.
 */
export function nearest(
  from: Frame,
  direction: Direction,
  cards: readonly { id: string; frame: Frame }[],
): string | undefined {
  const sideways = direction === 'left' || direction === 'right';
  const sign = direction === 'right' || direction === 'down' ? 1 : -1;
  let best: { id: string; score: number } | undefined;
  for (const { id, frame } of cards) {
    const dx = midX(frame) - midX(from);
    const dy = midY(frame) - midY(from);
    const along = sign * (sideways ? dx : dy);
    const across = Math.abs(sideways ? dy : dx);
    const gap = sideways
      ? between(from.y, maxY(from), frame.y, maxY(frame))
      : between(from.x, maxX(from), frame.x, maxX(frame));
    if (along <= 1 || (gap > 0 && along < across)) continue;
    const score = along + 2 * gap;
    if (!best || score < best.score) best = { id, score };
  }
  return best?.id;
}
