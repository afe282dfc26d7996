// Which branch a merge brings where, and what the person reads about it.

import type { GitBranch } from '../../shared/git.ts';
import type { GitActionOf } from '../../shared/git-actions.ts';
import { t } from '../base/i18n.ts';
import { shownName } from './branch-names.ts';

/** The current branch goes into another one, or another one comes into it. */
export type MergeWay = 'take' | 'bring';

export interface MergePlan {
  readonly way: MergeWay;
  /** null: no branch is checked out. */
  readonly current: string | null;
  /** The branch at the other end. */
  readonly other: GitBranch | null;
  /** Changes without a commit. */
  readonly changes: number;
}

export interface Ends {
  readonly from: string;
  readonly into: string;
}

export function endsOf({ way, current, other }: MergePlan): Ends | null {
  if (!other) return null;
  if (way === 'bring') return { from: other.name, into: current ?? 'HEAD' };
  return current === null ? null : { from: current, into: other.name };
}

/** What stands against taking the branch elsewhere. */
export function takeProblem({ way, current, changes }: MergePlan): string | null {
  if (way === 'bring') return null;
  if (current === null) return t('Sem branch atual (HEAD solto): troque para uma branch antes.');
  if (changes === 0) return null;
  const waiting = changes === 1 ? t('1 mudança') : t('%lld mudanças', changes);
  return t('Você tem %@ sem commit: faça o commit (ou o stash) antes de levar a branch.', waiting);
}

/** `count`: how many commits come; null while that is not known. */
export function explanation({ way, other }: MergePlan, { from, into }: Ends, count: number | null): string {
  const commits = count === 1 ? t('o commit') : t('os %lld commits', count);
  const conflicts = t('Se houver conflito, os arquivos ficam vermelhos na árvore e aparece "%@".', t('Abortar merge'));
  const sentences: string[] = [];
  if (count === 0) sentences.push(t('%@ já tem tudo de %@.', into, from));
  else if (count !== null) {
    sentences.push(
      way === 'take'
        ? t('Leva %@ de %@ para %@.', commits, from, into)
        : t('Traz para %@ %@ de %@.', into, commits, from),
    );
  }
  if (way === 'take') {
    const there = shownName(other!);
    sentences.push(t('O app troca para %@, faz o merge e fica em %@.', there, there));
  }
  return [...sentences, conflicts].join(' ');
}

export function mergeLabel({ way, other }: MergePlan): string {
  if (way === 'bring') return t('Fazer merge');
  return other ? t('Levar para %@', shownName(other)) : t('Levar');
}

export function mergeAction(
  { way, other }: MergePlan,
  { from }: Ends,
  message: string,
  noFastForward: boolean,
): GitActionOf<'merge'> {
  const into = way === 'take' && other ? { into: { name: other.name, isRemote: other.isRemote } } : {};
  return { kind: 'merge', branch: from, noFastForward: noFastForward || message !== '', message, ...into };
}
