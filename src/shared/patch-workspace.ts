/*
 * Lays a patch over a draft of the old workspace, nodes first, so that the later steps get a draft
 * whose nodes are already settled. Where the patch is silent about connections, groups, folders or
 * tabs, the old ones stay and are only pruned after nodes have changed or gone.
 */
import type { Patch } from './answers.ts';
import { draftOf } from './draft.ts';
import { dropGroupNames, pruneFolders, setFolders } from './folders.ts';
import { pruneTabs } from './tabs.ts';
import type { Workspace } from './workspace.ts';

/** The workspace after the engine's change. What the patch leaves out is unchanged, but for what leant on removed nodes. */
export function patchWorkspace(workspace: Workspace, patch: Patch): Workspace {
  const draft = draftOf(workspace);
  const changed = new Map(patch.nodes.map((node) => [node.id, node]));
  const removed = new Set(patch.removed);
  draft.nodes = workspace.nodes.flatMap((node) => {
    if (removed.has(node.id)) return [];
    const next = changed.get(node.id) ?? node;
    // What stays in the map after this pass is new; without the delete, a replaced node would be
    // appended again below.
    changed.delete(node.id);
    return next;
  });
  for (const node of changed.values()) if (!removed.has(node.id)) draft.nodes.push(node);

  if (patch.connections) draft.connections = patch.connections;
  else if (removed.size > 0) {
    draft.connections = draft.connections.filter(({ from, to }) => !removed.has(from) && !removed.has(to));
  }
  if (patch.groups) draft.groups = patch.groups;
  else if (removed.size > 0 || patch.nodes.length > 0) dropGroupNames(draft);
  if (patch.folders) setFolders(draft, patch.folders);
  else if (removed.size > 0) pruneFolders(draft);
  if (patch.view === 'tabs') draft.view = 'tabs';
  else if (patch.view === 'canvas') delete draft.view;
  if (patch.tabs) draft.tabs = patch.tabs;
  else if (patch.tabs === null) delete draft.tabs;
  else if (removed.size > 0) pruneTabs(draft);
  // An empty list is truthy but has no length, so it deletes the order, while an absent one keeps
  // it.
  if (patch.groupOrder?.length) draft.groupOrder = patch.groupOrder;
  else if (patch.groupOrder) delete draft.groupOrder;
  return draft;
}
