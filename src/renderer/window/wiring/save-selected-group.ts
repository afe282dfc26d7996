import { report } from '../../../shared/report.ts';
import { t } from '../../base/i18n.ts';
import type { Parts } from '../parts.ts';

/** Saves the group that was chosen by its name, else the only one among the selected cards. */
export function saveSelectedGroup({ canvas, extras, toasts }: Parts<'canvas' | 'extras' | 'toasts'>): void {
  const board = canvas.current;
  const selected = board?.store.view.nodes.filter((node) => board.chosen.selection.has(node.id)) ?? [];
  const groups = new Set(selected.flatMap((node) => node.group ?? []));
  const group = board?.chosen.selectedGroup ?? (groups.size === 1 ? [...groups][0]! : null);
  if (!board || group === null) return toasts.show(t('Selecione um grupo (clique no nome dele) para salvá-lo.'));
  extras.use(({ savedGroups }) => void savedGroups.save(board, group).catch(report));
}
