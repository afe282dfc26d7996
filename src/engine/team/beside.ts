// The cards that a Maestro makes: each beside its own and joined to it, in one step that the person can take back.
import { randomUUID } from 'node:crypto';
import { companionSize, groupMembers, islandRect, spotBeside, TILE_GAP } from '../../shared/beside.ts';
import { isFoldedAway, nodeOf, shownFrame } from '../../shared/folders.ts';
import type { Frame, Node, Workspace } from '../../shared/workspace.ts';
import { newCard, type Launch, type ViewState, type Workspaces } from '../workspaces/index.ts';

/** Without a window nobody knows how much room there is. */
const UNSEEN = { w: 640, h: 400 };

/**
 * Taken as rest arguments. A launch that is left out counts as an empty one.
 */
export type Made = [card: Pick<Node, 'kind' | 'title'> & Partial<Node>, launch?: Launch];

/** Answers the new card's id. */
export function addBeside(
  workspaces: Workspaces,
  { workspace, card }: { readonly workspace: string; readonly card: string },
  ...[made, launch = {}]: Made
): string {
  const { screen } = workspaces;
  let id = '';
  workspaces.step(workspace, 'create', (draft) => {
    const beside = nodeOf(draft, card)!;
    // The window's view counts only while it shows this very workspace. Otherwise the frames come
    // from the workspace itself and the size from UNSEEN.
    const frame = frameBeside(draft, beside, screen?.workspace === workspace ? screen : null);
    // `frame` and `group` stand behind the spread, so they win over what `made` may hold; the new
    // card joins its neighbour's group.
    id = newCard(draft, { ...made, frame, group: beside.group }, {});
    const kind = made.terminal ? 'agentLink' : 'context';
    draft.connections = [...draft.connections, { id: randomUUID(), from: card, to: id, kind }];
    return new Map([[id, launch]]);
  });
  return id;
}

function frameBeside(workspace: Workspace, beside: Node, screen: ViewState | null): Frame {
  // For a neighbour that is lifted or standard, the visible part of the canvas is left out of the
  // search.
  const isOnCanvas = screen && !screen.lifted.includes(beside.id) && !screen.standard.includes(beside.id);
  const frameOf = (id: string): Frame => screen?.resting?.[id] ?? shownFrame(workspace, id)!;
  const shown = workspace.nodes.filter(({ id }) => id !== beside.id && !isFoldedAway(workspace, id));
  // The neighbour's own group is no obstacle, since the new card goes into it; the other groups
  // are handed over as whole islands.
  const others = [...groupMembers(workspace)].filter(([group]) => group !== beside.group);
  return spotBeside(
    frameOf(beside.id),
    screen?.area ? companionSize(screen.area) : UNSEEN,
    shown.map(({ id }) => frameOf(id)),
    others.map(([, members]) => islandRect(members.map(frameOf))!),
    TILE_GAP * 2,
    isOnCanvas ? screen.visible : null,
  );
}
