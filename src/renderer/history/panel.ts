/*
 * Draws the closed cards of the current workspace as a searchable side panel, split into rounds
 * and loose cards. The owner calls mount() once, render() whenever the list or workspace changes,
 * and dispose() at the end. render() redraws the header and chips and then hands over to
 * renderList(), which the search field, the round toggles and a timer also call directly. The
 * panel keeps only its view state (query, chosen part, open rounds) and passes every action on a
 * card to the host.
 */
import { historyMatches, rounds, type HistoryList, type MaestroRound } from '../../shared/history.ts';
import { conversationAge } from '../base/age.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { emptyNote, filterField, panelHeader, sectionTitle } from '../ui/panel.ts';
import { drawUnpressed } from '../ui/press.ts';
import { replaceRows, walkRows } from '../ui/row-keys.ts';
import { SidePanel } from '../ui/side-panel.ts';
import { cardRow, roundRow, type RowsHost } from './panel-rows.ts';

export interface HistoryPanelHost extends RowsHost {
  workspaceName(): string;
  /** null while none was read. */
  list(): HistoryList | null;
  close(): void;
}

/**
 * Only the ages are expected to move between reads, so this timer redraws from the list at hand
 * and asks the engine for nothing.
 */
const AGES_MS = 15_000;

type Part = 'all' | 'rounds' | 'cards';

/** The closed cards of the workspace on screen. */
export class HistoryPanel {
  private readonly host: HistoryPanelHost;
  private readonly panel: SidePanel;
  private readonly head = h('div');
  private readonly chips = h('div', 'history-chips');
  private readonly listEl = h('div', 'history-list');
  /** Maestro cards whose rounds are shown with their cards. */
  private readonly openRounds = new Set<string>();
  private query = '';
  /**
   * What the rows were last drawn from, as JSON; renderList() stops early while it is unchanged.
   */
  private drawn = '';
  private part: Part = 'all';

  constructor(host: HistoryPanelHost) {
    const { head, chips, listEl } = this;
    this.host = host;
    const label = t('Histórico');
    // Closing goes through the host, which then calls dispose(), so that the owner's own reference
    // and polling end too.
    this.panel = new SidePanel({ name: 'history', label, toggle: '[data-history-toggle]', close: () => host.close() });
    // Only the rows are redrawn: the chips count all cards, whatever the search says.
    const filter = filterField(t('Buscar nas conversas deste espaço'), (text) => {
      this.query = text;
      this.renderList();
    });
    this.panel.el.append(head, filter.el, chips, listEl);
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
    const { host, chips } = this;
    this.renderHead(host.workspaceName());
    const cards = host.list()?.cards ?? [];
    const found = rounds(cards);
    // With 4 cards, 2 of them in one round, `loose` is 2. A round counts as 1 in its own chip, so
    // the two smaller numbers need not add up to the total.
    const loose = cards.length - inRounds(found).size;
    const parts = [
      this.chip('all', t('Tudo · %lld', cards.length)),
      this.chip('rounds', t('Rodadas · %lld', found.length)),
      this.chip('cards', t('Cartões · %lld', loose)),
    ];
    // Without the feature the chips still appear if old rounds exist, as they could not be
    // filtered otherwise.
    replaceRows(chips, has('maestro') || found.length > 0 ? parts : []);
    this.renderList();
  }

  private renderHead(workspace: string): void {
    const { head, host } = this;
    // The header depends on the name alone, so it is left standing on the repeated renders during
    // polling.
    if (head.dataset.workspace === workspace) return;
    head.dataset.workspace = workspace;
    head.replaceChildren(
      panelHeader({
        icon: 'archive',
        title: t('Histórico'),
        subtitle: t('%@ · as conversas ficam salvas nos servidores', workspace),
        closeTitle: t('Fechar o histórico (Ctrl⇧Y)'),
        close: () => host.close(),
      }),
    );
  }

  /** Runs every few seconds: rows that would look the same stay, with what the person has selected in them. */
  private renderList(): void {
    const { host, listEl, part, query } = this;
    const list = host.list();
    const cards = list?.cards ?? [];
    const ages = cards.map((card) => conversationAge(card.archivedAt));
    // The ages are in here as texts, so time passing forces a redraw only once some label really
    // changes. A further input to the rows belongs in here too, or a change in it alone would draw
    // nothing.
    const drawn = JSON.stringify([list, ages, part, query, [...this.openRounds], host.others().length]);
    if (drawn === this.drawn) return;
    this.drawn = drawn;
    // With no list this is an empty set.
    const running = new Set(list?.running);
    const found = rounds(cards);
    const held = inRounds(found);
    const matches = (card: (typeof cards)[number]) => historyMatches(card, query);
    const now = Date.now();
    // Both conditions count: a card kept running whose session has since ended is missing from
    // `running` and is drawn as an ordinary closed card.
    const row = (card: (typeof cards)[number]) =>
      cardRow(host, card, card.keptRunning && running.has(card.node.id), now);

    // One matching member is enough to show the round, and when unfolded it shows all its cards,
    // including those that do not match.
    const roundRows = found
      .filter(({ maestro, recruits }) => part !== 'cards' && [maestro, ...recruits].some(matches))
      .map((round) => {
        const { id } = round.maestro.node;
        const inside = this.openRounds.has(id) ? [round.maestro, ...round.recruits].map(row) : null;
        return roundRow(host, round, inside, () => this.toggleRound(id), now);
      });
    // Cards of a round are left out even if they match, since their round already stands for them.
    const cardRows = cards.filter((card) => part !== 'rounds' && !held.has(card.node.id) && matches(card)).map(row);
    // Scroll position and focus are read inside the callback, right before the rows are replaced,
    // so they are right whenever it runs.
    drawUnpressed(listEl, () => {
      const { scrollTop } = listEl;
      const focused = this.focusedAction();
      listEl.replaceChildren(
        ...(roundRows.length > 0 ? [sectionTitle(t('Rodadas do Maestro')), ...roundRows] : []),
        ...(cardRows.length > 0 ? [sectionTitle(t('Cartões fechados')), ...cardRows] : []),
        ...(roundRows.length + cardRows.length > 0 ? [] : [emptyNote('archive', this.emptyText())]),
      );
      listEl.scrollTop = scrollTop;
      focused?.();
    });
  }

  private emptyText(): string {
    // A search of nothing but spaces counts as no search.
    return this.query.trim() !== ''
      ? t('Nada com esse texto.')
      : t('Nada fechado neste espaço ainda. Ao fechar um terminal, ele vem para cá e pode voltar ao mesmo lugar.');
  }

  private toggleRound(id: string): void {
    // delete() answers true when the id was there, which folds the round; otherwise it is added.
    // The changed set alters the JSON, so renderList() does redraw.
    if (!this.openRounds.delete(id)) this.openRounds.add(id);
    this.renderList();
  }

  private chip(part: Part, label: string): HTMLElement {
    const el = h('button', part === this.part ? 'hp-pill filled' : 'hp-pill', label);
    el.type = 'button';
    el.value = el.dataset.key = part;
    el.ariaPressed = String(part === this.part);
    onClick(el, () => {
      this.part = part;
      // A full render, because the pressed look of the chips changes along with the rows.
      this.render();
    });
    return el;
  }

  /** Puts the keyboard back on the same button of the same row after the rows were drawn anew. */
  private focusedAction(): (() => void) | null {
    // Has to run before the rows are replaced, as the focused button leaves the page with them. It
    // answers null when the focus is elsewhere, such as in the search field, which then keeps it.
    const { activeElement } = document;
    const row = activeElement?.closest<HTMLElement>('.history-row');
    if (!row || !this.listEl.contains(row)) return null;
    // The button is remembered by its position in the row. Anything focused that is not a button
    // gives -1, which later finds none.
    const at = [...row.querySelectorAll('button')].indexOf(activeElement as HTMLButtonElement);
    return () => {
      const rows = [...this.listEl.querySelectorAll<HTMLElement>('.history-row')];
      const again = rows.find((one) => one.dataset.node === row.dataset.node);
      const buttons = again?.querySelectorAll('button');
      // If the row is gone or has fewer buttons now, the panel itself takes the focus, so the
      // keyboard stays inside it. For example, a card that stopped running loses its stop button.
      (buttons?.[at] ?? this.panel.el).focus({ preventScroll: true });
    };
  }
}

/**
 * Ids of every card that belongs to a round, maestro included. Being a set, it counts an id once,
 * which render() relies on when it subtracts the size.
 */
const inRounds = (found: readonly MaestroRound[]): Set<string> =>
  new Set(found.flatMap(({ maestro, recruits }) => [maestro, ...recruits].map((card) => card.node.id)));
