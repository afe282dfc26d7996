import { groupMembers } from '../../../shared/beside.ts';
import { withFolderMates } from '../../../shared/folders.ts';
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

/** What the selection becomes as one group: the cards, and the name that one of their groups had. */
export function groupingFor(selection: Iterable<string>, workspace: Workspace): Grouping | null {
  const byId = new Map(workspace.nodes.map((node) => [node.id, node]));
  const chosen = [...selection].flatMap((id) => byId.get(id) ?? []);
  if (chosen.length === 0 || (chosen.length === 1 && chosen[0]!.group)) return null;
  const ids = chosen.map((node) => node.id);
  const all = new Set(withFolderMates(workspace, ids));
  const touched = new Set(chosen.flatMap((node) => node.group ?? []));
  const nameOf = (group: string) => workspace.groups[group] ?? '';
  const whole = [...groupMembers(workspace)]
    .filter(([, members]) => members.every((id) => all.has(id)))
    .toSorted(
      ([a, one], [b, other]) => Number(nameOf(b) !== '') - Number(nameOf(a) !== '') || other.length - one.length,
    );
  const joins = touched.size === 1 && chosen.some((node) => !node.group);
  const heir = joins ? [...touched][0] : whole[0]?.[0];
  return { nodes: ids, name: (heir && nameOf(heir)) || t('Grupo') };
}
