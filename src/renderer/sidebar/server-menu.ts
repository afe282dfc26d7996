import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { type Server, type ServerBook, serverGroupNames } from '../machines/book.ts';
import type { MenuEntry } from '../ui/menu.ts';
import type { SidebarCallbacks } from './callbacks.ts';

export function serverMenu(server: Server, book: ServerBook, callbacks: SidebarCallbacks): MenuEntry[] {
  const organize: MenuEntry[] = [
    { label: t('Duplicar'), run: () => callbacks.onServerDuplicate(server) },
    { label: t('Mover para'), name: 'move-server', submenu: () => groupChoices(server, book, callbacks) },
  ];
  return [
    { label: t('Novo terminal…'), run: () => callbacks.onServerTerminal(server) },
    'separator',
    { label: t('Editar…'), run: () => callbacks.onServerEdit(server) },
    ...(has('serverGroups') ? organize : []),
    'separator',
    { label: t('Apagar servidor…'), run: () => callbacks.onServerRemove(server), danger: true },
  ];
}

function groupChoices(server: Server, book: ServerBook, callbacks: SidebarCallbacks): MenuEntry[] {
  const groups = serverGroupNames(book).map((group) => ({
    label: group,
    disabled: group === server.group,
    run: () => callbacks.onServerMove(server, group),
  }));
  return [
    ...groups,
    ...(groups.length > 0 ? ['separator' as const] : []),
    { label: t('Sem grupo'), disabled: !server.group, run: () => callbacks.onServerMove(server, null) },
    { label: t('Novo grupo…'), run: () => callbacks.onServerMoveToNewGroup(server) },
  ];
}
