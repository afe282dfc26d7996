/*
 * Builds the repository's menu from the report and the busy state at the moment it opens, then
 * shows it at the anchor. Entries either hand an action straight to the runner or open a sheet
 * with the runner's context. The entries are a snapshot: a later report does not change their
 * hints or what is disabled, and the runner checks again for itself whether it is busy.
 */
import { openConflicts } from '../../shared/git.ts';
import type { GitAction } from '../../shared/git-actions.ts';
import { report } from '../../shared/report.ts';
import { t } from '../base/i18n.ts';
import { openBranchesSheet } from '../git/branches-sheet.ts';
import { openCommitSheet } from '../git/commit-sheet.ts';
import type { GitSheetContext } from '../git/git-sheet.ts';
import { openStashSheet } from '../git/stash-sheet.ts';
import { showMenu, type MenuEntry } from '../ui/menu.ts';
import type { FileTreeCard } from './card.ts';
import type { GitRunner } from './git-runner.ts';
import { holdWhileOpen } from './menu-hold.ts';

/** What git can do in the repository, under the branch's chip. */
export function gitMenu(card: FileTreeCard, git: GitRunner, anchor: HTMLElement): void {
  const { model } = card;
  // Without a report there is no repository to act on, so no menu opens.
  if (!model.git) return;
  const { hasRemote, merging, stashes, status } = model.git;
  const { ahead, behind, branch, changes } = status;
  const { busy } = git;
  const count = Object.keys(changes).length;
  // Both helpers return a function, so nothing starts until the entry is chosen; a rejected
  // promise goes to `report`, since the menu waits for none.
  const run = (action: GitAction) => () => void git.run(action).catch(report);
  const open = (sheet: (context: GitSheetContext) => Promise<void>) => () => void sheet(git.context).catch(report);

  // Spread into Pull, Push and Fetch, which all need a remote; the title says why they are
  // disabled when there is none.
  const overNetwork = {
    disabled: busy || !hasRemote,
    title: hasRemote ? undefined : t('Este repositório não tem um remoto.'),
  };
  const state = [
    branch === null ? t('Sem branch (HEAD solto)') : t('Branch %@', branch),
    ...(ahead > 0 ? [t('%lld para enviar', ahead)] : []),
    ...(behind > 0 ? [t('%lld para trazer', behind)] : []),
  ];
  // Put into the menu only while a merge is in progress. Concluding stays disabled as long as
  // `openConflicts` still finds any, but aborting does not depend on them.
  const merge: MenuEntry[] = [
    {
      label: t('Concluir merge'),
      disabled: busy || openConflicts(model.git).length > 0,
      run: () => git.concludeMerge(),
    },
    { label: t('Abortar merge'), disabled: busy, run: run({ kind: 'abortMerge' }) },
    'separator',
  ];
  const entries: MenuEntry[] = [
    { header: state.join(' · ') },
    'separator',
    ...(merging === null ? [] : merge),
    {
      label: 'Commit…',
      hint: count > 0 ? `${count} ${count === 1 ? t('mudança') : t('mudanças')}` : undefined,
      disabled: busy || count === 0,
      run: open(openCommitSheet),
    },
    { label: 'Pull', hint: behind > 0 ? `↓${behind}` : undefined, ...overNetwork, run: run({ kind: 'pull' }) },
    { label: 'Push', hint: ahead > 0 ? `↑${ahead}` : undefined, ...overNetwork, run: run({ kind: 'push' }) },
    'separator',
    { label: t('Trocar de branch…'), disabled: busy, run: open((context) => openBranchesSheet(context, 'checkout')) },
    { label: t('Nova branch…'), disabled: busy, run: open((context) => openBranchesSheet(context, 'newBranch')) },
    {
      label: 'Merge…',
      disabled: busy || merging !== null,
      run: open((context) => openBranchesSheet(context, 'merge')),
    },
    'separator',
    { label: 'Fetch', ...overNetwork, run: run({ kind: 'fetch' }) },
    {
      label: 'Stash…',
      hint: stashes > 0 ? String(stashes) : undefined,
      disabled: busy,
      run: open(openStashSheet),
    },
  ];
  const at = anchor.getBoundingClientRect();
  holdWhileOpen(card.listing, showMenu(entries, { at, align: 'right', minWidth: 230, name: 'tree-git' }));
}
