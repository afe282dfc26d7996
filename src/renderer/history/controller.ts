// What becomes of cards that a person closes, and everything around it: the notice that takes it back, the panel of closed
// cards, and the workspaces that were archived. All of it exists only while the engine keeps a history.

import type { Summary } from '../../shared/answers.ts';
import type { ArchivedWorkspace, HistoryList } from '../../shared/history.ts';
import { report } from '../../shared/report.ts';
import type { Board } from '../canvas/board.ts';
import type { MenuEntry } from '../ui/menu.ts';
import { ArchiveToast } from './archive-toast.ts';
import { ArchivedWorkspaces } from './archived-workspaces.ts';
import { Closing } from './closing.ts';
import type { HistoryHost } from './host.ts';
import { HistoryLists } from './lists.ts';
import { HistoryPanel } from './panel.ts';
import { Reopening } from './reopening.ts';
import { runningPrograms } from './running-programs.ts';
import { sessionsHost } from './sessions-host.ts';
import { SessionsSheet } from './sessions-sheet.ts';

/**
 * Pace of the repeated reads while the panel is open: at 5000 ms the list on screen is asked for
 * 12 times a minute.
 */
const POLL_MS = 5000;

/**
 * Joins the parts of the history around one shared HistoryLists. Everything shown is read from
 * there, and the refreshing methods write to it before they tell the panel and the host. `panel`
 * and `sessions` are null exactly while their view is closed, so they double as the open flags.
 */
export class HistoryController {
  /**
   * Starts off, so setEnabled(true) has to come before connected(), shown() or any opening method
   * has an effect.
   */
  enabled = false;
  readonly notice: ArchiveToast;
  readonly closing: Closing;
  readonly reopening: Reopening;
  private readonly archivedOnes: ArchivedWorkspaces;
  private readonly host: HistoryHost;
  private readonly lists: HistoryLists;
  private panel: HistoryPanel | null = null;
  private sessions: SessionsSheet | null = null;
  /**
   * Handle of the interval that openPanel() starts. It means something only while `panel` is set.
   */
  private poll = 0;

  constructor(host: HistoryHost) {
    this.host = host;
    this.notice = new ArchiveToast(host.notices);
    this.lists = new HistoryLists(host.api);
    this.reopening = new Reopening(host, () => {
      this.closePanel();
      this.notice.hide();
    });
    // Both must be assigned before this line, since ArchivedWorkspaces receives the very same
    // instances and so sees each list that is read here.
    const { lists, reopening } = this;
    // The spread takes only the host's own properties, so its methods have to be own properties
    // and not inherited from a prototype.
    this.archivedOnes = new ArchivedWorkspaces({ ...host, lists, reopening, reload: () => this.loadArchived() });
    // These callbacks look up `this.reopening` and the panel when they run, not while the
    // constructor does.
    this.closing = new Closing({
      signal: (card) => host.signal(card),
      intent: (board, intent) => host.intent(board, intent),
      current: () => host.current(),
      notice: this.notice,
      undo: (workspace, cards) => void this.reopening.reopen(workspace, cards, null, false).catch(report),
      showHistory: () => this.openPanel(),
      runningPrograms: (nodes) => runningPrograms(host, nodes),
    });
  }

  /**
   * Acts only on a real change, so repeated calls with the same value do not notify the host.
   * Switching on reads nothing by itself; connected() and shown() fetch the lists.
   */
  setEnabled(on: boolean): void {
    if (on === this.enabled) return;
    // Set before the cleanup because closePanel() notifies the host, which must already find the
    // history off.
    this.enabled = on;
    if (!on) {
      this.closePanel();
      this.sessions?.close();
      this.notice.hide();
      this.lists.clear();
      // clear() drops only the closed cards, so the archived workspaces are emptied separately.
      this.lists.archived = [];
    }
    this.host.changed();
  }

  /** It may be another engine than before. */
  async connected(): Promise<void> {
    if (!this.enabled) return;
    this.closing.connected();
    // Lists kept from the former connection would otherwise pass for current ones, since shown()
    // reads only what is not kept yet.
    this.lists.clear();
    const current = this.host.current();
    // With no workspace on screen the first entry is just `false`, which Promise.all accepts. A
    // failed read rejects to the caller here, whereas shown() reports it itself.
    await Promise.all([current !== null && this.refresh(current), this.loadArchived()]);
  }

  /** Another workspace came on screen. */
  shown(id: string): void {
    if (!this.enabled) return;
    // A kept list is reused. Without one the panel first draws as empty, and refresh() draws it
    // again once the answer is in.
    if (!this.lists.get(id)) this.refresh(id).catch(report);
    this.panel?.render();
  }

  historyChanged(id: string): void {
    // A workspace that was never read and is not on screen is skipped; shown() reads it when its
    // turn comes.
    if (this.lists.get(id) || id === this.host.current()) this.refresh(id).catch(report);
  }

  // closed cards

  list(workspace: string | null): HistoryList | null {
    return this.lists.get(workspace);
  }

  /**
   * Gives 0 both for an empty list and for one that was not read yet.
   */
  count(workspace: string | null): number {
    return this.list(workspace)?.cards.length ?? 0;
  }

  /**
   * Answers null when the history is off or the engine gave no usable list; in the latter case the
   * list kept before stays in place.
   */
  async refresh(id: string): Promise<HistoryList | null> {
    if (!this.enabled) return null;
    const list = await this.lists.refresh(id);
    // Compared after the wait: if 'a' was asked for and 'b' came on screen meanwhile, the list of
    // 'a' is kept but the panel is not redrawn for it.
    if (list && id === this.host.current()) this.panel?.render();
    if (list) this.host.changed();
    return list;
  }

  /** Answers false when the person gave up. */
  closeTerminals(board: Board, ids: readonly string[], also?: readonly string[]): Promise<boolean> {
    return this.closing.closeTerminals(board, ids, also);
  }

  // whole workspaces

  get archived(): readonly ArchivedWorkspace[] {
    return this.lists.archived;
  }

  async archiveWorkspace(workspace: Summary): Promise<void> {
    // A workspace that cannot be read counts as having no nodes, so no busy titles are passed on
    // and archiving still goes ahead.
    const { nodes = [] } = (await this.host.view(workspace.id)) ?? {};
    const terminals = nodes.filter((node) => node.terminal);
    const busy = await this.closing.busy(this.host.board(workspace.id), terminals);
    const titles = busy.map((node) => node.title);
    // `enabled` is looked at after the waits, as it can change during them. When archive() answers
    // false, the panel and the notice stay as they are.
    if (!this.enabled || !(await this.archivedOnes.archive(workspace, titles))) return;
    this.closePanel();
    this.notice.hide();
  }

  openArchived(id: string): void {
    if (this.enabled) this.archivedOnes.open(id);
  }

  archivedMenu(id: string): MenuEntry[] {
    return this.archivedOnes.menu(id);
  }

  // all conversations

  get sessionsOpen(): boolean {
    return this.sessions !== null;
  }

  historySessionsChanged(): void {
    this.sessions?.reload().catch(report);
  }

  /** Opens the sheet, or closes it. `selected`: the conversation to show first. */
  toggleSessions(selected: string | null = null): void {
    if (!this.enabled) return;
    // A second call closes the sheet and ignores `selected`.
    if (this.sessions) return this.sessions.close();
    this.host.closeOthers();
    // Besides the initial value, this is the one place that empties `sessions`. Until it runs,
    // sessionsOpen stays true and the next toggle closes instead of opening.
    const closed = () => (this.sessions = null);
    // Passed as a function because loadArchived() replaces the array; a copied reference would
    // keep showing the old one.
    const listed = { ...this.host, archived: () => this.archived };
    this.sessions = new SessionsSheet(sessionsHost(listed, this.reopening, this.closing, closed), selected);
    this.sessions.open();
  }

  // the panel

  get panelOpen(): boolean {
    return this.panel !== null;
  }

  togglePanel(): void {
    if (this.panel) this.closePanel();
    else this.openPanel();
  }

  openPanel(): void {
    // Leaving when a panel exists also keeps a second interval from starting, whose predecessor
    // could no longer be cleared.
    if (!this.enabled || this.panel) return;
    // Comes before `panel` is set, so a closePanel() called from in there finds nothing to close.
    this.host.closeOthers();
    this.notice.hide(); // the panel offers the same
    this.panel = new HistoryPanel(this.panelHost());
    this.panel.mount(this.host.parent);
    // Asks for the current workspace on every tick, so polling follows a switch without being
    // restarted.
    const read = () => {
      const current = this.host.current();
      if (current !== null) this.refresh(current).catch(report);
    };
    read();
    this.poll = window.setInterval(read, POLL_MS);
    this.host.changed();
  }

  closePanel(): void {
    if (!this.panel) return;
    clearInterval(this.poll);
    this.panel.dispose();
    // Emptied before the host is told, so that panelOpen already answers false when it looks.
    this.panel = null;
    this.host.changed();
  }

  async loadArchived(): Promise<void> {
    if (this.enabled && (await this.lists.loadArchived())) this.host.changed();
  }

  /** The panel follows the workspace on screen. */
  private panelHost(): ConstructorParameters<typeof HistoryPanel>[0] {
    const { host, reopening } = this;
    // Looks up the workspace at the moment of the click, not when the panel was built. With none
    // on screen the action is dropped.
    const here = (run: (workspace: string) => Promise<unknown>): void => {
      const current = host.current();
      if (current !== null) run(current).catch(report);
    };
    // Takes the node first and the workspace later, to fit `here`: forgetting card 'n' in
    // workspace 'w' sends history.forget with { workspace: 'w', node: 'n' }.
    const asked = (method: string, node: string) => (workspace: string) =>
      host.api.request(method, { workspace, node });
    return {
      workspaceName: () => host.workspaces().find(({ id }) => id === host.current())?.name ?? '',
      list: () => this.list(host.current()),
      others: () => host.workspaces().filter(({ id }) => id !== host.current()),
      placeName: (target) => host.placeName(target),
      reopen: (ids, into) => here((workspace) => reopening.reopen(workspace, ids, into)),
      reopenRound: (round) => here((workspace) => reopening.reopenRound(workspace, round)),
      rename: (card) => here((workspace) => reopening.rename(workspace, card)),
      forget: ({ node }) => here(asked('history.forget', node.id)),
      stop: ({ node }) => here(asked('history.stop', node.id)),
      close: () => this.closePanel(),
    };
  }
}
