import type { GitBranch } from '../../shared/git.ts';
import { t } from '../base/i18n.ts';

/** A remote branch goes by the name that its local one has. */
export const shownName = ({ isRemote, name }: Pick<GitBranch, 'isRemote' | 'name'>): string =>
  isRemote ? name.slice(name.indexOf('/') + 1) : name;

/** Why a new branch cannot have the name: nothing to say about an empty one; null when it can. */
export function branchNameProblem(name: string, branches: readonly GitBranch[]): string | null {
  if (name === '') return '';
  if (/[\s~^:?*[\\]|\.\.|^-|\/$|\.lock$/.test(name)) {
    return t('Nome inválido para o git (sem espaços, “..”, ~ ^ : ? * [ \\).');
  }
  const taken = branches.some((branch) => !branch.isRemote && branch.name === name);
  return taken ? t('Já existe uma branch %@.', name) : null;
}
