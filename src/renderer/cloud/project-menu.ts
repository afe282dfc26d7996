/*
 * Opens the menus for an account's default project: a disabled placeholder while the list loads,
 * then the list itself. Both go through showMenu under one name. Nothing is stored here: the pick
 * goes back through the choose callback, and the tick comes from account.project.
 */
import type { CloudAccount, CloudProject } from '../../shared/cloud.ts';
import { isAws, splitRole } from '../../shared/cloud-rules.ts';
import { t } from '../base/i18n.ts';
import { showMenu, type MenuEntry } from '../ui/menu.ts';

const NAME = 'cloud-project';

/** The person may close it, and then no longer waits for the projects. */
export function loadingMenu(account: CloudAccount, at: DOMRect): HTMLElement {
  const label = isAws(account) ? t('Carregando as contas e papéis…') : t('Carregando os projetos…');
  return showMenu([{ label, disabled: true, run: () => {} }], { at, name: NAME });
}

/** Choosing only changes what the account uses by default: nobody signs in again. */
export function projectMenu(
  account: CloudAccount,
  projects: readonly CloudProject[],
  at: DOMRect,
  choose: (project: string) => void,
): void {
  const entry = (project: CloudProject, label: string): MenuEntry => ({
    label,
    checked: project.id === account.project,
    run: () => choose(project.id),
  });
  if (!isAws(account)) {
    const entries = projects.map((one) => entry(one, one.name === one.id ? one.id : `${one.id} — ${one.name}`));
    return void showMenu(entries, { at, name: NAME, minWidth: 200 });
  }
  const entries = projects.flatMap((project, index): MenuEntry[] => {
    const { group, id, name } = project;
    // The first project begins a group too, so it gets a header but no separator. Groups a, a, b
    // give header a, two entries, a separator, header b and one entry. An empty group name leaves
    // out the header, not the separator.
    const begins = index === 0 || projects[index - 1]!.group !== group;
    return [
      ...(begins && index > 0 ? ['separator' as const] : []),
      ...(begins && group ? [{ header: group }] : []),
      entry(project, splitRole(id)?.role ?? name),
    ];
  });
  const note = { header: t('Vem do seu SSO. Trocar só muda o perfil desta conta.') };
  showMenu([...entries, 'separator', note], { at, name: NAME, minWidth: 320 });
}
