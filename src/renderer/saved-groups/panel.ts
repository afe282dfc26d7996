/*
 * Draws the side panel that lists the saved groups of the workspace on screen and hands what the
 * person does with them to its host. It keeps only the search text, the open row and a snapshot of
 * the last drawing; groups and workspaces are read from the host at each drawing. mount(),
 * render(), toggleRow(), typing and a timer all end in renderList(), which compares a new snapshot
 * with the last one and leaves the page alone when they are equal. When they differ, the rows are
 * built anew, and scroll position and keyboard focus are carried over. An open row also gets a
 * picture, its card lines and a menu.
 */
import type { Summary } from '../../shared/answers.ts';
import { savedMatches, type SavedGroup, type SavedGroupsList } from '../../shared/saved-groups.ts';
import { conversationAge } from '../base/age.ts';
import { t } from '../base/i18n.ts';
import { withKeys } from '../base/shortcuts.ts';
import { joined } from '../cards/texts.ts';
import { drawn, h } from '../ui/element.ts';
import { button, iconButton, onClick } from '../ui/forms.ts';
import { cloudIcon } from '../ui/icons.ts';
import { showMenu, type MenuEntry } from '../ui/menu.ts';
import { emptyNote, filterField, panelHeader } from '../ui/panel.ts';
import { drawUnpressed } from '../ui/press.ts';
import { walkRows } from '../ui/row-keys.ts';
import { SidePanel } from '../ui/side-panel.ts';
import { savedCardLines, type PlaceName } from './card-line.ts';
import { groupPicture } from './picture.ts';

export interface SavedPanelHost {
  /** The workspace on screen. */
  workspace(): Summary | null;
  /** null while none was read. */
  list(): SavedGroupsList | null;
  workspaces(): readonly Summary[];
  readonly placeName: PlaceName;
  /** Without a workspace: into the one on screen. */
  open(group: SavedGroup, into?: string): void;
  edit(group: SavedGroup): void;
  move(group: SavedGroup, to: string): void;
  remove(group: SavedGroup): void;
  close(): void;
}

const ICON = cloudIcon('bookmark', 17, { stroke: 1.6 });
/**
 * How often the list is looked at again so that texts such as the age of a group move on. A round
 * in which no text changed ends at the snapshot comparison.
 */
const AGES_MS = 30_000;
const PICTURE_WIDTH = 362;
/** With fewer groups a search would be more work than looking. */
const MOST_UNSEARCHED = 3;

/** The saved groups of the workspace on screen. */
export class SavedGroupsPanel {
  private readonly host: SavedPanelHost;
  private readonly panel: SidePanel;
  private readonly head = h('div');
  private readonly filter: HTMLElement;
  private readonly listEl = h('div', 'saved-list');
  private query = '';
  private openRow: string | null = null;
  /**
   * The snapshot of what the list shows now, as JSON. It starts empty, which no snapshot equals,
   * so the first drawing goes through.
   */
  private drawn = '';

  constructor(host: SavedPanelHost) {
    this.host = host;
    const label = t('Grupos salvos');
    this.panel = new SidePanel({ name: 'saved', label, toggle: '[data-saved-toggle]', close: () => host.close() });
    this.filter = filterField(t('Buscar no nome ou na descrição'), (text) => {
      this.query = text;
      this.renderList();
    }).el;
    this.panel.el.append(this.head, this.filter, this.listEl);
    walkRows(this.panel.el, 'button');
  }

  mount(parent: HTMLElement): void {
    this.panel.mount(parent);
    this.render();
    this.panel.every(AGES_MS, () => this.renderList());
  }

  dispose(): void {
    this.panel.dispose();
  }

  render(): void {
    const { head, host } = this;
    const name = host.workspace()?.name ?? '';
    // The header depends on the name alone, so it is rebuilt only when that changes. The attribute
    // is undefined at first, which differs even from an empty name, so the first call draws the
    // header.
    if (head.dataset.workspace !== name) {
      head.dataset.workspace = name;
      const header = panelHeader({
        icon: ICON,
        title: t('Grupos salvos'),
        subtitle: t('%@ · grupos guardados para abrir de novo', name),
        closeTitle: withKeys(t('Fechar os grupos salvos (⇧⌘Y)')),
        close: () => host.close(),
      });
      head.replaceChildren(header);
    }
    this.renderList();
  }

  toggleRow(id: string): void {
    // A single id is kept, so opening one row closes the one that was open.
    this.openRow = this.openRow === id ? null : id;
    this.renderList();
  }

  /** Rows that would look the same stay, with the keyboard in them. */
  private renderList(): void {
    const { filter, host, listEl, openRow } = this;
    const list = host.list();
    // Undefined without a workspace on screen; then no group matches and the empty note is shown.
    const workspace = host.workspace()?.id;
    const own = list?.groups.filter((group) => group.workspace === workspace) ?? [];
    const searched = own.length > MOST_UNSEARCHED;
    // While the search field is hidden its text is ignored. If a fourth group is deleted during a
    // search, the other three are shown whatever the field still holds.
    const shown = searched ? own.filter((group) => savedMatches(group, this.query)) : own;
    const ages = shown.map(({ savedAt }) => conversationAge(savedAt));
    // Whatever the rows are drawn from has to be in here, or a change of it would not show. The
    // ages are in it because they change without the data changing, the query because the empty
    // note depends on it.
    const drawn = JSON.stringify([shown, ages, list?.copying, openRow, searched, this.query, host.workspaces()]);
    if (drawn === this.drawn) return;
    this.drawn = drawn;
    filter.hidden = !searched;
    const rows = shown.map((group) => this.row(group, list?.copying.includes(group.id) === true));
    drawUnpressed(listEl, () => {
      // Read inside the callback, right before the old rows go, because replacing them loses both
      // the scroll position and the focus.
      const { scrollTop } = listEl;
      const focused = this.focusedButton();
      listEl.replaceChildren(...(rows.length > 0 ? rows : [emptyNote(ICON, this.emptyText(searched))]));
      listEl.scrollTop = scrollTop;
      focused?.();
    });
  }

  private emptyText(searched: boolean): string {
    return searched && this.query.trim() !== ''
      ? t('Nada com esse texto.')
      : t('Nenhum grupo salvo neste workspace. Para salvar um, clique no nome do grupo no canvas e use Salvar grupo.');
  }

  private row(group: SavedGroup, copying: boolean): HTMLElement {
    const { id, name, details, savedAt, nodes, cameFrom } = group;
    const isOpen = this.openRow === id;
    const el = h('div', isOpen ? 'saved-row open' : 'saved-row');
    // focusedButton() finds the row again by this id, and the button in it by its `name`, so each
    // button that should keep the focus needs a name.
    el.dataset.saved = id;
    const head = h('button', 'saved-head');
    head.type = 'button';
    head.name = 'head';
    head.ariaExpanded = String(isOpen);
    const facts = joined(
      t('Salvo %@', conversationAge(savedAt)),
      nodes.length === 1 ? t('1 cartão') : t('%lld cartões', nodes.length),
      cameFrom === null ? '' : t('veio do %@, excluído', cameFrom),
      copying ? t('copiando as conversas…') : '',
    );
    head.append(h('div', 'saved-name', name));
    if (details) head.append(h('div', 'saved-details', details));
    head.append(h('div', 'saved-facts', facts));
    onClick(head, () => this.toggleRow(id));
    el.append(head);
    if (isOpen) el.append(...this.content(group));
    return el;
  }

  private content(group: SavedGroup): HTMLElement[] {
    const { host } = this;
    const lines = h('div', 'saved-lines');
    lines.append(...savedCardLines(group.nodes, host.placeName));
    const here = button(t('Abrir aqui'), 'primary small', () => host.open(group), 'open-here');
    here.prepend(drawn('', cloudIcon('openHere', 13, { stroke: 1.9 })));
    const more = iconButton(
      cloudIcon('ellipsis', 16),
      { title: t('Mais') },
      (el) => showMenu(this.menu(group), { at: el.getBoundingClientRect(), align: 'right', name: 'saved-group' }),
      'more',
    );
    const bar = h('div', 'saved-bar');
    bar.append(here, h('span', 'grow'), more);
    return [groupPicture(group, PICTURE_WIDTH), lines, bar];
  }

  private menu(group: SavedGroup): MenuEntry[] {
    const { host } = this;
    // One entry for each workspace except `but`. Both lists are made when the menu opens, so they
    // follow the workspaces of that moment.
    const others = (but: string | undefined, run: (to: string) => void): MenuEntry[] =>
      host
        .workspaces()
        .filter(({ id }) => id !== but)
        .map(({ id, name }) => ({ label: name, run: () => run(id) }));
    // The workspace on screen is left out because the button "Abrir aqui" already opens there. An
    // empty list drops its whole submenu below.
    const places = others(host.workspace()?.id, (into) => host.open(group, into));
    const lists = others(group.workspace, (to) => host.move(group, to));
    return [
      ...(places.length > 0 ? [{ label: t('Abrir em'), name: 'open-in', submenu: () => places }] : []),
      { label: t('Editar nome e descrição…'), run: () => host.edit(group) },
      ...(lists.length > 0 ? [{ label: t('Mover para'), name: 'move-to', submenu: () => lists }] : []),
      'separator',
      { label: t('Excluir…'), danger: true, run: () => host.remove(group) },
    ];
  }

  /** Puts the keyboard back on the same button of the same row after the rows were drawn anew. */
  private focusedButton(): (() => void) | null {
    const focused = document.activeElement;
    const row = focused?.closest<HTMLElement>('.saved-row');
    if (!row || !this.listEl.contains(row)) return null;
    // Taken now, since the focused element leaves the page before the returned function runs.
    const { name } = focused as HTMLButtonElement;
    return () => {
      const again = [...this.listEl.children].find((one) => (one as HTMLElement).dataset.saved === row.dataset.saved);
      const button = again?.querySelector<HTMLElement>(`button[name="${name}"]`);
      // If the row is gone, or has closed and lost its inner buttons, the panel itself takes the
      // focus, so that keys still reach it.
      (button ?? this.panel.el).focus({ preventScroll: true });
    };
  }
}
