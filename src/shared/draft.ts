import type { Node, Workspace } from './workspace.ts';

/**
 * A workspace under change. Its own fields and its list of nodes may be written; everything inside them (a node, the map
 * of folders) is shared with the workspace that it was made from, and is replaced, never written.
 */
export type Draft = { -readonly [K in keyof Workspace]: K extends 'nodes' ? Node[] : Workspace[K] };

export function draftOf(workspace: Workspace): Draft {
  return { ...workspace, nodes: [...workspace.nodes] };
}

/** Puts a changed copy in the node's place; a missing node is skipped. */
export function changeNode(draft: Draft, id: string, change: (node: Node) => Node): void {
  const index = draft.nodes.findIndex((node) => node.id === id);
  const node = draft.nodes[index];
  if (node) draft.nodes[index] = change(node);
}

/** Puts changed copies in the place of every node that passes. */
export function changeNodes(draft: Draft, passes: (node: Node) => boolean, change: (node: Node) => Node): void {
  for (const [index, node] of draft.nodes.entries()) if (passes(node)) draft.nodes[index] = change(node);
}

/** The record without one of its optional fields; the same record when it has none. */
export function without<T extends object, K extends keyof T>(record: T, field: K): T {
  if (!(field in record)) return record;
  const copy = { ...record };
  delete copy[field];
  return copy;
}
