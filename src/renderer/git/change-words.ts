/*
 * Gives the translated word for a kind of change. The table holds functions so that only the
 * requested text is looked up.
 */
import type { GitChange } from '../../shared/git.ts';
import { t } from '../base/i18n.ts';

export function changeWords(change: GitChange): string {
  const words: Readonly<Record<GitChange, () => string>> = {
    modified: () => t('modificado'),
    added: () => t('novo (no índice)'),
    deleted: () => t('removido'),
    renamed: () => t('renomeado'),
    untracked: () => t('novo (não rastreado)'),
    conflicted: () => t('em conflito'),
    ignored: () => t('ignorado pelo git'),
  };
  return words[change]();
}
