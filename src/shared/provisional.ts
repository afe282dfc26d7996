// Cables, groups and folders show before the engine has named them, under ids that the window makes up. Such an id never
// reaches the engine: when the answer comes, the engine's id takes its place, also in intents that are still waiting.

import type { Intent } from './intents.ts';
import type { Workspace } from './workspace.ts';

/** The first character of every id that the window makes up. */
export const PROVISIONAL = '~';

const isProvisional = (id: string) => id.startsWith(PROVISIONAL);

/** The provisional ids of a workspace that the one before it lacks. */
export function provisionalIds(workspace: Workspace, before: Workspace): string[] {
  const ids = new Set<string>();
  if (workspace.connections !== before.connections) for (const { id } of workspace.connections) ids.add(id);
  if (workspace.folders !== before.folders) for (const id in workspace.folders) ids.add(id);
  if (workspace.nodes !== before.nodes) for (const { group } of workspace.nodes) if (group !== null) ids.add(group);
  if (workspace.tabs?.group !== undefined) ids.add(workspace.tabs.group);
  const found = [...ids].filter(isProvisional);
  if (found.length === 0) return found;
  const held = new Set([
    ...before.connections.map((cable) => cable.id),
    ...Object.keys(before.folders ?? {}),
    ...before.nodes.map((node) => node.group),
    before.tabs?.group,
  ]);
  return found.filter((id) => !held.has(id));
}

/** The intent with the engine's ids in place of provisional ones, wherever it names a cable, a group or a folder. */
export function withEngineIds<I extends Intent>(intent: I, named: ReadonlyMap<string, string>): I {
  if (named.size === 0) return intent;
  const nameOf = (value: unknown): unknown => (typeof value === 'string' ? (named.get(value) ?? value) : value);
  const changed: Record<string, unknown> = { ...intent };
  for (const field of ['group', 'folder', 'inView']) if (field in changed) changed[field] = nameOf(changed[field]);
  for (const field of ['connections', 'order']) {
    const list = changed[field];
    if (Array.isArray(list)) changed[field] = list.map(nameOf);
  }
  return changed as I;
}
