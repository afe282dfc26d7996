import { relayoutArrows } from './arrows.ts';
import type { Draft } from './draft.ts';
import { dropGroupNames, keepDocked, pruneFolders } from './folders.ts';
import { pruneTabs } from './tabs.ts';

/** Takes nodes out, with everything that leans on them. */
export function removeNodes(draft: Draft, ids: ReadonlySet<string>): void {
  keepDocked(draft, ids);
  draft.nodes = draft.nodes.filter((node) => !ids.has(node.id));
  if (draft.connections.some((cable) => ids.has(cable.from) || ids.has(cable.to))) {
    draft.connections = draft.connections.filter((cable) => !ids.has(cable.from) && !ids.has(cable.to));
  }
  dropGroupNames(draft);
  pruneFolders(draft);
  pruneTabs(draft);
  relayoutArrows(draft);
}
