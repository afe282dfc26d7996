/*
 * Picks a neighbouring pane by comparing the middles of frames, without knowing how the split is
 * nested.
 */
import type { Frame } from '../../shared/frame.ts';
import { midX, midY } from '../../shared/rects.ts';

export type PaneDirection = 'left' | 'right' | 'up' | 'down';

/** The nearest pane that lies that way; what lies askew counts as farther. */
export function paneTowards(frames: ReadonlyMap<string, Frame>, from: string, direction: PaneDirection): string | null {
  const start = frames.get(from);
  if (!start) return null;
  const across = direction === 'left' || direction === 'right';
  const sign = direction === 'left' || direction === 'up' ? -1 : 1;
  let best: string | null = null;
  let least = Infinity;
  for (const [card, frame] of frames) {
    const dx = midX(frame) - midX(start);
    const dy = midY(frame) - midY(start);
    const ahead = sign * (across ? dx : dy);
    // Sideways distance counts double. In the test's layout, up from `below` gives `above` 303 +
    // 0, and `big` 151.5 + 2 × 506 = 1163.5, so `above` wins.
    const score = ahead + 2 * Math.abs(across ? dy : dx);
    // With `>=`, a tie keeps the earlier pane in the map's order.
    if (card === from || ahead <= 1 || score >= least) continue;
    [best, least] = [card, score];
  }
  return best;
}
