import { folderShownBy, isFoldedAway, tabs } from '../../shared/folders.ts';
import type { Node, Workspace } from '../../shared/workspace.ts';
import type { CardSignal } from '../cards/card-signal.ts';
import type { FolderInfo, FolderTab } from '../cards/folder-tabs.ts';
import { CHAT_ICON } from '../cards/kinds.ts';
import { tabIcon } from '../cards/tab-icon.ts';

/**
 * The nodes that have a card. A folder's open card stands at the folder's frame, as high as the highest of its tabs, so
 * that opening another tab never sinks the folder. `extras` are closed tabs that are panes of tabs mode.
 */
export function shownNodes(view: Workspace, extras: ReadonlySet<string>): readonly Node[] {
  const { folders, nodes } = view;
  if (!folders) return nodes;
  const depth = new Map(nodes.map((node) => [node.id, node.z]));
  return nodes.flatMap((node) => {
    if (extras.has(node.id)) return [node];
    if (isFoldedAway(view, node.id)) return [];
    const key = folderShownBy(view, node.id);
    const folder = key === null ? undefined : folders[key];
    if (!folder) return [node];
    const z = Math.max(node.z, ...folder.order.map((id) => depth.get(id) ?? 0));
    return [{ ...node, frame: folder.frame, z }];
  });
}

const isStatus = (kind: string | undefined): kind is 'working' | 'asking' => kind === 'working' || kind === 'asking';

/** The tabs that the open card of a folder shows; none for a folder with fewer than two. */
export function folderInfo(view: Workspace, id: string, signal: (id: string) => CardSignal | null): FolderInfo | null {
  const key = folderShownBy(view, id);
  if (key === null) return null;
  const byId = new Map(view.nodes.map((node) => [node.id, node]));
  const shown = tabs(view, key).flatMap((tab): FolderTab[] => {
    const node = byId.get(tab);
    if (!node) return [];
    const status = signal(tab)?.kind;
    const icon = node.terminal?.chat ? CHAT_ICON : tabIcon(node);
    return [{ id: tab, title: node.title, icon, status: isStatus(status) ? status : null }];
  });
  return shown.length < 2 ? null : { key, open: id, tabs: shown };
}
