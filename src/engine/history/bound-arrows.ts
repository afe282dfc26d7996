// The arrows of the board that were bound to closed cards. They stay where they are, and hold on to their cards again when
// those come back.

import { endsOf } from '../../shared/arrows.ts';
import { changeNode, type Draft } from '../../shared/draft.ts';
import { distance } from '../../shared/rects.ts';
import type { Node, Workspace } from '../../shared/workspace.ts';

const ENDS = ['start', 'end'] as const;

export const arrowsAt = ({ nodes }: Workspace, card: string): Node[] =>
  nodes.filter(({ drawing }) => ENDS.some((end) => drawing?.[end]?.node === card));

export function bindAgain(draft: Draft, cards: readonly { node: Node; arrows: readonly Node[] }[]): void {
  for (const { node, arrows } of cards) {
    for (const was of arrows) changeNode(draft, was.id, (now) => bound(now, was, node.id));
  }
}

/** An end that the person has moved or bound to something else stays there. */
function bound(now: Node, was: Node, card: string): Node {
  if (!now.drawing || !was.drawing) return now;
  const [before, drawing] = [was.drawing, now.drawing];
  const [old, present] = [endsOf(was.frame, before), endsOf(now.frame, drawing)];
  const free = ENDS.filter(
    (end, at) => before[end]?.node === card && drawing[end] === null && distance(old[at]!, present[at]!) < 1,
  );
  return { ...now, drawing: { ...drawing, ...Object.fromEntries(free.map((end) => [end, before[end]])) } };
}
