// A whole group around an agent or a page is laid out as a workbench: one card large, the others around it.

import type { Frame, Node } from '../../../shared/workspace.ts';
import { isAttachment, screenKind, workbenchRole } from '../../geometry/card-reading.ts';
import { minCards, workbenchTable, type Link, type WorkbenchTable } from '../../geometry/workbench.ts';
import type { Board } from '../board.ts';
import { nodeOn, otherFrames, wholeGroup } from './standard-cards.ts';

/**
 * True only for a complete group of at least `minCards` cards with an agent or surface among them.
 * An id without a node counts as 'shelf', so it can never qualify the group by itself.
 */
export function wantsWorkbench(board: Board, cards: readonly string[]): boolean {
  if (cards.length < minCards || wholeGroup(board, cards) === null) return false;
  return cards.some((id) => {
    const node = nodeOn(board, id);
    const role = node ? workbenchRole(node) : 'shelf';
    return role === 'agent' || role === 'surface';
  });
}

/** `before` has the frame of each node. */
export function workbenchOf(
  board: Board,
  nodes: readonly Node[],
  before: ReadonlyMap<string, Frame>,
  lead: string | null,
  area: Frame,
): WorkbenchTable | undefined {
  // Latest use first, limited to the nodes being laid out: use times a=5 and b=9 give [b, a]. A
  // card that has no use time is simply left out.
  const recent = [...board.usedAt]
    .filter(([id]) => before.has(id))
    .sort(([, a], [, b]) => b - a)
    .map(([id]) => id);
  const pinned = nodes.find((node) => node.kind === 'terminal' && node.pinned)?.id;
  const links = board.store.view.connections
    .filter(({ from, to }) => before.has(from) && before.has(to))
    .map(({ from, to }): Link => [from, to]);
  const members = nodes.map((node) => {
    const kind = screenKind(node);
    return {
      id: node.id,
      kind,
      role: workbenchRole(node),
      frame: before.get(node.id)!,
      panel: kind === 'panel',
      attachment: isAttachment(node),
    };
  });
  const others = otherFrames(board, before);
  // The most recently used card is passed ahead of the pinned terminal, which counts only when
  // none of these nodes has a recorded use. A null `lead` becomes undefined, leaving the main card
  // to `workbenchTable`.
  return workbenchTable(members, links, lead ?? undefined, recent[0] ?? pinned, recent, area, others);
}
