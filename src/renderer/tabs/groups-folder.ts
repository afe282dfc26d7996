/*
 * Draws a foldable list of tab groups in the sidebar: a head row with their number, then a row for
 * each group while it is open. `update` is the one way in; it reads the provider, compares a key
 * and rebuilds the rows only on a difference. Clicks, menus, drops and reordering go back to the
 * provider, and new rows appear at the next `update`. Folding is kept here for each workspace and
 * redraws at once.
 */
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { awayFrom } from '../ui/away.ts';
import { drawn, h } from '../ui/element.ts';
import { iconButton, onClick } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import { CardIcon, cardIcon } from '../ui/icons/card-icons.ts';
import { movable, replaceRows } from '../ui/row-keys.ts';
import { onMenu, sideRow } from '../ui/side-row.ts';
import { tip } from '../ui/tip.ts';
import { groupIcon, groupMarks, type GroupsProvider, type TabsGroupRow } from './groups.ts';
import { acceptTabs } from './tab-data.ts';

const MENU_GAP = 4;

/** The groups of the workspace that shows as tabs, below its row in the sidebar. */
export class TabsGroupsFolder {
  readonly el = h('div', 'tabs-groups-folder');
  private readonly provider: GroupsProvider;
  /** The workspaces whose folder is closed. */
  private readonly closed = new Set<string>();
  /**
   * The state behind the rows now in the element, as JSON.
   */
  private drawnKey = '';

  constructor(provider: GroupsProvider) {
    this.provider = provider;
  }

  update(workspace: string): void {
    const { provider } = this;
    const rows = provider.rows();
    const shown = provider.shown();
    // A workspace not met before is open, as only closed ones are remembered.
    const open = !this.closed.has(workspace);
    // Takes in the rows whole, so a new name, order, signal or count rebuilds the list. Without
    // `open` and `shown` in it, folding or selecting would leave the old rows standing.
    const key = JSON.stringify([workspace, open, shown, rows]);
    if (key === this.drawnKey) return;
    this.drawnKey = key;
    const groups = open ? rows.map((row) => this.row(row, row.group === shown)) : [];
    const order = {
      // The cards without a group have no id to be ordered by. Their row stays out of the items
      // here and is not made movable below.
      items: () => groups.filter(({ group }) => group !== null).map(({ group, el }) => ({ id: group!, els: [el] })),
      enabled: () => has('reorder'),
      away: awayFrom(this.el),
      // No id after the slot means the end of the list, which `reorder` expects as null.
      drop: (id: string, math: { before(id: string, slot: number): string | undefined }, slot: number) =>
        provider.reorder(id, math.before(id, slot) ?? null),
    };
    for (const { group, button } of groups) if (group !== null) movable(button, group, order);
    // A closed folder has no group rows, so the head alone remains; its number still counts them
    // all.
    replaceRows(this.el, [this.head(workspace, rows.length, open), ...groups.map(({ el }) => el)]);
  }

  private head(workspace: string, count: number, open: boolean): HTMLElement {
    const number = h('span', 'number', String(count));
    number.append(drawn('side-chevron', icon('chevronDown', 12, { stroke: 2 })));
    const drawing = icon(open ? 'folderFill' : 'folder', 16);
    const row = sideRow({ icon: drawing, label: t('Grupos'), key: 'tabs-groups', sub: true, trailing: [number] });
    row.ariaExpanded = String(open);
    const help = t(
      'Os grupos deste workspace: um clique mostra as abas de um (⌃⌘1–9); arraste uma aba até um grupo para pô-la nele',
    );
    tip(row, { title: help.replace('⌃⌘1–9', 'Alt 1–9') }, t('Grupos'));
    onClick(row, () => {
      // `delete` answers whether the workspace was closed: if so, it is open now, otherwise it
      // gets added. The `update` that follows sees another `open` and redraws.
      if (!this.closed.delete(workspace)) this.closed.add(workspace);
      this.update(workspace);
    });
    onMenu(row, (at) => this.provider.menu(null, at));
    return row;
  }

  private row(row: TabsGroupRow, selected: boolean): { group: string | null; el: HTMLElement; button: HTMLElement } {
    const { provider } = this;
    const { group, name } = row;
    const key = `tabs-group:${group ?? 'none'}`;
    const button = sideRow({
      icon: groupIcon(16),
      label: name,
      key,
      sub: true,
      selected,
      trailing: groupMarks(row),
    });
    if (selected) button.ariaCurrent = 'true';
    onClick(button, () => provider.select(group));
    onMenu(button, (at) => provider.menu(group, at));
    const more = iconButton(
      cardIcon(CardIcon.more),
      { title: t('Renomear, salvar, mover ou desfazer o grupo') },
      (pressed) => {
        // Measured at the press, as the row may have moved since it was drawn. A button that ends
        // at 100 puts the menu at 104.
        const { left, bottom } = pressed.getBoundingClientRect();
        provider.menu(group, { x: left, y: bottom + MENU_GAP });
      },
    );
    const el = h('div', 'tabs-group-row');
    el.append(button, more);
    // The whole row takes the tab, the button for more included.
    acceptTabs(el, (card) => provider.drop(card, group));
    return { group, el, button };
  }
}
