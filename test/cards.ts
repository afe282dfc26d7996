/*
 * Builds notes, terminals and workspaces for tests out of the few fields that a test names.
 */
import { parseWorkspace, type Node, type Workspace } from '../src/shared/workspace.ts';

/** A note card; whatever a test does not tell has a plain value. */
export function card(id: string, fields: Partial<Node> & { at?: readonly [number, number] } = {}): Node {
  const { at: [x, y] = [0, 0], ...rest } = fields;
  // `rest` is spread last, so a `frame` in it replaces the whole default frame, and `at` then has
  // no effect.
  return { id, kind: 'note', frame: { x, y, w: 100, h: 100 }, z: 0, title: '', group: null, ...rest };
}

export function workspaceOf(nodes: readonly Node[], rest: Partial<Workspace> = {}): Workspace {
  // A `nodes` in `rest` would win over the first argument.
  return { ...parseWorkspace({ id: 'w', name: 'W' }), nodes, ...rest };
}

export const terminal = (id: string, fields: Parameters<typeof card>[1] = {}): Node =>
  card(id, {
    kind: 'terminal',
    terminal: { target: { kind: 'local' }, agent: 'shell', chat: false, color: null },
    ...fields,
  });
