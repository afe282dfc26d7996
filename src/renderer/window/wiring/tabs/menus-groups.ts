// The groups of tabs: what lists show of them, their menu, and making a new one.

import { isTabCard, paneCards, resolvedTabs, tabGroups, tabGroupSummaries } from '../../../../shared/tabs.ts';
import type { Point, Workspace } from '../../../../shared/workspace.ts';
import { has } from '../../../base/features.ts';
import { t } from '../../../base/i18n.ts';
import type { Board } from '../../../canvas/board.ts';
import { tabCardIcon } from '../../../cards/beside-name.ts';
import { titleOf } from '../../../tabs/chip.ts';
import type { TabsGroupRow } from '../../../tabs/groups.ts';
import { newTabsGroupSheet } from '../../../tabs/groups-sheet.ts';
import { CardIcon, cardIcon } from '../../../ui/icons/card-icons.ts';
import { showMenu, type MenuEntry } from '../../../ui/menu.ts';
import type { Parts } from '../../parts.ts';
import { saveEntry } from '../groups.ts';

/**
 * Returns a lookup made from one view. The names are collected once, so naming many cards does not
 * walk the groups again; after a change of the view a new lookup is needed.
 */
function groupNames(view: Workspace): (group: string | null) => string {
  const names = new Map(tabGroupSummaries(view, t('Grupo')).map(({ id, name }) => [id, name]));
  // Null stands for the cards without a group. An id that has no summary gets the general word for
  // a group, so a name is never missing.
  return (group) => (group === null ? t('Sem grupo') : (names.get(group) ?? t('Grupo')));
}

/**
 * One row for each tab group of the board, with its signals added up from the cards in its tabs.
 */
export function groupRows({ attention }: Parts<'attention'>, board: Board): TabsGroupRow[] {
  const { view } = board.store;
  const nameOf = groupNames(view);
  return tabGroups(view).map((group) => {
    // A tab can hold several panes, so cards are counted and not tabs: two tabs with one and three
    // panes give 4.
    const cards = resolvedTabs(view, group).tabs.flatMap(paneCards);
    // Cards without a signal give undefined, which matches no kind. With asking, asking, working
    // and undefined, the row says 4 cards, 2 asking, 0 done and working true.
    const kinds = cards.map((card) => attention.state.signal(card)?.kind);
    const count = (kind: string) => kinds.filter((other) => other === kind).length;
    return {
      group,
      name: nameOf(group),
      cards: cards.length,
      asking: count('asking'),
      done: count('done'),
      working: kinds.includes('working'),
    };
  });
}

/**
 * Opens the menu of a group, or of the cards without one when group is null. Those have nothing to
 * rename, move or ungroup, so only the entry for a new group is left.
 */
export function groupMenu(
  app: Parts<'canvas' | 'extras' | 'intents' | 'moves' | 'workspaces'>,
  group: string | null,
  at: Point,
): void {
  const board = app.canvas.current;
  if (!board) return;
  const newGroup = { label: t('Novo grupo…'), icon: cardIcon(CardIcon.newGroup), run: () => newTabsGroup(app, []) };
  const entries = group === null ? [newGroup] : [...ownEntries(app, board, group), newGroup];
  showMenu(entries, { at, name: 'tabs-group' });
}

/**
 * The entries that need a real group. The list ends in a separator because groupMenu puts the
 * entry for a new group after it.
 */
function ownEntries(app: Parts<'canvas' | 'extras' | 'intents' | 'moves'>, board: Board, group: string): MenuEntry[] {
  const { canvas, intents, moves } = app;
  const entries: MenuEntry[] = [];
  // Renaming needs a record in the board's own groups. Object.hasOwn ignores inherited keys, so an
  // id such as 'constructor' does not pass by accident.
  if (Object.hasOwn(board.store.view.groups, group)) {
    entries.push({
      label: t('Renomear grupo…'),
      icon: cardIcon(CardIcon.rename),
      run: () => void canvas.renameGroup(group),
    });
  }
  entries.push(...saveEntry(app, board, group));
  if (has('move')) {
    entries.push({
      label: t('Mover grupo para'),
      icon: cardIcon(CardIcon.moveToWorkspace),
      name: 'move',
      // Built when the submenu is asked for, so it takes the members that the group has then.
      submenu: () => moves.entries(board, board.allMembers(group)),
    });
  }
  return [
    ...entries,
    'separator',
    {
      label: t('Desagrupar'),
      icon: cardIcon(CardIcon.ungroup),
      // Sends an intent to the board that was shown when the menu opened, even if another one is
      // current by now.
      run: () => intents.send(board, { kind: 'ungroup', group }),
    },
    'separator',
  ];
}

/** Asks for the name and the tabs of a new group; those given are ticked already. */
export function newTabsGroup(
  { canvas, intents, workspaces }: Parts<'canvas' | 'intents' | 'workspaces'>,
  chosen: readonly string[],
): void {
  // Held for the whole sheet: the tabs offered and the group made belong to this board, even if
  // the person switches workspaces before confirming.
  const board = canvas.current;
  if (!board) return;
  const { view } = board.store;
  // Each tab is listed with the name of its present group, so it is plain which tabs would leave
  // one.
  const nameOf = groupNames(view);
  newTabsGroupSheet({
    workspace: workspaces.name(board.id) ?? '',
    cards: view.nodes.filter(isTabCard).map((node) => ({
      id: node.id,
      title: titleOf(node),
      icon: tabCardIcon(node, board.cards.get(node.id) ?? null, 15),
      group: nameOf(node.group),
    })),
    chosen,
    // The chosen ids are copied into a new array for the intent.
    create: (name, cards) => intents.send(board, { kind: 'tabsMakeGroup', cards: [...cards], name }),
  });
}
