// The composition root of the window: it builds every part once and connects them. What a part does stands in its own
// file, most of them under `app/`.
import { report } from '../shared/report.ts';
import { Signal } from '../shared/signal.ts';
import { ActionBar } from './action-bar.ts';
import { api } from './api.ts';
import { actionBarHost } from './app/action-bar-host.ts';
import { attentionHost } from './app/attention-host.ts';
import { boot } from './app/boot.ts';
import { canvasHost } from './app/canvas-host.ts';
import { CardActions } from './app/card-actions.ts';
import { CardMoves } from './app/card-moves.ts';
import { wireCards } from './app/card-wiring.ts';
import { Chrome } from './app/chrome.ts';
import { Clipboard } from './app/clipboard.ts';
import { showCloseNotice } from './app/close-notice.ts';
import { connected } from './app/connected.ts';
import { noteMaker } from './app/create-notes.ts';
import { Terminals } from './app/create-terminals.ts';
import { EngineOverlay } from './app/engine-overlay.ts';
import { routeEvents } from './app/engine-routes.ts';
import { EngineSettings } from './app/engine-settings.ts';
import { EngineEvents } from './app/events.ts';
import { applyFeatures } from './app/features.ts';
import { fillEmptyHint, followBarWidths, wireFixedButtons } from './app/fixed-buttons.ts';
import { FolderActions } from './app/folder-actions.ts';
import { followAccounts } from './app/follow-accounts.ts';
import { goToCard } from './app/go-to-card.ts';
import { historyHost } from './app/history-host.ts';
import { GroupControl } from './app/group-control.ts';
import { barGroupMenu } from './app/group-menu.ts';
import { Grouping } from './app/grouping.ts';
import { Intents } from './app/intents.ts';
import { KeyActions } from './app/key-actions.ts';
import { keyHandlers } from './app/key-handlers.ts';
import { LastView } from './app/last-view.ts';
import { Later } from './app/later.ts';
import { LeaderHint } from './app/leader-hint.ts';
import { localize } from './app/localize.ts';
import { ReadingModes } from './app/modes.ts';
import { drawingMaker } from './app/new-drawing.ts';
import { openNewTerminal } from './app/new-terminal.ts';
import { treeMaker } from './app/new-tree.ts';
import { openBoard } from './app/open-board.ts';
import { portalMaker } from './app/new-portal.ts';
import { Preferences } from './app/preferences.ts';
import { serverPaletteHost } from './app/server-palette-host.ts';
import { settingsHost } from './app/settings-host.ts';
import { SidebarHost } from './app/sidebar-host.ts';
import { EngineState } from './app/status.ts';
import { Switching } from './app/switching.ts';
import { TerminalCommands } from './app/terminal-commands.ts';
import { ThemeControl } from './app/theme.ts';
import { Toasts } from './app/toasts.ts';
import { Tools } from './app/tools.ts';
import { UnsavedWork } from './app/unsaved-work.ts';
import { canvasViewState, seenCanvas, ViewReport } from './app/view-state.ts';
import { followSettings } from './app/window-look.ts';
import { WorkspaceList } from './app/workspace-list.ts';
import { AttentionControl } from './attention/control.ts';
import { allTerminals } from './canvas/all-terminals.ts';
import type { Board } from './canvas/board.ts';
import { visibleRect } from './canvas/camera.ts';
import type { DeletionResult } from './canvas/canvas-host.ts';
import { Canvas } from './canvas/canvas.ts';
import { installCards } from './canvas/known-cards.ts';
import { CardCopies } from './card-copies.ts';
import { CardsToast } from './cards-toast.ts';
import { CodeEditors } from './code-editors.ts';
import { AgentAccounts } from './contas/agent-accounts.ts';
import { ExternalController } from './externo/external-controller.ts';
import type { Extras } from './extras.ts';
import { has } from './features.ts';
import { HistoryController } from './history/controller.ts';
import { t } from './i18n.ts';
import { CardNavigator } from './navigator.ts';
import { Organizer } from './organizer.ts';
import { Palette } from './palette.ts';
import { ServerPalette } from './server-palette.ts';
import { ServerBook } from './servers.ts';
import { SettingsWindow } from './settings/settings-window.ts';
import { byId } from './ui/element.ts';
import { installTips } from './ui/tip.ts';
import { UndoController } from './undo.ts';
import { SystemDrops } from './uploads/system-drops.ts';
import { Uploads } from './uploads/uploads.ts';

export class App {
  frontmost = false;
  /** The program, as the main process names it. */
  info = { product: 'Kestrun', version: '' };
  readonly toasts = new Toasts(byId('toast'));
  readonly preferences = new Preferences(this.toasts.show);
  readonly unsaved = new UnsavedWork();
  readonly theme = new ThemeControl(() => this.preferences.current.appearance);
  readonly canvas = new Canvas(canvasHost(this));
  /** Handed to menus and bars as it is. */
  readonly deleteSelection = (): void => this.deleted(this.canvas.deleteSelection());

  // the engine and its workspaces
  readonly events = new EngineEvents();
  readonly engine = new EngineState({
    features: (names) => applyFeatures(names, this),
    show: (status) => {
      this.overlay.show(status);
      this.sidebar.setEngine(status);
    },
    connected: (again) => connected(this, again),
    parked: () => this.park(),
  });
  readonly accounts = new AgentAccounts(api);
  /** Sessions have begun or ended on some machine. */
  readonly sessionsChanged = new Signal<void>();
  readonly outside = new ExternalController({
    api,
    toast: this.toasts.show,
    changed: (nodes) => this.agentsChanged(nodes),
  });
  readonly engineSettings = new EngineSettings(api, this.preferences, () => this.engine.ready);
  readonly workspaces = new WorkspaceList(api, this.toasts.show, () => this.listChanged());
  readonly servers = new ServerBook(api);
  readonly switching = new Switching<Board>({
    board: (id) => this.canvas.boards.get(id),
    load: (id) => openBoard(id, this),
    show: (id) => this.show(id),
    marked: () => this.sidebar.render(),
    pending: (id) => this.pending(id),
  });
  readonly lastView = new LastView(this.canvas);
  readonly intents = new Intents({
    ready: () => this.engine.ready,
    canvas: this.canvas,
    toast: this.toasts.show,
    settle: (cards) => this.unsaved.settle(cards),
    history: () => (this.history.enabled ? this.history : null),
  });
  readonly viewReport = new ViewReport(
    api,
    () => this.engine.ready,
    () => this.extras.now?.tabs.viewState(this.frontmost) ?? canvasViewState(this.frontmost, seenCanvas(this.canvas)),
  );

  // what the person does with cards
  readonly terminals = new Terminals({
    canvas: this.canvas,
    intents: this.intents,
    general: () => this.preferences.current.general,
    knows: (alias) => this.servers.byAlias(alias) !== null,
    ask: (options) => openNewTerminal(this, options),
    openAgent: (wish) => this.extras.use(({ installer }) => installer.open(wish)),
  });
  readonly terminalCommands = new TerminalCommands({
    api,
    canvas: this.canvas,
    preferences: this.preferences,
    accounts: this.accounts,
    ready: () => this.engine.ready,
    toast: this.toasts.show,
  });
  readonly tools = new Tools(this.canvas, {
    terminal: { size: () => this.terminals.size, create: (frame) => this.terminals.open(undefined, frame) },
    fileTree: treeMaker(this),
    note: noteMaker(this),
    draw: drawingMaker(this),
    portal: portalMaker(this),
  });
  readonly grouping = new Grouping(this.canvas, this.intents);
  readonly modes = new ReadingModes(this.canvas);
  readonly folders = new FolderActions(this.canvas, this.intents);
  readonly cardActions = new CardActions({
    api,
    intents: this.intents,
    toast: this.toasts.show,
    looked: () => this.canvasChanged(),
  });
  readonly editors = new CodeEditors(api, this.toasts.show);
  readonly copies = new CardCopies({
    api,
    toast: this.toasts.show,
    ready: () => this.engine.ready,
    visible: (board) => visibleRect(board.cam, this.canvas.area),
    select: (board, ids) => this.canvas.current === board && this.canvas.select(ids),
  });
  readonly cardsToast = new CardsToast(byId('canvas-foot'));
  readonly moves = new CardMoves({
    api,
    toast: this.toasts.show,
    cardsToast: this.cardsToast,
    workspaces: this.workspaces,
    unsaved: this.unsaved,
    ready: () => this.engine.ready,
    open: (workspace) => void this.switching.open(workspace).catch(report),
  });
  readonly uploads = new Uploads({
    api,
    toast: this.toasts.show,
    platform: () => this.engine.platform,
    focus: (terminal) => this.canvas.current?.cards.get(terminal.id) === terminal && this.canvas.focusCard(terminal),
    inChat: (run) => this.extras.use(({ chat }) => void run(chat.files).catch(report)),
    pathsThere: async (terminal, refs) => (await this.extras.load()).files.pathsThere(terminal, refs),
  });
  readonly clipboard = new Clipboard(this.canvas, this.copies, {
    intoTerminal: (terminal) => this.uploads.paste(terminal),
    files: async () => (await this.extras.load()).attachments.paste(),
  });
  readonly navigator = new CardNavigator(this.canvas);
  readonly organizer = new Organizer({
    board: () => this.canvas.current,
    canvasArea: () => this.canvas.canvasArea,
    moveNodes: (board, moves) => this.intents.send(board, { kind: 'moveNodes', moves }),
    animateCamera: (camera) => this.canvas.animateCamera(camera),
  });
  readonly undo = new UndoController({
    board: () => this.canvas.current,
    cardsToast: this.cardsToast,
    hideArchiveToast: () => this.history.notice.hide(),
  });
  readonly history: HistoryController = new HistoryController(historyHost(this));
  readonly attention: AttentionControl = new AttentionControl(attentionHost(this));

  /** What loads after the start. */
  readonly extras = new Later<Extras>(async () => {
    const extras = await import('./extras.ts');
    return new extras.Extras(this);
  });

  // around the canvas
  readonly groups = new GroupControl(
    this.canvas,
    this.intents,
    byId('canvas-foot'),
    (workspace, card) => this.goTo(workspace, card),
    (group, at) => barGroupMenu(this, group, at),
  );
  readonly sidebar = new SidebarHost(this);
  readonly palette = new Palette(byId('app'));
  readonly serverPalette = new ServerPalette(byId('app'), serverPaletteHost(this));
  readonly settings = new SettingsWindow(settingsHost(this));
  private readonly overlay = new EngineOverlay();
  private readonly leaderHint = new LeaderHint(byId('leader-hint'));
  readonly keys: KeyActions = new KeyActions(
    keyHandlers(this),
    (armed) => this.leaderHint.show(armed),
    (action) => this.extras.now?.takesKey(action) === true,
  );
  private readonly chrome = new Chrome({
    canvas: this.canvas,
    actionBar: new ActionBar(byId('app'), actionBarHost(this)),
    grouping: this.grouping,
    groups: this.groups,
    tools: this.tools,
    ready: () => this.engine.ready,
    canConvert: (card) => this.outside.canConvert(card),
  });

  constructor() {
    installCards();
    this.canvas.standard.reading = (ids) => this.organizer.forReading(ids);
    wireCards(this);
    this.sidebar.mount(byId('app'));
    this.sidebar.sidebar.attachBell(this.attention.bell.button);
    routeEvents(this);
    followSettings(this);
    followAccounts(this);
    localize();
    fillEmptyHint();
    wireFixedButtons(this);
    followBarWidths('toolbar', 'actionbar');
    installTips();
    new SystemDrops({
      viewport: this.canvas.viewport,
      cardOf: (target) => this.canvas.cardOf(target),
      drop: (terminal, files) => void this.uploads.drop(terminal, files).catch(report),
      takesFiles: () => has('attachments') && this.canvas.current !== null && !this.canvas.tabsMode,
      dropOnCanvas: (files, at) => this.extras.use(({ attachments }) => void attachments.drop(files, at).catch(report)),
    });
    this.tools.offer();
    this.canvas.themeChanged();
  }

  boot(): Promise<void> {
    return boot({
      status: (status) => this.engine.set(status),
      event: ({ name, payload }) => this.events.receive(name, payload),
      action: this.keys.run,
      frontmost: (frontmost) => {
        this.frontmost = frontmost;
        this.viewReport.schedule();
      },
      goTo: ({ node, workspace }) => {
        this.attention.clear(node);
        this.goTo(workspace, node);
      },
      closeNotice: () => void showCloseNotice(this.info.product).catch(report),
      settings: ({ settings, appearance, product, version }) => {
        this.info = { product, version };
        document.title = product; // the desktop shows it as the window's
        this.theme.forced = appearance === settings.appearance ? null : appearance;
        this.preferences.apply(settings);
      },
      settingsChanged: (settings) => this.preferences.apply(settings),
      followSystemTheme: () => this.theme.followSystem(),
    });
  }

  /** Runs on every frame of a camera move. */
  canvasChanged(): void {
    this.extras.now?.tabs.sync();
    this.chrome.update();
    this.extras.now?.notes.update();
    this.extras.now?.boardItems.update();
    this.extras.now?.voice.moved();
    this.extras.now?.portals.selectionChanged(this.canvas.current);
    this.viewReport.schedule();
    this.lastView.schedule();
  }

  goTo(workspace: string, card: string): void {
    goToCard(this, workspace, card).catch(report);
  }

  deleted({ kept }: DeletionResult): void {
    if (kept > 0) this.toasts.show(t('Este tipo de cartão ainda não pode ser apagado pelo Kestrun Desktop.'));
  }

  /** Other agents run in these cards than before, or in another way. */
  private agentsChanged(nodes: ReadonlySet<string>): void {
    for (const terminal of allTerminals) if (nodes.has(terminal.id)) terminal.labels.externalChanged();
    this.canvasChanged();
  }

  /** The board's workspace comes on screen. */
  private show(id: string): void {
    this.canvas.show(id);
    this.history.shown(id);
    this.extras.now?.cloud.render();
    this.extras.now?.savedGroups.shown();
    this.attention.bell.render();
    this.canvasChanged();
  }

  private pending(id: string | null): void {
    const name = id === null ? null : this.workspaces.name(id);
    if (name === null) this.canvas.hideSwitching();
    else this.canvas.showSwitching(t('Abrindo “%@”…', name));
  }

  /** Workspaces that are gone leave the canvas; when it was the shown one, the first of the list takes its place. */
  private listChanged(): void {
    const { canvas, lastView, switching, workspaces } = this;
    for (const id of [...canvas.boards.keys()].filter((open) => !workspaces.has(open))) {
      canvas.removeBoard(id);
      lastView.forget(id);
      if (switching.currentId !== id) continue;
      switching.forget(id);
      const [first] = workspaces.items;
      if (first) void switching.open(first.id).catch(report);
    }
    this.attention.listed();
    this.sidebar.render();
  }

  /** The engine is not there: boards keep what they show, and their terminals wait. */
  private park(): void {
    for (const board of this.canvas.boards.values()) board.setEngineReady(false);
    this.viewReport.forget();
    this.attention.park();
    this.extras.now?.approvals.park();
    this.extras.now?.portals.engineLost();
  }
}
