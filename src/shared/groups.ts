import { union } from './rects.ts';
import type { Frame, Node } from './workspace.ts';

/** Stands where a group's id is expected for the cards without a group. */
export const LOOSE_ID = '00000000-0000-0000-0000-00000000AB45';

export const isLooseId = (id: string | null | undefined): boolean => id?.toUpperCase() === LOOSE_ID;

export interface GroupSummary {
  readonly id: string;
  readonly name: string;
  readonly members: readonly string[];
  readonly box: Frame;
}

/** The groups that nodes belong to: first those of `order`, then the others by the place of their boxes. */
export function groupSummaries(
  nodes: readonly Node[],
  names: Readonly<Record<string, string>>,
  unnamed: string,
  frameOf: (node: Node) => Frame = (node) => node.frame,
  order: readonly string[] = [],
): GroupSummary[] {
  const groups = new Map<string, { members: string[]; box: Frame }>();
  for (const node of nodes) {
    if (node.group === null) continue;
    const group = groups.get(node.group);
    if (!group) groups.set(node.group, { members: [node.id], box: frameOf(node) });
    else {
      group.members.push(node.id);
      group.box = union(group.box, frameOf(node));
    }
  }
  const place = new Map([...order.entries()].reverse().map(([index, id]) => [id, index])); // the first place counts
  const placeOf = ({ id }: GroupSummary) => place.get(id) ?? order.length;
  return [...groups]
    .map(([id, group]) => ({ id, name: (Object.hasOwn(names, id) && names[id]) || unnamed, ...group }))
    .sort((a, b) => placeOf(a) - placeOf(b) || a.box.x - b.box.x || a.box.y - b.box.y);
}
