/*
 * Puts together a tab's menu and opens it at the given anchor. The entries that the card has
 * elsewhere come first and have to be waited for; the group and tab entries are built after that
 * wait, from the board as it is by then. Choosing an entry sends an intent for a change of group,
 * and goes through the tabs mode or its screen for splitting, closing and the way to the canvas.
 */
import { isSplit, tabContaining, tabGroupSummaries } from '../../../../shared/tabs.ts';
import { t } from '../../../base/i18n.ts';
import type { Board } from '../../../canvas/board.ts';
import { CardIcon, cardIcon } from '../../../ui/icons/card-icons.ts';
import { showMenu, type MenuEntry } from '../../../ui/menu.ts';
import type { MenuAnchor } from '../../../ui/menu-place.ts';
import type { Parts, WindowParts } from '../../parts.ts';
import { cardItems } from '../card-menu.ts';
import { newTabsGroup } from './menus-groups.ts';
import type { TabsMode } from './mode.ts';

/** The menu of a tab and of its pane: what the card offers everywhere, and what can be done with its tab. */
export async function tabMenu(
  app: WindowParts,
  mode: TabsMode,
  board: Board,
  id: string,
  at: MenuAnchor,
): Promise<void> {
  const card = board.cards.get(id); // one that lies folded away on the canvas has none until its tab is opened
  const shared = card ? await cardItems(app, board, card, [id]) : [];
  // During the wait the workspace may have changed or the card may have been closed or replaced,
  // and a menu for the old state must not open. A card folded away passes, as it is undefined both
  // times.
  if (mode.board !== board || board.cards.get(id) !== card) return; // the engine was asked meanwhile
  const own = [...groupEntries(app, board, id), 'separator' as const, ...tabEntries(mode, board, id)];
  showMenu(card ? [...shared, 'separator', ...own] : own, { at, name: 'tab' });
}

function groupEntries(app: Parts<'canvas' | 'intents' | 'workspaces'>, board: Board, id: string): MenuEntry[] {
  // Looks the node up at each call, so the check marks in the submenu fit the moment it opens. A
  // node that is gone counts as one without a group.
  const groupOf = () => board.store.view.nodes.find((node) => node.id === id)?.group ?? null;
  const moveTo = (group: string | null) => () =>
    app.intents.send(board, { kind: 'tabsMoveToGroup', cards: [id], group });
  const entries: MenuEntry[] = [
    {
      label: t('Mover para grupo'),
      icon: cardIcon(CardIcon.group),
      name: 'move-to-group',
      submenu: () => [
        ...tabGroupSummaries(board.store.view, t('Grupo')).map(({ id: group, name }) => ({
          label: name,
          checked: group === groupOf(),
          run: moveTo(group),
        })),
        { label: t('Sem grupo'), checked: groupOf() === null, run: moveTo(null) },
        'separator',
        { label: t('Novo grupo…'), icon: cardIcon(CardIcon.newGroup), run: () => newTabsGroup(app, [id]) },
      ],
    },
  ];
  if (groupOf() !== null) {
    entries.push({ label: t('Tirar do grupo'), icon: cardIcon(CardIcon.ungroup), run: moveTo(null) });
  }
  return entries;
}

function tabEntries(mode: TabsMode, board: Board, id: string): MenuEntry[] {
  const { screen } = mode;
  const split = isSplit(tabContaining(board.store.view, id));
  const entries: MenuEntry[] = [
    {
      label: t('Ver no canvas'),
      icon: cardIcon(CardIcon.showInCanvas),
      run: () => mode.showInCanvas(board, id),
    },
  ];
  // The shortcut is shown on one entry only: on closing the part when the tab is split, otherwise
  // on closing the tab.
  const key = { hint: 'Ctrl⇧W' };
  if (split) {
    entries.push(
      { label: t('Separar em aba própria'), icon: cardIcon(CardIcon.unsplit), run: () => screen.unsplit(id) },
      {
        label: t('Fechar parte'),
        icon: cardIcon(CardIcon.close),
        title: t('Só esta parte vai para o histórico; as outras ficam'),
        run: () => mode.close(board, [id]),
        ...key,
      },
    );
  }
  entries.push({
    label: split ? t('Fechar aba (todas as partes)') : t('Fechar aba'),
    icon: cardIcon(CardIcon.close),
    title: t('Vai para o histórico do workspace; dá para abrir de novo'),
    // Takes the whole tab that holds the card, while the entry for a part closes just this id.
    // Spreading false below adds no hint.
    run: () => screen.closeTab(id),
    ...(!split && key),
  });
  return entries;
}
