/*
 * Builds the group menu that the canvas and the group bar share. Both ways in reach
 * `groupEntries`, which joins small lists; a helper returns an empty list when its feature is off
 * or the group does not suit it. Members are read once when the menu is built, and the entries act
 * on that board and those members. Changes go out as intents or through the folder, move and
 * canvas parts.
 */
import { folderOf, isCard } from '../../../shared/folders.ts';
import { report } from '../../../shared/report.ts';
import { has } from '../../base/features.ts';
import { t } from '../../base/i18n.ts';
import type { Board } from '../../canvas/board.ts';
import { isLooseId } from '../../geometry/group-summaries.ts';
import type { MenuPlace } from '../../groups/bar.ts';
import { CardIcon, cardIcon } from '../../ui/icons/card-icons.ts';
import { showMenu, type MenuEntry } from '../../ui/menu.ts';
import type { Parts } from '../parts.ts';

/** The menu of a group, from its name on the canvas. */
export function groupMenu(
  app: Parts<'canvas' | 'extras' | 'folders' | 'intents' | 'moves'>,
  group: string,
  at: MenuPlace,
): void {
  const board = app.canvas.current;
  if (board && has('groups')) showMenu(groupEntries(app, board, group), { at, name: 'group' });
}

/** The same from the group bar, which also shows the cards without a group. */
export function barGroupMenu(
  app: Parts<'canvas' | 'extras' | 'folders' | 'intents' | 'moves'>,
  group: string,
  at: MenuPlace,
): void {
  // Loose cards have an id in the bar but no group to act on. A group without members, or no
  // current board, opens nothing either.
  if (!isLooseId(group) && app.canvas.current?.allMembers(group).length) groupMenu(app, group, at);
}

function groupEntries(
  app: Parts<'canvas' | 'extras' | 'folders' | 'intents' | 'moves'>,
  board: Board,
  group: string,
): MenuEntry[] {
  const { canvas, folders, intents, moves } = app;
  const members = board.allMembers(group);
  // The separators follow the features: with `move` one comes after the move entry, with only
  // `savedGroups` one comes after the save entry, and with neither the list starts at renaming.
  return [
    ...saveEntry(app, board, group),
    ...(has('savedGroups') && !has('move') ? ['separator' as const] : []),
    ...(has('move') ? [moveEntry(() => moves.entries(board, members)), 'separator' as const] : []),
    { label: t('Renomear grupo…'), icon: cardIcon(CardIcon.rename), run: () => void canvas.renameGroup(group) },
    {
      label: t('Modo padrão do grupo'),
      icon: cardIcon(CardIcon.standard),
      run: () => canvas.standard.toggleGroup(group),
    },
    ...pinEntries(app, board, members),
    ...folderEntries(folders, board, members),
    'separator',
    {
      label: t('Desagrupar'),
      icon: cardIcon(CardIcon.ungroup),
      run: () => intents.send(board, { kind: 'ungroup', group }),
    },
  ];
}

/** None while the engine keeps no groups. */
export function saveEntry({ extras }: Parts<'extras'>, board: Board, group: string): MenuEntry[] {
  if (!has('savedGroups')) return [];
  // The link is known only once the extras are loaded; before that the label is the plain one.
  // Running the entry goes through `extras.use`, not this early look.
  const linked = extras.now?.savedGroups.linked(board.id, group);
  const label = linked ? t('Salvar grupo… (atualizar “%@”)', linked.name) : t('Salvar grupo…');
  const run = () => extras.use(({ savedGroups }) => void savedGroups.save(board, group).catch(report));
  return [{ label, icon: cardIcon(CardIcon.saveGroup), run }];
}

/**
 * The submenu is passed as a function, so the target workspaces are not listed while the group
 * menu is being put together.
 */
const moveEntry = (submenu: () => MenuEntry[]): MenuEntry => ({
  label: t('Mover grupo para'),
  icon: cardIcon(CardIcon.moveToWorkspace),
  name: 'move',
  submenu,
});

function pinEntries({ intents }: Parts<'intents'>, board: Board, members: readonly string[]): MenuEntry[] {
  const terminals = board.store.view.nodes.filter((node) => node.kind === 'terminal' && members.includes(node.id));
  if (!has('groupPin') || terminals.length === 0) return [];
  // The first pinned terminal in node order is the one that gets the check mark.
  const pinned = terminals.find((node) => node.pinned);
  // Calling `pin` sends nothing; it returns the function that the entry runs when chosen.
  const pin = (node: string, on: boolean) => () => intents.send(board, { kind: 'setPinned', node, pinned: on });
  return [
    {
      label: t('Cartão fixado'),
      icon: cardIcon(CardIcon.pin),
      name: 'pinned',
      title: t('O cartão que um clique no grupo na barra de grupos abre depois dos alertas.'),
      submenu: () => [
        { label: t('Nenhum'), checked: !pinned, run: pinned ? pin(pinned.id, false) : () => {} },
        ...terminals.map((node) => ({
          label: node.title || t('Sem título'),
          checked: node === pinned,
          run: pin(node.id, true),
        })),
      ],
    },
  ];
}

function folderEntries(folders: Parts<'folders'>['folders'], board: Board, members: readonly string[]): MenuEntry[] {
  const { view } = board.store;
  // Members that are not cards are left out before counting, so a group with one card and other
  // nodes gets no folder entry.
  const cards = view.nodes.filter((node) => members.includes(node.id) && isCard(node)).map((node) => node.id);
  if (!has('folders') || cards.length < 2) return [];
  // The set keeps each distinct folder once. Three cards in folder A give just A, and the entry
  // spreads it. Two in A and one outside give two values, and the entry folds all three together;
  // cards that are all outside have no folder to spread and are folded too.
  const [folder, ...others] = new Set(cards.map((id) => folderOf(view, id)));
  if (folder && others.length === 0) {
    return [{ label: t('Espalhar'), icon: cardIcon(CardIcon.spread), run: () => folders.spread(board, folder) }];
  }
  return [{ label: t('Juntar em pasta'), icon: cardIcon(CardIcon.fold), run: () => folders.fold(board, cards) }];
}
