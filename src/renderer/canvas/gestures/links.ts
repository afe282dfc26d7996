import { groupMembers } from '../../../shared/beside.ts';
import { isFoldedAway, nodeOf } from '../../../shared/folders.ts';
import type { Connection, Node, Workspace } from '../../../shared/workspace.ts';
import { t } from '../../base/i18n.ts';
import { cardTraits, type CardTraits } from '../../cards/kinds.ts';

// Which cards may be linked, and which group a selection becomes.

export type LinkDecision =
  | { ok: true; kind: 'agentLink' | 'context' }
  | { ok: false; reason: string }
  /** They are linked already: nothing to say. */
  | { ok: false; duplicate: true };

/** Why a card of this kind may not be linked to that one. */
function hindrance({ terminalsOnly, hereOnly }: CardTraits, { kind, terminal }: Node): string | undefined {
  if (kind !== 'terminal') return terminalsOnly?.();
  return terminal?.target.kind === 'host' ? hereOnly?.() : undefined;
}

export function decideLink(a: Node, b: Node, connections: readonly Connection[]): LinkDecision {
  if (a.id === b.id) return { ok: false, reason: t('Um cartão não se liga a ele mesmo.') };
  const [one, other] = [cardTraits(a.kind), cardTraits(b.kind)];
  if (!one.cables || !other.cables) {
    return { ok: false, reason: t('Este tipo de cartão não recebe cabos.') };
  }
  const reason = hindrance(one, b) ?? hindrance(other, a);
  if (reason) return { ok: false, reason };
  const linked = connections.some(({ from, to }) => (from === a.id && to === b.id) || (from === b.id && to === a.id));
  if (linked) return { ok: false, duplicate: true };
  return { ok: true, kind: a.kind === 'terminal' && b.kind === 'terminal' ? 'agentLink' : 'context' };
}

export interface Grouping {
  nodes: string[];
  name: string;
}

/** Whether a group is chosen whole. Its closed tabs and docked cards go with the others. */
export function isChosenWhole(workspace: Workspace, chosen: ReadonlySet<string>, members: readonly string[]): boolean {
  const goesAlong = (id: string) => isFoldedAway(workspace, id) || nodeOf(workspace, id)?.dock !== undefined;
  return members.some((id) => chosen.has(id)) && members.every((id) => chosen.has(id) || goesAlong(id));
}

/** What the selection becomes as one group: the cards, and the name that one of their groups had. */
export function groupingFor(selection: Iterable<string>, workspace: Workspace): Grouping | null {
  const byId = new Map(workspace.nodes.map((node) => [node.id, node]));
  const chosen = [...selection].flatMap((id) => byId.get(id) ?? []);
  if (chosen.length === 0 || (chosen.length === 1 && chosen[0]!.group)) return null;
  const ids = new Set(chosen.map((node) => node.id));
  const touched = new Set(chosen.flatMap((node) => node.group ?? []));
  const nameOf = (group: string) => workspace.groups[group] ?? '';
  const whole = [...groupMembers(workspace)]
    .filter(([, members]) => isChosenWhole(workspace, ids, members))
    .toSorted(
      ([a, one], [b, other]) => Number(nameOf(b) !== '') - Number(nameOf(a) !== '') || other.length - one.length,
    );
  const joins = touched.size === 1 && chosen.some((node) => !node.group);
  const heir = joins ? [...touched][0] : whole[0]?.[0];
  const nodes = new Set([...ids, ...whole.flatMap(([, members]) => members)]);
  return { nodes: [...nodes], name: (heir && nameOf(heir)) || t('Grupo') };
}
