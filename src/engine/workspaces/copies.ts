// Copies of cards: made in place by an Alt-drag, or kept aside and pasted later, maybe into another workspace.

import { randomUUID } from 'node:crypto';
import { relayoutArrows } from '../../shared/arrows.ts';
import type { Draft } from '../../shared/draft.ts';
import { folderShownBy, nodeOf } from '../../shared/folders.ts';
import { midX, midY, offset, rounded, unionAll } from '../../shared/rects.ts';
import { withoutPlaces } from '../../shared/single-places.ts';
import { arr, obj } from '../../shared/validate.ts';
import {
  parseConnection,
  parseNode,
  type Connection,
  type Frame,
  type Node,
  type Workspace,
} from '../../shared/workspace.ts';
import { topmost } from './new-nodes.ts';
import { sameProgram, type Launch } from './storage.ts';

/** Cards with the cables among them, and with how each is started. */
export interface Clip {
  readonly nodes: readonly Node[];
  readonly connections: readonly Connection[];
  readonly launches: readonly Launch[];
}

/** A clip as it was stored; null stands for one that is no longer kept. */
export function parseClip(value: unknown): Clip | null {
  if (value === null) return null;
  const { nodes, connections, launches } = obj(value, 'clip');
  return {
    nodes: arr(nodes, 'clip.nodes').map((node) => parseNode(node, 'clip.nodes')),
    connections: arr(connections, 'clip.connections').map((cable) => parseConnection(cable, 'clip.connections')),
    launches: arr(launches, 'clip.launches') as readonly Launch[],
  };
}

/** In the order of the ids; the open card of a folder stands where the folder does. */
export function clipOf(workspace: Workspace, ids: readonly string[], launchOf: (node: string) => Launch): Clip {
  const nodes = [...new Set(ids)].flatMap((id) => {
    const node = nodeOf(workspace, id);
    const folder = folderShownBy(workspace, id);
    return node ? [folder === null ? node : { ...node, frame: workspace.folders![folder]!.frame }] : [];
  });
  const held = new Set(nodes.map((node) => node.id));
  return {
    nodes,
    connections: workspace.connections.filter(({ from, to }) => held.has(from) && held.has(to)),
    launches: nodes.map((node) => launchOf(node.id)),
  };
}

export interface Copies {
  readonly ids: readonly string[];
  readonly launches: ReadonlyMap<string, Launch>;
}

/** Adds the clip's cards under new ids, moved by the shift; the ids come in the clip's order. */
export function addCopies(draft: Draft, clip: Clip, dx = 0, dy = 0): Copies {
  const ids = new Map(clip.nodes.map((node) => [node.id, randomUUID() as string]));
  const lowest = Math.min(...clip.nodes.map((node) => node.z));
  const base = topmost(draft);
  for (const node of clip.nodes) {
    draft.nodes.push({
      ...withoutPlaces(node),
      id: ids.get(node.id)!,
      frame: offset(node.frame, dx, dy),
      z: base + node.z - lowest,
      ...(node.terminal && { terminal: copiedTerminal(node.terminal) }),
      ...(node.drawing && { drawing: copiedDrawing(node.drawing, ids) }),
    });
  }
  const cables = clip.connections.map((cable) => ({
    ...cable,
    id: randomUUID(),
    from: ids.get(cable.from)!,
    to: ids.get(cable.to)!,
  }));
  if (cables.length > 0) draft.connections = [...draft.connections, ...cables];
  relayoutArrows(draft);
  const made = [...ids.values()];
  return { ids: made, launches: new Map(made.map((id, index) => [id, launchOfCopy(clip.launches[index]!)])) };
}

const launchOfCopy = ({ drawing, ...launch }: Launch): Launch => ({
  ...sameProgram(launch),
  ...(drawing && { drawing }),
});

/** The group has its Maestro already, and nobody has recruited the copy. */
function copiedTerminal(terminal: NonNullable<Node['terminal']>): Node['terminal'] {
  const { maestro: _maestro, recruiter: _recruiter, ...kept } = terminal;
  return kept;
}

/** Bindings follow to the copies; those to cards that were not copied go. */
function copiedDrawing(drawing: NonNullable<Node['drawing']>, ids: ReadonlyMap<string, string>): Node['drawing'] {
  const bound = (binding: typeof drawing.start) => {
    const node = binding && ids.get(binding.node);
    return node ? { ...binding, node } : null;
  };
  return { ...drawing, start: bound(drawing.start), end: bound(drawing.end) };
}

/** In the middle of the visible area, the cards' places to each other kept, and apart from the groups they came from. */
export function paste(draft: Draft, clip: Clip, visible: Frame): Copies {
  const box = unionAll(clip.nodes.map((node) => node.frame)) ?? visible;
  const loose = { ...clip, nodes: clip.nodes.map((node) => ({ ...node, group: null })) };
  return addCopies(draft, loose, rounded(midX(visible) - midX(box)), rounded(midY(visible) - midY(box)));
}
