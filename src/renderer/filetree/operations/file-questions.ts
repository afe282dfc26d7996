// What the person is asked before files are replaced, deleted or taken back.

import { FilePath } from '../../../shared/file-paths.ts';
import { t } from '../../base/i18n.ts';
import { ARM_MS } from '../../base/typing-watch.ts';
import { icon, treeIcon } from '../../ui/icons.ts';
import { ask, confirm } from '../../ui/sheet.ts';

export type ConflictAnswer = 'keepBoth' | 'replace' | 'cancel';

/** The folder holds an item of that name. `armMs`: as sheets need it that come late. */
export async function askConflict(
  name: string,
  folder: string,
  machine: string,
  armMs?: number,
): Promise<ConflictAnswer> {
  const answer = await ask({
    icon: treeIcon('warning', 19),
    title: t('“%@” já existe em %@', name, folder),
    message: t('Em %@. Substituir apaga o que está lá.', machine),
    name: 'file-conflict',
    buttons: [
      { label: t('Manter os dois'), kind: 'primary', name: 'keep-both' },
      { label: t('Substituir'), kind: 'danger-secondary', name: 'replace' },
    ],
    cancel: t('Cancelar'),
    armMs,
  });
  return (['keepBoth', 'replace'] as const)[answer] ?? 'cancel';
}

/** Deleting for good. `noTrash`: the trash of this computer has refused the items. */
export function confirmDeletion(names: readonly string[], machine: string, noTrash = false): Promise<boolean> {
  return confirm({
    icon: icon('trash', 19),
    title:
      names.length === 1
        ? t('Excluir “%@” para sempre?', names[0])
        : t('Excluir %lld itens para sempre?', names.length),
    message: noTrash
      ? t(
          'Em %@. Isto não vai para a Lixeira (um pen drive, uma pasta de rede ou grande demais para ela): não dá para desfazer.',
          machine,
        )
      : t('Em %@. Num servidor não há Lixeira: não dá para desfazer.', machine),
    confirm: t('Excluir'),
    danger: true,
    name: 'delete-files',
    ...(noTrash && { armMs: ARM_MS }), // the trash may have taken its time to refuse
  });
}

/** `isLocal`: new files go to the trash. */
export function confirmDiscard(
  tracked: readonly string[],
  added: readonly string[],
  isLocal: boolean,
): Promise<boolean> {
  const paths = [...new Set([...tracked, ...added])];
  const removed = isLocal
    ? t('Os arquivos novos vão para a Lixeira.')
    : t('Os arquivos novos são apagados (num servidor não há Lixeira).');
  const sentences = [
    ...(tracked.length > 0 ? [t('Os arquivos voltam a ser como no último commit.')] : []),
    ...(added.length > 0 ? [removed] : []),
    t('Não dá para desfazer pelo git.'),
  ];
  return confirm({
    icon: treeIcon('warning', 19),
    title:
      paths.length === 1
        ? t('Descartar as mudanças de “%@”?', FilePath.name(paths[0]!))
        : t('Descartar as mudanças de %lld arquivos?', paths.length),
    message: sentences.join(' '),
    confirm: t('Descartar'),
    danger: true,
    name: 'discard',
  });
}

/** What was settled in the merge stands nowhere else, and git does not tell it from what it has joined itself. */
export const confirmAbort = (merging: string): Promise<boolean> =>
  confirm({
    icon: treeIcon('warning', 19),
    title: t('Abortar o merge de %@?', merging),
    message: t('Os arquivos voltam a ser como antes do merge. O que você já resolveu nele se perde.'),
    confirm: t('Abortar merge'),
    danger: true,
    name: 'abort-merge',
  });
