import type { SessionCount } from '../../shared/machine-records.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { allServerSections, type Server, serverAddress, type ServerBook, serverName } from '../machines/book.ts';
import { awayFrom } from '../ui/away.ts';
import { drawn, h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import { type MenuEntry, showMenu } from '../ui/menu.ts';
import type { ReorderEntry, ReorderList } from '../ui/reorder.ts';
import { movable, replaceRows } from '../ui/row-keys.ts';
import { onMenu, sideRow, spinner, terminalCount } from '../ui/side-row.ts';
import { tip } from '../ui/tip.ts';
import { TIPS } from '../ui/tips.ts';
import type { SidebarCallbacks } from './callbacks.ts';
import type { Filter } from './filter.ts';
import { SideSection } from './section.ts';
import { serverMenu } from './server-menu.ts';
import { emptyKey, groupKey, placeGroup, placeServer, serverKey } from './server-order.ts';

const LOCAL_KEY = '';

interface Folder {
  name: string;
  /** Its head, and while it is open the rows below. */
  els: HTMLElement[];
}

/** The rows of one drawing that can be dragged, in screen order. */
interface Drawing {
  rows: HTMLElement[];
  folders: Folder[];
}

export class MachinesSection {
  readonly section: SideSection;
  private readonly callbacks: SidebarCallbacks;
  private readonly filter: Filter;
  private readonly closedGroups = new Set<string>();
  /** By alias; this computer has the empty one. */
  private sessions: ReadonlyMap<string, number> = new Map();
  private withoutTmux: ReadonlySet<string> = new Set();
  private book: ServerBook | null = null;

  constructor(callbacks: SidebarCallbacks, filter: Filter) {
    this.callbacks = callbacks;
    this.filter = filter;
    this.section = new SideSection({
      title: t('Servidores'),
      menu: () => this.menu(),
      add: {
        tip: TIPS.newServer(),
        run: (button) => (has('serverGroups') ? callbacks.onServerAddPanel(button) : callbacks.onServerAdd()),
      },
    });
    this.section.el.hidden = true;
  }

  /** Without a book the engine knows no machines, and the section is gone. */
  setBook(book: ServerBook | null): void {
    this.book = book;
    this.section.el.hidden = !book;
    this.render();
  }

  setSessions(counts: readonly SessionCount[]): void {
    const key = ({ target }: SessionCount) => (target.kind === 'host' ? target.alias : LOCAL_KEY);
    const sessions = new Map(counts.map((count) => [key(count), count.count]));
    const withoutTmux = new Set(counts.filter(({ tmux }) => tmux === false).map(key));
    const same =
      sessions.size === this.sessions.size &&
      [...sessions].every(([machine, count]) => this.sessions.get(machine) === count) &&
      withoutTmux.size === this.withoutTmux.size &&
      [...withoutTmux].every((machine) => this.withoutTmux.has(machine));
    if (same) return;
    this.sessions = sessions;
    this.withoutTmux = withoutTmux;
    this.render();
  }

  render(): void {
    const { book } = this;
    if (!book) return this.section.list.replaceChildren();
    const drawing: Drawing = { rows: [], folders: [] };
    const here = this.filter.matches(t('Este computador')) ? [this.localRow()] : [];
    for (const { group, servers } of allServerSections(book)) {
      const shown = servers.filter((server) => this.matches(server));
      if (group === null) drawing.rows.push(...shown.map((server) => this.serverRow(server, drawing)));
      else this.drawGroup(group, servers, this.filter.matches(group) ? servers : shown, drawing);
    }
    replaceRows(this.section.list, [...here, ...drawing.rows]);
  }

  private matches({ name, alias, host }: Server): boolean {
    return [name, alias, host].some((text) => this.filter.matches(text));
  }

  private menu(): MenuEntry[] {
    const { onServerAdd, onNewServerGroup, onImportSSH } = this.callbacks;
    const add = { label: t('Novo servidor…'), run: onServerAdd };
    if (!has('serverGroups')) return [add];
    return [
      add,
      { label: t('Novo grupo…'), run: onNewServerGroup },
      { label: t('Importar do ~/.ssh/config'), run: onImportSSH },
    ];
  }

  private localRow(): HTMLElement {
    const count = this.withoutTmux.has(LOCAL_KEY)
      ? [h('span', 'number', t('sem tmux'))]
      : terminalCount(this.sessions.get(LOCAL_KEY) ?? 0);
    const row = sideRow({ icon: icon('laptop', 18), label: t('Este computador'), key: 'local', trailing: count });
    const open = () => this.callbacks.onServerTerminal(null);
    tip(row, { title: t('Novo terminal neste computador') }, t('Este computador'));
    onClick(row, open);
    onMenu(row, (at) => showMenu([{ label: t('Novo terminal…'), run: open }], { at, name: 'server' }));
    return row;
  }

  private serverRow(server: Server, drawing: Drawing, sub = false): HTMLElement {
    const book = this.book!;
    const state = book.stateOf(server);
    const row = sideRow({
      icon: icon('server', 18),
      label: serverName(server),
      key: serverKey(server.id),
      sub,
      trailing: state === 'connecting' ? [spinner()] : terminalCount(this.sessions.get(server.alias) ?? 0),
    });
    row.dataset.state = state;
    const dot = { connected: 'running', failed: 'failed' }[state];
    if (dot) row.querySelector('.ico')!.append(h('i', `dot ${dot}`));
    const status = book.statusText(server);
    tip(row, { title: serverAddress(server), line: status }, `${serverName(server)}, ${status}`);
    onClick(row, () => this.callbacks.onServerTerminal(server));
    onMenu(row, (at) => showMenu(serverMenu(server, book, this.callbacks), { at, name: 'server' }));
    movable(row, serverKey(server.id), {
      ...this.order(() => drawing.rows.map((el) => ({ id: el.dataset.key!, els: [el] }))),
      drop: (_, math, slot) => this.dropServer(server.id, math.after(serverKey(server.id), slot)),
    });
    return row;
  }

  /** While the filter narrows, a group shows open and only with what matches. */
  private drawGroup(name: string, servers: readonly Server[], members: readonly Server[], drawing: Drawing): void {
    if (this.filter.active && members.length === 0) return;
    const open = this.filter.active || !this.closedGroups.has(name);
    const els = [this.groupHead(name, servers.length, open, drawing)];
    if (open) els.push(...members.map((server) => this.serverRow(server, drawing, true)));
    if (open && servers.length === 0) {
      const empty = h('div', 'side-row sub side-empty', t('Vazio: arraste servidores para cá'));
      empty.dataset.key = emptyKey(name);
      els.push(empty);
    }
    drawing.rows.push(...els);
    drawing.folders.push({ name, els });
  }

  private groupHead(name: string, count: number, open: boolean, drawing: Drawing): HTMLElement {
    const number = h('span', 'number', String(count));
    number.append(drawn('side-chevron', icon('chevronDown', 12, { stroke: 2 })));
    const row = sideRow({
      icon: icon(open ? 'folderFill' : 'folder', 18),
      label: name,
      key: groupKey(name),
      trailing: [number],
    });
    row.ariaExpanded = String(open);
    const title =
      count === 1
        ? t('%@: 1 servidor. Arraste servidores para cá.', name)
        : t('%@: %lld servidores. Arraste servidores para cá.', name, count);
    tip(row, { title });
    onClick(row, () => {
      if (!this.closedGroups.delete(name)) this.closedGroups.add(name);
      this.render();
    });
    onMenu(row, (at) => this.groupMenu(name, at));
    movable(row, groupKey(name), {
      ...this.order(() => drawing.folders.map((folder) => ({ id: groupKey(folder.name), els: folder.els }))),
      drop: (id, math, slot) => this.dropGroup(name, math.before(id, slot)),
    });
    return row;
  }

  private groupMenu(group: string, at: { x: number; y: number }): void {
    if (!has('serverGroups')) return;
    const run = (action: 'newServer' | 'rename' | 'delete') => () => this.callbacks.onServerGroupMenu(action, group);
    const entries: MenuEntry[] = [
      { label: t('Novo servidor neste grupo…'), run: run('newServer') },
      'separator',
      { label: t('Renomear grupo…'), run: run('rename') },
      { label: t('Apagar grupo'), run: run('delete'), danger: true },
    ];
    showMenu(entries, { at, name: 'server-group' });
  }

  private order(items: () => ReorderEntry[]): Omit<ReorderList, 'axis' | 'drop'> {
    return { items, enabled: () => has('reorder') && !this.filter.active, away: awayFrom(this.section.list) };
  }

  private dropServer(id: string, after: string | undefined): void {
    const { servers, groups, group } = placeServer(this.book!, id, after, (name) => this.closedGroups.has(name));
    if (group !== null) this.closedGroups.delete(group);
    this.callbacks.onServerOrder(servers, groups);
  }

  private dropGroup(name: string, before: string | undefined): void {
    const { servers, groups } = placeGroup(this.book!, name, before?.slice(2));
    this.callbacks.onServerOrder(servers, groups);
  }
}
