// The composition root of the window: it builds every part once and connects them. What a part does stands in its own
// file, each in its room.
import { report } from '../shared/report.ts';
import { Signal } from '../shared/signal.ts';
import { ActionBar } from './action-bar/action-bar.ts';
import { AgentAccounts } from './agents/accounts.ts';
import { ExternalController } from './agents/started-outside.ts';
import { AttentionControl } from './attention/control.ts';
import { api } from './base/api.ts';
import { EngineEvents } from './base/events.ts';
import { has } from './base/features.ts';
import { t } from './base/i18n.ts';
import { Later } from './base/later.ts';
import { setUiWindow } from './base/native.ts';
import { UnsavedWork } from './base/unsaved-work.ts';
import type { Board } from './canvas/board.ts';
import { Canvas } from './canvas/canvas.ts';
import type { DeletionResult } from './canvas/host.ts';
import { Intents } from './canvas/intents.ts';
import { ReadingModes } from './canvas/reading/modes.ts';
import { CardNavigator } from './canvas/reading/navigator.ts';
import { Organizer } from './canvas/reading/organizer.ts';
import { Tools } from './canvas/tools.ts';
import { UndoController } from './canvas/undo.ts';
import { CardActions } from './card-actions/card-actions.ts';
import { Clipboard } from './card-actions/clipboard.ts';
import { CodeEditors } from './card-actions/code-editors.ts';
import { CardCopies } from './card-actions/copies.ts';
import { FolderActions } from './card-actions/folder-actions.ts';
import { CardMoves } from './card-actions/moves.ts';
import { TerminalCommands } from './card-actions/terminal-commands.ts';
import type { Extras } from './extras.ts';
import { visibleRect } from './geometry/camera.ts';
import { GroupControl } from './groups/control.ts';
import { Grouping } from './groups/grouping.ts';
import { HistoryController } from './history/controller.ts';
import { ServerBook } from './machines/book.ts';
import { Terminals } from './new-terminal/create.ts';
import { leftPages } from './portals/left-pages.ts';
import { ServerPalette } from './server-palette/server-palette.ts';
import { EngineSettings } from './settings/engine-settings.ts';
import { Preferences } from './settings/preferences.ts';
import { SettingsWindow } from './settings/settings-window.ts';
import { ThemeControl } from './settings/theme.ts';
import { allTerminals } from './terminals/all-terminals.ts';
import { CardsToast } from './ui/cards-toast.ts';
import { byId } from './ui/element.ts';
import { setKeyboardHome, watchHands } from './ui/keyboard.ts';
import { Palette } from './ui/palette.ts';
import { installTips } from './ui/tip.ts';
import { Toasts } from './ui/toasts.ts';
import { SystemDrops } from './uploads/system-drops.ts';
import { Uploads } from './uploads/uploads.ts';
import { askStanding, boot } from './window/boot.ts';
import { Chrome } from './window/chrome.ts';
import { showCloseNotice } from './window/close-notice.ts';
import { connected } from './window/connected.ts';
import { EngineOverlay } from './window/engine-overlay.ts';
import { routeEvents } from './window/engine-routes.ts';
import { applyFeatures } from './window/features.ts';
import { fillEmptyHint, followBarWidths, wireFixedButtons } from './window/fixed-buttons.ts';
import { keyboardHome } from './window/go-on.ts';
import { watchTabKey } from './window/tab-key.ts';
import { goToCard, showCards } from './window/go-to-card.ts';
import { KeyActions } from './window/key-actions.ts';
import { keyHandlers } from './window/key-handlers.ts';
import { installCards } from './window/known-cards.ts';
import { LeaderHint } from './window/leader-hint.ts';
import { localize } from './window/localize.ts';
import { offerNewBuild } from './window/new-build.ts';
import { canvasViewState, seenCanvas, ViewReport } from './window/view-state.ts';
import { followSettings } from './window/window-look.ts';
import { actionBarHost } from './window/wiring/action-bar.ts';
import { attentionHost } from './window/wiring/attention.ts';
import { canvasHost } from './window/wiring/canvas.ts';
import { wireCards } from './window/wiring/cards.ts';
import { wireFolderBrowser } from './window/wiring/folder-browser.ts';
import { followAccounts } from './window/wiring/follow-accounts.ts';
import { followMaestros } from './window/wiring/maestro.ts';
import { tellAgents } from './window/wiring/tell-agents.ts';
import { barGroupMenu } from './window/wiring/groups.ts';
import { historyHost } from './window/wiring/history.ts';
import { drawingMaker } from './window/wiring/new-drawing.ts';
import { noteMaker } from './window/wiring/new-note.ts';
import { portalMaker } from './window/wiring/new-portal.ts';
import { openNewTerminal } from './window/wiring/new-terminal.ts';
import { treeMaker } from './window/wiring/new-tree.ts';
import { openBoard } from './window/wiring/open-board.ts';
import { serverPaletteHost } from './window/wiring/server-palette.ts';
import { settingsHost } from './window/wiring/settings.ts';
import { SidebarHost } from './window/wiring/sidebar.ts';
import { EngineState } from './workspaces/engine-state.ts';
import { LastView } from './workspaces/last-view.ts';
import { WorkspaceList } from './workspaces/list.ts';
import { Switching } from './workspaces/switching.ts';
import { UnsentTexts } from './workspaces/unsent-texts.ts';

/**
 * Holds one instance of each part and is itself handed to the wiring functions as their way to the
 * others. Field initializers run from top to bottom, so a part that takes another by value must
 * stand below it, while one used inside an arrow may stand anywhere, because it is read when
 * called. The constructor then joins the finished parts, and boot() lets the main process in.
 */
export class App {
  /**
   * Set by the main process through boot(); the view report reads it each time it describes the
   * view.
   */
  frontmost = false;
  /** The program, as the main process names it. */
  info = { product: 'Kestrun', version: '' };
  readonly toasts = new Toasts(byId('toast'));
  /**
   * show is handed over here and below without its object, so it has to work when called on its
   * own.
   */
  readonly preferences = new Preferences(this.toasts.show);
  readonly unsaved = new UnsavedWork();
  readonly theme = new ThemeControl(() => this.preferences.current.appearance);
  /**
   * canvasHost gets the App while only the fields above are set. Whatever else it needs it has to
   * read later, from inside its functions.
   */
  readonly canvas = new Canvas(canvasHost(this));
  /** Handed to menus and bars as it is. */
  readonly deleteSelection = (): void => this.deleted(this.canvas.deleteSelection());

  // the engine and its workspaces
  readonly events = new EngineEvents();
  /**
   * overlay, sidebar and viewReport are built further down, so no status may be set before
   * construction is over. boot() is what passes statuses in.
   */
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
  /**
   * Readiness is passed as a function here and below, because the engine comes and goes during the
   * life of the window.
   */
  readonly engineSettings = new EngineSettings(api, this.preferences, () => this.engine.ready);
  readonly workspaces = new WorkspaceList(api, this.toasts.show, () => this.listChanged());
  readonly servers = new ServerBook(api);
  /**
   * board() finds a workspace that is already on the canvas and load() builds one through
   * openBoard. show() and pending() lead to the methods below, which put the result, or the name
   * being waited for, on screen.
   */
  readonly switching: Switching<Board> = new Switching<Board>({
    board: (id) => this.canvas.boards.get(id),
    load: (id) => openBoard(id, this),
    show: (id) => this.show(id),
    marked: () => this.sidebar.render(),
    pending: (id) => this.pending(id),
  });
  readonly lastView = new LastView(this.canvas);
  readonly unsent = new UnsentTexts(this.canvas);
  readonly intents = new Intents({
    ready: () => this.engine.ready,
    canvas: this.canvas,
    toast: this.toasts.show,
    settle: (cards) => this.unsaved.settle(cards),
    // history is created later in this class, hence the arrow. While it is not enabled, intents
    // get null and have to do without it.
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
    // Undefined when the agent has no default account on that target.
    defaultAccount: (agent, target) => this.accounts.defaultOf(agent, target)?.id,
    withAccounts: (work) => this.accounts.whenKnown(work),
    ask: (options) => openNewTerminal(this, options),
    // The installer is one of the late parts, so the wish is handed to extras.use, and a failure
    // to open it goes to report.
    openAgent: (wish) => this.extras.use(({ installer }) => void installer.open(wish).catch(report)),
  });
  readonly terminalCommands = new TerminalCommands({
    api,
    canvas: this.canvas,
    intents: this.intents,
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
    visible: (board) => visibleRect(board.cam, this.canvas.areas.area),
    // Copying waits for the engine, and the person may have changed workspace meanwhile. Ids of a
    // board that is no longer shown must not touch the selection of the one that is.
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
    // Showing the moved cards may have to open another workspace, so it runs on its own and
    // reports its failure.
    show: (workspace, cards) => void showCards(this, workspace, cards).catch(report),
  });
  readonly uploads = new Uploads({
    api,
    toast: this.toasts.show,
    platform: () => this.engine.platform,
    // Compares the card object and not just the id. A terminal on another board, or one whose card
    // was replaced during the upload, does not take the keyboard.
    focus: (terminal) => this.canvas.current?.cards.get(terminal.id) === terminal && this.canvas.focusCard(terminal),
    inChat: (run) => this.extras.use(({ chat }) => void run(chat.files).catch(report)),
    // Uses load and not use, because the caller needs the resulting paths and so has to wait for
    // the late parts.
    pathsThere: async (terminal, refs) => (await this.extras.load()).files.pathsThere(terminal, refs),
  });
  readonly clipboard = new Clipboard(this.canvas, this.copies, {
    intoTerminal: (terminal) => this.uploads.paste(terminal),
    files: async () => (await this.extras.load()).attachments.paste(),
  });
  readonly navigator = new CardNavigator(this.canvas);
  readonly organizer = new Organizer({
    board: () => this.canvas.current,
    canvasArea: () => this.canvas.areas.canvasArea,
    moveNodes: (board, moves) => this.intents.send(board, { kind: 'moveNodes', moves }),
    animateCamera: (camera) => this.canvas.view.animate(camera),
  });
  /**
   * Undo reaches history through arrows in closing and hideArchiveToast, since history is the next
   * field and does not exist yet at this point.
   */
  readonly undo = new UndoController({
    board: () => this.canvas.current,
    unsaved: this.unsaved,
    cardsToast: this.cardsToast,
    closing: {
      mayTake: (terminals) => this.history.closing.mayTake(terminals),
      taken: (board, terminals) => this.history.closing.taken(board, terminals),
    },
    hideArchiveToast: () => this.history.notice.hide(),
    follow: (board, before) => this.canvas.moves.follow(board, before),
  });
  readonly history: HistoryController = new HistoryController(historyHost(this));
  readonly attention: AttentionControl = new AttentionControl(attentionHost(this));

  /** What loads after the start. */
  readonly extras: Later<Extras> = new Later<Extras>(async () => {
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
    () => {
      this.serverPalette.close();
      this.extras.now?.quickLook.close();
      this.groups.shown.closeMore();
    },
    (run) => {
      const { markedId } = this.switching;
      this.canvas.whenThere(() => this.switching.currentId === markedId && run());
    },
  );
  /**
   * Takes its parts by value, so it stands below all of them.
   */
  private readonly chrome = new Chrome({
    canvas: this.canvas,
    actionBar: new ActionBar(byId('app'), actionBarHost(this)),
    grouping: this.grouping,
    groups: this.groups,
    tools: this.tools,
    ready: () => this.engine.ready,
    canConvert: (card) => this.outside.canConvert(card),
  });

  /**
   * Every field is set by now, so the wiring functions may read any part of the App. Statuses and
   * events of the engine start only with boot().
   */
  constructor() {
    installCards();
    setKeyboardHome(() => keyboardHome(this));
    watchTabKey(this);
    // Set here because the organizer is built from the canvas and so cannot be given to it at
    // creation.
    this.canvas.standard.reading = (ids) => this.organizer.forReading(ids);
    wireCards(this);
    wireFolderBrowser(this);
    // The bell's button belongs to attention, and the sidebar only gives it a place.
    this.sidebar.mount(byId('app'));
    this.sidebar.sidebar.attachBell(this.attention.bell.button);
    routeEvents(this);
    followSettings(this);
    followAccounts(this);
    followMaestros(this);
    tellAgents(this);
    localize();
    fillEmptyHint();
    wireFixedButtons(this);
    followBarWidths('toolbar', 'actionbar');
    installTips();
    watchHands();
    // Kept in no field, since nothing has to call it after it is created.
    new SystemDrops({
      viewport: this.canvas.viewport,
      cardOf: (target) => this.canvas.cardOf(target),
      drop: (terminal, files) => void this.uploads.drop(terminal, files).catch(report),
      // Files can land on the canvas only when the feature is on, a board is shown and the canvas
      // is not in tabs mode.
      takesFiles: () => has('attachments') && this.canvas.current !== null && !this.canvas.tabsMode,
      dropOnCanvas: (files, at) => this.extras.use(({ attachments }) => void attachments.drop(files, at).catch(report)),
    });
    this.tools.offer();
  }

  /**
   * Kept apart from the constructor so that the first status or event from the main process finds
   * every part built. The caller may pass a standing of its own; otherwise it is asked for at the
   * moment of the call.
   */
  boot(standing = askStanding()): Promise<void> {
    return boot(standing, {
      status: (status) => this.engine.set(status),
      event: ({ name, payload }) => this.events.receive(name, payload),
      action: this.keys.run,
      frontmost: (frontmost) => {
        // The field is set before the report is scheduled, because the report reads it.
        this.frontmost = frontmost;
        if (frontmost) setUiWindow();
        this.viewReport.schedule();
      },
      goTo: ({ node, workspace }) => {
        // Clears what called for attention in that card, then goes there, whether or not the card
        // can be reached.
        this.attention.clear(node);
        this.goTo(workspace, node);
      },
      closeNotice: () => void showCloseNotice(this.info.product).catch(report),
      newBuild: (waits) => {
        // The number of chats at work is passed as a function, so it can be read when the offer
        // needs it and not when the build was announced.
        offerNewBuild(waits, this.info.product, () => this.attention.state.chatsAtWork).catch(report);
      },
      settings: ({ settings, appearance, product, version }) => {
        this.info = { product, version };
        document.title = product; // the desktop shows it as the window's
        // An appearance that differs from the settings was forced from outside: settings 'dark'
        // with appearance 'light' force 'light', while 'light' with 'light' force nothing. It is
        // set before apply, so that whatever the new preferences set off already finds it.
        this.theme.forced = appearance === settings.appearance ? null : appearance;
        this.preferences.apply(settings);
      },
      // Leaves theme.forced alone, so a later change in the settings does not lift an appearance
      // forced from outside.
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

  /**
   * Returns at once; the way there may include opening the workspace, and a failure is only
   * reported.
   */
  goTo(workspace: string, card: string): void {
    goToCard(this, workspace, card).catch(report);
  }

  /**
   * kept counts the cards that a deletion left standing. With zero nothing is said.
   */
  deleted({ kept }: DeletionResult): void {
    if (kept > 0) this.toasts.show(t('Este tipo de cartão ainda não pode ser apagado pelo Kestrun Desktop.'));
  }

  /** Other agents run in these cards than before, or in another way. */
  private agentsChanged(nodes: ReadonlySet<string>): void {
    // Goes over allTerminals and not just the current board. The bars are refreshed afterwards,
    // because whether a card can be converted is asked of the same controller that reported the
    // change.
    for (const terminal of allTerminals) if (nodes.has(terminal.id)) terminal.labels.externalChanged();
    this.canvasChanged();
  }

  /** The board's workspace comes on screen. */
  private show(id: string): void {
    this.canvas.show(id);
    this.history.shown(id);
    this.cardsToast.entered(id);
    this.extras.now?.cloud.render();
    this.extras.now?.savedGroups.shown();
    this.attention.bell.render();
    this.canvasChanged();
    this.lastView.keep(); // whoever leaves at once still comes back here
  }

  private pending(id: string | null): void {
    // A workspace whose name is not known is treated like none: the notice is hidden instead of
    // showing an empty name.
    const name = id === null ? null : this.workspaces.name(id);
    if (name === null) this.canvas.hideSwitching();
    else this.canvas.showSwitching(t('Abrindo “%@”…', name));
  }

  /** Workspaces that are gone leave the canvas; when it was the shown one, the first of the list takes its place. */
  private listChanged(): void {
    const { canvas, lastView, switching, workspaces } = this;
    // Read before the loop, because forgetting the shown workspace may change currentId and make
    // this look like the start.
    const isStart = switching.currentId === null;
    // The keys are copied into an array first, as removeBoard takes entries out of the collection
    // being walked.
    for (const id of [...canvas.boards.keys()].filter((open) => !workspaces.has(open))) {
      canvas.removeBoard(id);
      lastView.forget(id);
      // A board that was not on screen needs no successor.
      if (switching.currentId !== id) continue;
      switching.forget(id);
      const [first] = workspaces.items;
      if (first) void switching.open(first.id).catch(report);
    }
    // Pages kept from portals are held only for workspaces that are still in the list.
    leftPages.keepIn((id) => workspaces.has(id));
    if (!isStart) this.attention.listed(); // the first workspace comes before the names of the others
    this.sidebar.render();
  }

  /** The engine is not there: boards keep what they show, and their terminals wait. */
  private park(): void {
    // Goes over all open boards, not just the shown one, because their terminals lose the same
    // engine. No board is removed, so the cards stay readable.
    for (const board of this.canvas.boards.values()) board.setEngineReady(false);
    this.viewReport.forget();
    this.attention.park();
    // Late parts that are not loaded have nothing to park, so this does not load them.
    this.extras.now?.approvals.park();
    this.extras.now?.portals.engineLost();
  }
}
