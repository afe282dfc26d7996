/*
 * Shows one archived workspace in a sheet: a thumbnail, its notes, its terminals and the cards
 * closed earlier, with buttons to restore, delete, stop or reopen. The constructor builds the
 * frame once; open() then draws it empty, loads the workspace and its history, and draws again as
 * answers arrive. Everything that is drawn comes from the summary and the two fields workspace and
 * history, so a change is made by setting a field and calling render(). The sheet does no work on
 * the archive itself: each action goes through the host, which also tells whether a deletion took
 * place.
 */
import type { Summary } from '../../shared/answers.ts';
import { drawnNodes } from '../../shared/folders.ts';
import type { ArchivedWorkspace, HistoryCard, HistoryList } from '../../shared/history.ts';
import { report } from '../../shared/report.ts';
import type { Target } from '../../shared/target.ts';
import type { Node, Workspace } from '../../shared/workspace.ts';
import { conversationAge } from '../base/age.ts';
import { t } from '../base/i18n.ts';
import { displayAgentLabel, joined, noteLine } from '../cards/texts.ts';
import { tintIcon } from '../ui/colors.ts';
import { drawn, h } from '../ui/element.ts';
import { button } from '../ui/forms.ts';
import { hicon, icon, workspaceIcon } from '../ui/icons.ts';
import { showMenu } from '../ui/menu.ts';
import { openAttachment } from '../ui/open-guard.ts';
import { sectionTitle } from '../ui/panel.ts';
import { replaceRows } from '../ui/row-keys.ts';
import { Sheet } from '../ui/sheet.ts';
import { thumbnail } from './thumbnail.ts';

export interface ArchivedSheetHost {
  open(id: string): Promise<Workspace | null>;
  /** `connect` also asks machines that are not connected. */
  history(id: string, connect: boolean): Promise<HistoryList | null>;
  /** The workspaces of the list. */
  active(): readonly Summary[];
  placeName(target: Target): string;
  restore(id: string): void;
  /** Answers whether the workspace is gone. */
  deleteForever(id: string, name: string): Promise<boolean>;
  stop(id: string, node: string): Promise<unknown>;
  /** One card leaves the archived workspace for another. */
  reopenIn(id: string, node: string, into: string): void;
}

const isTerminal = (node: Node): boolean => node.kind === 'terminal';
const isNote = (node: Node): boolean => node.kind === 'note';

/** One archived workspace: how it looked, what it holds, what still runs. */
export class ArchivedSheet {
  private readonly host: ArchivedSheetHost;
  private readonly summary: ArchivedWorkspace;
  private readonly sheet: Sheet;
  private readonly picture = h('div');
  private readonly notes = h('div', 'archived-notes');
  private readonly cards = h('div', 'archived-cards');
  /**
   * Null until the host has answered, and still null if it could not open the workspace; render()
   * then draws no nodes.
   */
  private workspace: Workspace | null = null;
  /**
   * Tells which terminals run and which cards were closed earlier. A failed later read does not
   * clear it.
   */
  private history: HistoryList | null = null;

  constructor(host: ArchivedSheetHost, summary: ArchivedWorkspace) {
    const { id, name, icon: symbol, color } = summary;
    this.host = host;
    this.summary = summary;
    // Shared by the restore button and the sheet's submit. The sheet closes before the host
    // starts, so it does not wait for the restoring to end.
    const restore = () => {
      this.sheet.close();
      host.restore(id);
    };
    this.sheet = new Sheet({
      icon: icon(workspaceIcon(symbol), 20, { stroke: 1.6 }),
      title: name,
      width: 780,
      name: 'archived-workspace',
      onSubmit: restore,
    });
    const { backdrop, body, el, footerLeft, footerRight } = this.sheet;
    backdrop.classList.add('large');
    tintIcon(el.querySelector('.sheet-icon')!, color);
    const caption = t('Restaurar põe tudo de volta assim, e cada cartão retoma a sua conversa.');
    const look = h('div');
    look.append(sectionTitle(t('Como estava o canvas')), this.picture, h('div', 'archived-caption', caption));
    const right = h('div', 'grow');
    right.append(sectionTitle(t('Notas')), this.notes);
    const band = h('div', 'archived-band');
    band.append(look, right);
    body.append(band, sectionTitle(t('Cartões')), this.cards);
    footerLeft.append(button(t('Excluir de vez…'), 'secondary danger-text', () => void this.remove(), 'delete'));
    const primary = button(t('Restaurar o espaço'), 'primary primary-action', restore, 'restore');
    primary.prepend(drawn('', hicon('undo', 12, 2.1)));
    footerRight.append(
      button(t('Fechar'), 'secondary', () => this.sheet.close(), 'close'),
      primary,
    );
  }

  async open(): Promise<void> {
    const { host, sheet } = this;
    const { id } = this.summary;
    sheet.open(sheet.el); // Enter restores at once
    // Drawn before anything is loaded, so the title, the age and the buttons are there while the
    // host works.
    this.render();
    // Both fields are set together once both answers are in. The history is first read without
    // asking machines that are not connected, so that this drawing need not wait for them.
    [this.workspace, this.history] = await Promise.all([host.open(id), host.history(id, false)]);
    this.render();
    // The second read does ask those machines, and may change which terminals count as running.
    await this.reload(true);
  }

  private async reload(connect: boolean): Promise<void> {
    const history = await this.host.history(this.summary.id, connect);
    // Without an answer the last known history stays on show instead of an empty one.
    if (!history) return;
    this.history = history;
    this.render();
  }

  private async remove(): Promise<void> {
    const { id, name } = this.summary;
    // When the person gives up or the deletion fails, the host answers false and the sheet stays
    // open.
    if (await this.host.deleteForever(id, name)) this.sheet.close();
  }

  private render(): void {
    const nodes = this.workspace?.nodes ?? [];
    const terminals = nodes.filter(isTerminal);
    const notes = nodes.filter(isNote);
    // Without a history this is an empty set, so terminals are drawn as stopped until the host has
    // told more.
    const running = new Set(this.history?.running);
    this.sheet.setSubtitle(this.subtitle(terminals, notes.length, running));
    this.picture.replaceChildren(thumbnail(this.workspace ? [...drawnNodes(this.workspace).values()] : []));
    const noteRows = notes.map((note) => noteRow(this.summary.id, note));
    // Terminals come from the archived workspace itself; cards closed before it was archived come
    // from its history and follow below. The text for an empty list appears when both are empty.
    const rows = [
      ...terminals.map((node) => this.cardRow(node, running.has(node.id))),
      ...(this.history?.cards ?? []).map((card) => this.closedRow(card)),
    ];
    this.fill(this.notes, noteRows, t('Sem notas.'));
    this.fill(this.cards, rows, t('Sem terminais.'));
  }

  /** What is told late leaves the keyboard and the view where they are. */
  private fill(list: HTMLElement, rows: readonly HTMLElement[], none: string): void {
    // Read before the rows are replaced and set again at the end, since a list that is emptied can
    // lose its scroll position.
    const { scrollTop } = list;
    for (const row of rows) {
      // The same button name occurs in many rows, so the key adds the node's id: the stop button
      // of node n1 gets 'stop n1'.
      for (const el of row.querySelectorAll('button')) el.dataset.key = `${el.name} ${row.dataset.node}`;
    }
    // The row that holds the focus, found before it is replaced. It is undefined when the focus is
    // outside any row.
    const used = document.activeElement?.closest<HTMLElement>('[data-node]')?.dataset.node;
    // A focused button may be gone from the new row: once a terminal has stopped, its stop button
    // is missing. The last button of the same row then stands in, here the one for reopening. If
    // this list has no such row, the sheet's own element is handed over instead.
    const beside = rows.find(({ dataset }) => dataset.node === used)?.querySelector<HTMLElement>('button:last-child');
    replaceRows(list, rows.length > 0 ? rows : [h('div', 'archived-none', none)], beside ?? this.sheet.el);
    list.scrollTop = scrollTop;
  }

  private subtitle(terminals: readonly Node[], notes: number, running: ReadonlySet<string>): string {
    // Counts the terminals of this workspace that run; a running id that belongs to no terminal
    // here is left out.
    const still = terminals.filter(({ id }) => running.has(id)).length;
    return joined(
      t('Arquivado %@', conversationAge(this.history?.archivedAt ?? this.summary.archivedAt)),
      terminals.length === 1 ? t('1 terminal') : t('%lld terminais', terminals.length),
      notes === 0 ? '' : notes === 1 ? t('1 nota') : t('%lld notas', notes),
      still === 0 ? '' : t('%lld ainda rodando', still),
    );
  }

  private cardRow({ id, title, terminal }: Node, running: boolean): HTMLElement {
    const { host } = this;
    const row = h('div', 'archived-card');
    row.dataset.node = id;
    const place = terminal ? host.placeName(terminal.target) : '';
    // An empty directory is shown as '~' too, because || also replaces an empty string.
    const about = joined(displayAgentLabel(terminal?.agent), place, terminal?.directory || '~');
    row.append(
      h('span', running ? 'spinner' : 'dot'),
      titled(title, about),
      h('span', running ? 'archived-state running' : 'archived-state', running ? t('rodando') : t('parado')),
    );
    if (running) row.append(button(t('Parar'), 'secondary small', () => void this.stop(id), 'stop'));
    row.append(this.reopenButton(id));
    return row;
  }

  private closedRow({ node, archivedAt, preview }: HistoryCard): HTMLElement {
    const row = h('div', 'archived-card closed');
    row.dataset.node = node.id;
    // The preview is what was kept of the card when it was closed; the line made from the node
    // serves when there is none.
    const about = joined(t('fechado %@', conversationAge(archivedAt)), preview ?? noteLine(node));
    row.append(
      drawn('archived-mark', hicon('archive', 14)),
      titled(node.title || t('Sem título'), about),
      this.reopenButton(node.id),
    );
    return row;
  }

  private async stop(node: string): Promise<void> {
    await this.host.stop(this.summary.id, node);
    // Waits for the stop to be answered, then reads the history again so that the row loses its
    // spinner. Machines that are not connected are not asked for this.
    await this.reload(false);
  }

  private reopenButton(node: string): HTMLElement {
    const { host, sheet, summary } = this;
    // Makes the action for one target workspace. The sheet closes first, then the host moves the
    // card.
    const into = (workspace: string) => () => {
      sheet.close();
      host.reopenIn(summary.id, node, workspace);
    };
    // The workspaces are listed when the button is pressed, not when the row is drawn, so the menu
    // follows the current list. The handler can use el because it runs after el is set.
    const el = button(
      t('Reabrir em…'),
      'secondary small',
      () =>
        showMenu(
          host.active().map(({ id, name }) => ({ label: name, run: into(id) })),
          { at: el.getBoundingClientRect(), align: 'right', minWidth: 180, name: 'reopen-in' },
        ),
      'reopen-in',
    );
    el.append(drawn('', hicon('chevronDown', 10, 2.2)));
    return el;
  }
}

function titled(title: string, about: string): HTMLElement {
  const el = h('div', 'grow');
  el.append(h('div', 'cut', title), h('div', 'archived-about cut', about));
  return el;
}

function noteRow(workspace: string, node: Node): HTMLElement {
  const { id, title } = node;
  const row = h('div', 'archived-note');
  row.dataset.node = id;
  // The note's line is cut to 200 characters, and opening goes by workspace and note id, so the
  // row never holds the full text.
  row.append(
    drawn('archived-mark', icon('scroll', 15, { stroke: 1.6 })),
    titled(title || t('Nota'), noteLine(node).slice(0, 200)),
    button(t('Abrir'), 'secondary small', () => void openAttachment(workspace, id).catch(report), 'open-note'),
  );
  return row;
}
