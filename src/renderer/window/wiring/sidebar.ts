// The sidebar in its window: what it shows, what its wishes do, and the room it takes from the canvas.

import type { Summary } from '../../../shared/answers.ts';
import type { EngineStatus } from '../../../shared/bridge.ts';
import type { SessionCount } from '../../../shared/machine-records.ts';
import { report } from '../../../shared/report.ts';
import type { Appearance } from '../../../shared/settings.ts';
import { api } from '../../base/api.ts';
import { has } from '../../base/features.ts';
import { t } from '../../base/i18n.ts';
import type { Server } from '../../machines/book.ts';
import { ServerEditor } from '../../machines/editor/server-editor.ts';
import { toggleServerAddPanel } from '../../machines/groups.ts';
import { appearanceName } from '../../settings/appearance-tiles.ts';
import { chooseLanguage } from '../../settings/language.ts';
import { FooterPanels } from '../../sidebar/footer-panels.ts';
import { Sidebar, type SidebarCallbacks, type WorkspacesShown } from '../../sidebar/sidebar.ts';
import { toggleWorkspaceList } from '../../sidebar/workspace-list.ts';
import { allTerminals, terminalsServerKeys } from '../../terminals/all-terminals.ts';
import { AnchoredPanel } from '../../ui/anchored-panel.ts';
import { byId } from '../../ui/element.ts';
import { showMenu, type MenuEntry } from '../../ui/menu.ts';
import { drawsWindowButtons } from '../../ui/window-chrome.ts';
import type { WindowParts } from '../parts.ts';
import { closeSidePanels } from '../side-panels.ts';
import { importSSH, moveToNewGroup, newServerGroup, removeServer, renameServerGroup } from './machines.ts';
import { editWorkspace, newWorkspace } from './workspaces.ts';

/** Room that the group bar keeps free at the canvas's left edge. */
const BAR_MARGIN = 16;

/**
 * Joins the sidebar to the rest of the window in both directions. Outward, callbacks() turns each
 * click into a call on the part that owns the matter. Inward, render(), setEngine(), setSessions()
 * and offer() push new state into it. layout() tells the canvas, the group bar and the tabs how
 * much room the sidebar takes, and has to run after each change of its width.
 */
export class SidebarHost {
  readonly sidebar: Sidebar;
  readonly footer: FooterPanels;
  /** The running sessions of each machine, as the engine last told. */
  sessions: readonly SessionCount[] = [];
  private readonly app: WindowParts;
  private readonly serverAddPanel = new AnchoredPanel();
  private readonly workspaceListPanel = new AnchoredPanel();

  constructor(app: WindowParts) {
    // Must come before callbacks(), which reads this.app at once. The footer may be set later,
    // because the callbacks look it up only when they run.
    this.app = app;
    const { preferences, servers, theme, toasts, unsaved } = app;
    this.sidebar = new Sidebar(this.callbacks(), drawsWindowButtons());
    this.footer = new FooterPanels({
      appearance: () => theme.appearance,
      language: () => preferences.current.language,
      setAppearance: (appearance) => preferences.update({ appearance }),
      chooseLanguage: (language) => void chooseLanguage(language, preferences, unsaved).catch(report),
      // Read through a function at each use, so the panel hangs on the button the sidebar has at
      // that moment.
      themeAnchor: () => this.sidebar.themeButton,
    });
    servers.onError = (text) => toasts.show(text, 'error');
    // A changed server can alter names in several places: the list in the sidebar, the place shown
    // on each terminal, the tabs and the terminals' server keys. All four are brought up to date
    // here.
    servers.onChange(() => {
      this.sidebar.renderServers();
      for (const terminal of allTerminals) terminal.labels.showPlace();
      app.extras.now?.tabs.sync();
      terminalsServerKeys();
    });
    preferences.changed.on(({ now }) => this.showAppearance(now.appearance));
  }

  mount(parent: HTMLElement): void {
    // The callback keeps the tabs in step with the sidebar. Before the extras arrive there are no
    // tabs to sync, and it does nothing.
    this.sidebar.mount(parent, () => this.app.extras.now?.tabs.sync());
    this.layout();
  }

  /** Runs whenever the workspaces, their cards or the shown one changed. */
  render(): void {
    this.sidebar.update(this.shown());
  }

  /**
   * The panels close first, since they hang on buttons of a sidebar that is about to change. The
   * canvas hears of its new area last, after layout() has written the new inset.
   */
  toggle(): void {
    this.closePanels();
    this.sidebar.setHidden(!this.sidebar.hidden);
    this.layout();
    this.app.canvas.areaChanged();
  }

  closePanels(): void {
    this.workspaceListPanel.close();
    this.serverAddPanel.close();
    this.footer.close();
  }

  /** The engine's features may have changed. */
  offer(): void {
    // Null tells the sidebar that there is no server list to show, so the feature can also go away
    // again while the window is open.
    this.sidebar.setServers(has('servers') ? this.app.servers : null);
  }

  setEngine(status: EngineStatus): void {
    this.sidebar.setEngine(status);
  }

  /**
   * Kept here as well as passed on, so that other parts can read the last counts without asking
   * the sidebar.
   */
  setSessions(counts: readonly SessionCount[]): void {
    this.sessions = counts;
    this.sidebar.setSessions(counts);
  }

  /**
   * A null server opens the editor for a new one, in the given group if there is one. Without the
   * servers feature nothing opens.
   */
  editServer(server: Server | null, group?: string): void {
    if (has('servers')) new ServerEditor(api, this.app.servers, server, group).open();
  }

  /**
   * Copies the sidebar's measures to those who lay themselves out around it. The order matters:
   * the style property reads back the inset set just before, and the group bar updates only once
   * its corner is known.
   */
  private layout(): void {
    const { canvas, groups } = this.app;
    canvas.areas.leftInset = this.sidebar.width;
    canvas.areas.leftCornerTaken = this.sidebar.hidden;
    byId('app').style.setProperty('--canvas-left', `${canvas.areas.leftInset}px`);
    // The bar never starts closer than the margin: a corner width of 0 gives 16, one of 90 gives
    // 90.
    groups.leftCorner = Math.max(BAR_MARGIN, this.sidebar.cornerWidth);
    groups.update();
    this.app.extras.now?.tabs.sync();
  }

  private showAppearance(appearance: Appearance): void {
    this.sidebar.setThemeIcon(appearance, `${t('Aparência')}: ${appearanceName(appearance)}`);
  }

  /**
   * Gathers what the sidebar and the workspace list show. It is built anew at each call from the
   * parts that own the values, so nothing here can go stale between two renders.
   */
  private shown(): WorkspacesShown {
    const { attention, canvas, history, switching, workspaces } = this.app;
    return {
      workspaces: workspaces.items,
      current: switching.markedId,
      terminals: new Map(
        workspaces.items.map(({ id }) => {
          const nodes = canvas.boards.get(id)?.store.view.nodes; // with those folded away
          // An open board is counted node by node: five nodes with two terminals give 2. A count
          // of 0 stays 0, because ?? gives way only to null or undefined. For a workspace without
          // a board the directory's count is used, and 0 if it has none.
          return [
            id,
            nodes?.filter(({ kind }) => kind === 'terminal').length ?? attention.directory.terminalCount(id) ?? 0,
          ];
        }),
      ),
      signals: new Map(
        workspaces.items.map(({ id }) => {
          // Undefined for a workspace without a board in memory; workspaceWorking then gets no
          // card ids to go by.
          const cards = canvas.boards.get(id)?.store.view.nodes.map((node) => node.id);
          return [id, { alerts: attention.state.count(id), working: attention.state.workspaceWorking(id, cards) }];
        }),
      ),
      history: history.enabled
        ? { closed: history.count(switching.markedId), panelOpen: history.panelOpen, archived: history.archived }
        : null,
      saved: this.savedShown(),
    };
  }

  /**
   * Null until the extras are there, and also when saved groups are not enabled. Reading
   * extras.now does not ask for them, so drawing the sidebar never starts that.
   */
  private savedShown(): WorkspacesShown['saved'] {
    const saved = this.app.extras.now?.savedGroups;
    return saved?.enabled ? { count: saved.count(this.app.switching.markedId), panelOpen: saved.panelOpen } : null;
  }

  /**
   * The asynchronous actions are started and not awaited, and their failures go to report, since
   * the sidebar has nobody to catch them. Adding a server or group and importing are named once,
   * because both the sidebar and its add panel offer them.
   */
  private callbacks(): SidebarCallbacks {
    const { app } = this;
    const { servers } = app;
    const addServer = () => this.editServer(null);
    const addGroup = () => void newServerGroup(servers).catch(report);
    const takeOver = () => void importSSH(servers).catch(report);
    return {
      onToggle: () => this.toggle(),
      onSettings: () => app.settings.open(),
      onTheme: (anchor) => this.footer.toggle('appearance', anchor),
      onLanguage: (anchor) => this.footer.toggle('language', anchor),

      onOpen: (id) => app.switching.request(id),
      onCreate: () => newWorkspace(app),
      onWorkspaceMenu: (workspace, at) => this.workspaceMenu(workspace, at),
      onWorkspaceMove: (id, before) => void app.workspaces.move(id, before).catch(report),
      // The list gets a snapshot of shown() from the moment it is toggled, together with its own
      // actions.
      onWorkspaceList: (anchor) =>
        toggleWorkspaceList(this.workspaceListPanel, anchor, {
          ...this.shown(),
          open: (id) => app.switching.request(id),
          newWorkspace: () => newWorkspace(app),
          openHistory: () => app.history.openPanel(),
          openSaved: () => app.extras.use(({ savedGroups }) => savedGroups.openPanel()),
          allSessions: () => app.history.toggleSessions(),
          waiting: has('attention') ? app.attention.state.items.length : null,
          nextAttention: () => app.attention.next(),
          closeOthers: () => closeSidePanels(app),
        }),

      onHistory: () => app.history.togglePanel(),
      onSaved: () => app.extras.use(({ savedGroups }) => savedGroups.togglePanel()),
      onSessions: () => app.history.toggleSessions(),
      onArchived: (id) => app.history.openArchived(id),
      onArchivedMenu: (id, at) => showMenu(app.history.archivedMenu(id), { at, name: 'archived' }),

      // No server means this machine, so the same callback opens local and remote terminals.
      onServerTerminal: (server) =>
        app.terminals.open(server ? { kind: 'host', alias: server.alias } : { kind: 'local' }),
      onServerAdd: addServer,
      onServerAddPanel: (anchor) =>
        toggleServerAddPanel(this.serverAddPanel, anchor, {
          newServer: addServer,
          newGroup: addGroup,
          importSSH: takeOver,
        }),
      onServerEdit: (server) => this.editServer(server),
      onServerRemove: (server) => void removeServer(servers, server, app.canvas).catch(report),
      onServerDuplicate: (server) => void servers.duplicate(server).catch(report),
      onServerMove: (server, group) => void servers.move(server, group).catch(report),
      onServerMoveToNewGroup: (server) => void moveToNewGroup(servers, server).catch(report),
      onServerOrder: (order, groups) => void servers.reorder(order, groups).catch(report),
      onNewServerGroup: addGroup,
      onImportSSH: takeOver,
      // Any action other than 'newServer' and 'rename' ends in the last branch and deletes the
      // group. A new action needs its own branch before that one.
      onServerGroupMenu: (action, group) => {
        if (action === 'newServer') this.editServer(null, group);
        else if (action === 'rename') void renameServerGroup(servers, group).catch(report);
        else void servers.editGroup('delete', group).catch(report);
      },
    };
  }

  /**
   * Builds the menu from what the engine offers. With neither editing nor history there are no
   * entries, and no menu opens.
   */
  private workspaceMenu(workspace: Summary, at: { x: number; y: number }): void {
    const { canvas, history, unsaved, workspaces } = this.app;
    const archive = async (): Promise<void> => {
      // Only a workspace whose board is in memory has cards to settle. Without a board the
      // archiving goes ahead directly; with one, a false answer from settle() stops it.
      const cards = canvas.boards.get(workspace.id)?.store.view.nodes.map((node) => node.id);
      if (!cards || (await unsaved.settle(cards))) await history.archiveWorkspace(workspace);
    };
    const entries: MenuEntry[] = [];
    if (has('workspaceEdit')) entries.push({ label: t('Editar…'), run: () => editWorkspace(this.app, workspace) });
    if (history.enabled) {
      // The separator is added only if an entry stands above it, so the menu cannot begin with a
      // line.
      if (entries.length > 0) entries.push('separator');
      // The only workspace cannot be archived from here: with one the entry is greyed out, with
      // two it works.
      const disabled = workspaces.items.length < 2;
      entries.push({ label: t('Arquivar workspace…'), disabled, run: () => void archive().catch(report) });
    }
    if (entries.length > 0) showMenu(entries, { at, name: 'workspace' });
  }
}
