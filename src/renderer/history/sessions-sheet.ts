// All conversations with coding agents, on every machine: projects, the list, and the end of the chosen one.

import { shortFolder, type HistorySessions, type SessionEntry } from '../../shared/history.ts';
import { report } from '../../shared/report.ts';
import { sameTarget, type Target } from '../../shared/target.ts';
import { conversationAge } from '../base/age.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { agentName, joined } from '../cards/texts.ts';
import { claim, drawn, h, listen } from '../ui/element.ts';
import { onClick, Segmented } from '../ui/forms.ts';
import { hicon, icon } from '../ui/icons.ts';
import { emptyNote, filterField } from '../ui/panel.ts';
import { replaceRows, walkRows } from '../ui/row-keys.ts';
import { Sheet } from '../ui/sheet.ts';
import { tip } from '../ui/tip.ts';
import { SessionDetail, type SessionDetailHost } from './session-detail.ts';
import { statusLine } from './session-status.ts';
import { SessionsState, type Project } from './sessions-state.ts';

/**
 * Adds to the needs of the detail what the list and the projects ask for.
 */
export interface SessionsSheetHost extends SessionDetailHost {
  /** `scan` also searches the machines; null without a readable answer. */
  load(scan: boolean): Promise<HistorySessions | null>;
  online(target: Target): boolean;
  closed(): void;
}

/** Nobody reads on so far, and each key in the search draws the list anew. */
const MOST_ROWS = 200;

/**
 * `reload` puts the engine's answer into `state`, and the render methods draw the columns from
 * there. A click, a key or a filter changes `state` first and then draws the columns that depend
 * on it; nothing is kept in the rows themselves. The sheet has to be open for an answer to be
 * taken in.
 */
export class SessionsSheet {
  private readonly host: SessionsSheetHost;
  private readonly state: SessionsState;
  private readonly sheet: Sheet;
  private readonly filter: ReturnType<typeof filterField>;
  private readonly projects = h('div', 'sessions-scroll');
  private readonly scanning = h('div', 'sessions-scanning');
  private readonly list = h('div', 'sessions-scroll');
  private readonly detail: SessionDetail;

  /** `selected`: the conversation to show first. */
  constructor(host: SessionsSheetHost, selected: string | null = null) {
    const { list, projects, scanning } = this;
    this.host = host;
    this.state = new SessionsState(selected);
    // The detail closes the whole sheet before it hands a conversation on.
    this.detail = new SessionDetail(host, () => this.close());
    this.sheet = new Sheet({
      icon: hicon('sessions', 17, 1.6),
      title: t('Todas as sessões'),
      name: 'sessions',
      onClose: () => host.closed(),
    });
    const { backdrop, el } = this.sheet;
    backdrop.classList.add('large');
    el.classList.add('sessions');
    this.filter = filterField(t('Buscar em todas as conversas'), (text) => {
      // The state comes first, as both drawings read their entries from it.
      this.state.query = text;
      this.renderList();
      this.renderDetail();
    });
    // The search field has the focus from the start, so the arrows and Enter have to be caught
    // here.
    listen(this.filter.input, 'keydown', (event) => this.searchKey(event));
    const segments = new Segmented(
      [
        { value: 'all', label: t('Todas') },
        { value: 'open', label: t('Abertas') },
        { value: 'archived', label: t('Arquivadas') },
        { value: 'outside', label: t('De fora') },
      ],
      'all',
      'status',
    );
    for (const [status, button] of segments.buttons) button.dataset.filter = status;
    tip(segments.buttons.get('outside')!, { title: t('De fora do Kestrun') });
    segments.onChange = (status) => {
      this.state.status = status as SessionsState['status'];
      this.renderList();
      this.renderDetail();
    };
    const left = h('div', 'sessions-projects');
    left.append(head(), projects);
    const middle = h('div', 'sessions-list');
    middle.append(this.filter.el, segments.el, scanning, list);
    el.replaceChildren(left, middle, this.detail.el);
    walkRows(projects, 'button');
    walkRows(list, 'button');

    // A press inside the sheet bubbles up to here too, but with another target, and must not close
    // it.
    listen(backdrop, 'pointerdown', (event) => event.target === backdrop && this.close());
  }

  open(): void {
    // Drawn before there is data: the list says that it is searching until the first answer.
    this.render();
    this.sheet.open(this.filter.input);
    this.reload(true).catch(report);
  }

  close(): void {
    this.sheet.close();
  }

  /**
   * Without `scan` the list is read again and no machines are searched.
   */
  async reload(scan = false): Promise<void> {
    const data = await this.host.load(scan);
    // A failed load leaves the old list standing, and an answer after closing is of no use.
    if (!data || !this.sheet.isOpen) return;
    this.state.data = data;
    // From here on an empty list may say that there is nothing, unless machines are still being
    // searched.
    this.state.loaded = true;
    this.render();
  }

  private render(): void {
    this.renderProjects();
    this.renderScanning();
    this.renderList();
    this.renderDetail();
  }

  private renderProjects(): void {
    const { host, state } = this;
    const { scanning, entries } = state.data;
    // Each machine gives a heading, followed by the rows of its projects.
    const rows = state.machines.flatMap(({ target, projects }) => {
      const machine = h('div', 'sessions-machine');
      machine.append(h('span', host.online(target) ? 'dot running' : 'dot'), h('span', 'cut', host.placeName(target)));
      if (scanning.some((one) => sameTarget(one, target))) machine.append(h('span', 'spinner'));
      return [machine, ...projects.map(({ project, count }) => this.projectRow(project, count))];
    });
    // The null project stands for all of them and comes first, with the count of all entries,
    // whatever the filters are.
    replaceRows(this.projects, [this.projectRow(null, entries.length), ...rows]);
  }

  private projectRow(project: Project | null, count: number): HTMLElement {
    const { state } = this;
    const row = h('button', 'side-row');
    row.type = 'button';
    const chosen = state.project;
    // Compared by content, since a reload brings new objects. If either is null, they match just
    // when both are.
    const selected = project && chosen ? isSame(project, chosen) : project === chosen;
    row.classList.toggle('selected', selected);
    // '*' for all projects, ':/srv/site' on this computer, 'prod:/srv/site' on a server with the
    // alias prod. The machine is part of it because two of them may have the same folder.
    row.dataset.key = row.dataset.project = project ? `${hostOf(project.target)}:${project.folder}` : '*';
    const label = h('span', 'grow cut', project ? shortFolder(project.folder) : t('Todos os projetos'));
    const symbol = project ? icon('folder', 14, { stroke: 1.6 }) : hicon('stack', 14);
    row.append(drawn('ico', symbol), label, h('span', 'number', String(count)));
    if (project) {
      label.classList.add('cut-start');
      // The label has the short form; the whole path is in the tooltip.
      row.title = project.folder;
    }
    onClick(row, () => {
      state.project = project;
      // Everything, since the selected row in this column changes as well.
      this.render();
    });
    return row;
  }

  private renderScanning(): void {
    const { scanning, state } = this;
    // `map` has made a new array, so sorting leaves the order in the state alone.
    const names = state.data.scanning.map((target) => this.host.placeName(target)).sort();
    scanning.hidden = names.length === 0;
    const text = h('span', 'cut', t('Procurando conversas em %@…', names.join(', '))); // there may be many machines
    scanning.replaceChildren(h('span', 'spinner'), text);
  }

  private renderList(): void {
    const { state } = this;
    const { shown } = state;
    const now = Date.now();
    // With nothing chosen the first row is marked. A chosen one that the filters hide leaves no
    // row marked.
    const highlighted = state.selected ?? shown[0]?.id;
    const rows: HTMLElement[] = shown
      .slice(0, MOST_ROWS)
      .map((entry) => this.entryRow(entry, entry.id === highlighted, now));
    // Of 230 matches 200 are drawn and the note speaks of 30 more. The note on older ones waits
    // until no match is held back.
    const more = shown.length - rows.length;
    const older = state.data.older;
    if (more > 0) rows.push(h('div', 'empty', t('E mais %lld: busque para chegar a elas.', more)));
    else if (rows.length > 0 && older > 0)
      rows.push(h('div', 'empty', t('Há mais %lld, antigas demais para esta lista.', older)));
    // An empty list is no final answer before the first load or while machines are being searched.
    const searching = !state.loaded || state.data.scanning.length > 0;
    const empty = emptyNote('sessions', searching ? t('Procurando…') : t('Nenhuma conversa aqui.'));
    // Read before the rows are replaced and put back after, or each key and reload could throw the
    // list back to its top.
    const { scrollTop } = this.list;
    replaceRows(this.list, rows.length > 0 ? rows : [empty]);
    this.list.scrollTop = scrollTop;
  }

  /**
   * `now` is taken once per drawing, so the ages in all rows are measured from the same moment.
   */
  private entryRow(entry: SessionEntry, selected: boolean, now: number): HTMLElement {
    const { host } = this;
    const row = h('button', selected ? 'talk-row selected' : 'talk-row');
    row.type = 'button';
    row.dataset.key = row.dataset.entry = entry.id;
    if (selected) row.ariaCurrent = 'true';
    const top = h('div', 'history-line');
    const age = entry.status === 'open' ? t('agora') : conversationAge(entry.updated, now);
    top.append(h('span', 'history-title cut', entry.title), h('span', 'history-age', age));
    const about = joined(agentName(entry.agent), host.placeName(entry.target), shortFolder(entry.folder));
    row.append(top, h('div', 'history-about cut', about), statusLine(entry, host));
    onClick(row, () => this.choose(entry));
    return row;
  }

  private choose({ id }: SessionEntry): void {
    this.state.selected = id;
    this.renderList();
    this.renderDetail();
  }

  /** The arrows choose while the search keeps the keyboard; Enter opens the chosen one. */
  private searchKey(event: KeyboardEvent): void {
    // Other keys give undefined and go on to the field as ordinary typing; Enter is a step of 0,
    // so it stays on the chosen row.
    const step = { ArrowUp: -1, ArrowDown: 1, Enter: 0 }[event.key];
    // While an input method composes a character, the arrows and Enter belong to it.
    if (step === undefined || event.isComposing) return;
    claim(event);
    const { entry, shown } = this.state;
    const at = shown.findIndex(({ id }) => id === entry?.id);
    // A chosen conversation that the search has hidden gives -1, and the first row is taken. Up
    // from the first row or down from the last finds nothing, and the choice stays.
    const next = at < 0 ? shown[0] : shown[at + step];
    if (next) this.choose(next);
    // Looked up after `choose`, which has replaced the rows. There may be none, as when the choice
    // lies beyond the drawn ones.
    this.list.querySelector('.selected')?.scrollIntoView({ block: 'nearest' });
    // `choose` has already drawn the detail, so its main button belongs to `next`. With an empty
    // list Enter opens nothing, even if the detail still shows a conversation.
    if (step === 0 && next) this.detail.open();
  }

  /**
   * Cheap to call after each change: the detail skips the drawing if it would look the same.
   */
  private renderDetail(): void {
    this.detail.show(this.state.entry);
  }
}

/**
 * Empty for whatever is not a server, which is where the leading ':' in the keys of local projects
 * comes from.
 */
const hostOf = (target: Target): string => (target.kind === 'host' ? target.alias : '');

const isSame = (one: Project, other: Project): boolean =>
  one.folder === other.folder && sameTarget(one.target, other.target);

function head(): HTMLElement {
  const el = h('div', 'sessions-head');
  const titles = h('div', 'hp-titles');
  // The subtitle names the two agents unless the feature for more of them is on.
  const about = has('moreAgents')
    ? t('Todos os agentes, em todos os servidores')
    : t('Claude Code e Codex, em todos os servidores');
  titles.append(h('div', 'hp-title', t('Todas as sessões')), h('div', 'hp-subtitle', about));
  el.append(drawn('sheet-icon', hicon('sessions', 17, 1.6)), titles);
  return el;
}
