import type { Frame } from '../../shared/workspace.ts';
import { encloses, inset, intersects, maxX } from '../geometry/rects.ts';

const WIDTH = 380;
const GAP = 20;
const MOST_STEPS = 50;

export interface Placement {
  readonly tree: Frame;
  /** The terminal gives up its right side. */
  readonly terminal?: Frame;
}

export const rightOf = ({ x, y, w, h }: Frame): Frame => ({ x: x + w + GAP, y, w: WIDTH, h });

/** Where a tree goes beside a terminal. `visible` is the part of the canvas in view. */
export function placeBeside(terminal: Frame, others: readonly Frame[], visible: Frame): Placement {
  const free = (frame: Frame) => !others.some((other) => intersects(inset(frame, -GAP / 2, -GAP / 2), other));
  const right = rightOf(terminal);
  if (free(right) && encloses(visible, right)) return { tree: right };

  const { x, y, w, h } = terminal;
  if (w >= 2 * WIDTH + GAP && w >= 0.6 * visible.w) {
    const narrow = { ...terminal, w: Math.round((w - WIDTH - GAP) / 20) * 20 };
    const start = maxX(narrow) + GAP;
    return { terminal: narrow, tree: { x: start, y, w: x + w - start, h } };
  }

  let tree = right;
  for (let step = 0; step < MOST_STEPS && !free(tree); step++) tree = { ...tree, x: tree.x + WIDTH + GAP };
  return { tree };
}
