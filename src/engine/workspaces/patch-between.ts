import type { Patch } from '../../shared/answers.ts';
import type { Node, Workspace } from '../../shared/workspace.ts';

/** What one state of a workspace has beside the one before. Equal records are the same record: no content is compared. */
export function patchBetween(before: Workspace, after: Workspace, rev: number): Patch {
  const held = new Map(before.nodes.map((node) => [node.id, node]));
  const nodes: Node[] = [];
  for (const node of after.nodes) {
    if (held.get(node.id) !== node) nodes.push(node);
    held.delete(node.id);
  }
  const removed = [...held.keys()];
  const tabs = after.tabs !== before.tabs || (after.tabs && removed.length > 0); // else the window forgets their places
  return {
    id: after.id,
    rev,
    nodes,
    removed,
    ...(after.connections !== before.connections && { connections: after.connections }),
    ...(after.groups !== before.groups && { groups: after.groups }),
    ...(after.folders !== before.folders && { folders: after.folders ?? {} }),
    ...(after.view !== before.view && { view: after.view ?? 'canvas' }),
    ...(tabs && { tabs: after.tabs ?? null }),
    ...(after.groupOrder !== before.groupOrder && { groupOrder: after.groupOrder ?? [] }),
  };
}
