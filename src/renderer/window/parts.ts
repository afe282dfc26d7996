// The parts of the window, as `app.ts` builds them, and those that `extras.ts` brings after the start. Whoever joins a room to
// the window names what it uses: `Parts<'canvas' | 'toasts'>`.
import type { KeyAction } from '../../shared/keymap.ts';
import type { Signal } from '../../shared/signal.ts';
import type { AgentAccounts } from '../agents/accounts.ts';
import type { ExternalController } from '../agents/started-outside.ts';
import type { AnnouncementsController } from '../announcements/controller.ts';
import type { AttentionControl } from '../attention/control.ts';
import type { EngineEvents } from '../base/events.ts';
import type { Later } from '../base/later.ts';
import type { UnsavedWork } from '../base/unsaved-work.ts';
import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import type { DeletionResult } from '../canvas/host.ts';
import type { Intents } from '../canvas/intents.ts';
import type { ReadingModes } from '../canvas/reading/modes.ts';
import type { CardNavigator } from '../canvas/reading/navigator.ts';
import type { Organizer } from '../canvas/reading/organizer.ts';
import type { Tools } from '../canvas/tools.ts';
import type { UndoController } from '../canvas/undo.ts';
import type { CardActions } from '../card-actions/card-actions.ts';
import type { Clipboard } from '../card-actions/clipboard.ts';
import type { CodeEditors } from '../card-actions/code-editors.ts';
import type { CardCopies } from '../card-actions/copies.ts';
import type { FolderActions } from '../card-actions/folder-actions.ts';
import type { CardMoves } from '../card-actions/moves.ts';
import type { TerminalCommands } from '../card-actions/terminal-commands.ts';
import type { CloudController } from '../cloud/cloud.ts';
import type { DrawHub } from '../drawings/hub.ts';
import type { TreeHub } from '../filetree/hub.ts';
import type { BrowseFolder } from '../folder-browser/host.ts';
import type { GroupControl } from '../groups/control.ts';
import type { Grouping } from '../groups/grouping.ts';
import type { HistoryController } from '../history/controller.ts';
import type { ServerBook } from '../machines/book.ts';
import type { Terminals } from '../new-terminal/create.ts';
import type { PortalHub } from '../portals/hub.ts';
import type { quickLook } from '../quicklook/quick-look.ts';
import type { SavedController } from '../saved-groups/controller.ts';
import type { ServerPalette } from '../server-palette/server-palette.ts';
import type { EngineSettings } from '../settings/engine-settings.ts';
import type { Preferences } from '../settings/preferences.ts';
import type { SettingsWindow } from '../settings/settings-window.ts';
import type { ThemeControl } from '../settings/theme.ts';
import type { VoicePage } from '../settings/voice/page.ts';
import type { AgentInstaller } from '../setup/agent-installer.ts';
import type { SetupController } from '../setup/controller.ts';
import type { CardsToast } from '../ui/cards-toast.ts';
import type { Palette } from '../ui/palette.ts';
import type { Toasts } from '../ui/toasts.ts';
import type { Transfers } from '../uploads/transfers.ts';
import type { Uploads } from '../uploads/uploads.ts';
import type { VoiceHub } from '../voice/hub.ts';
import type { EngineState } from '../workspaces/engine-state.ts';
import type { LastView } from '../workspaces/last-view.ts';
import type { WorkspaceList } from '../workspaces/list.ts';
import type { Switching } from '../workspaces/switching.ts';
import type { UnsentTexts } from '../workspaces/unsent-texts.ts';
import type { KeyActions } from './key-actions.ts';
import type { ViewReport } from './view-state.ts';
import type { Approvals } from './wiring/approvals.ts';
import type { Attachments } from './wiring/attachments.ts';
import type { BoardItems } from './wiring/board-items.ts';
import type { ChatHost } from './wiring/chat.ts';
import type { Energy } from './wiring/energy.ts';
import type { FileCards } from './wiring/file-cards.ts';
import type { FileServices } from './wiring/file-services.ts';
import type { Notes } from './wiring/notes.ts';
import type { SidebarHost } from './wiring/sidebar.ts';
import type { TabsMode } from './wiring/tabs/mode.ts';
import type { Updates } from './wiring/updates.ts';

/**
 * `readonly` fixes which object stands here, not what is in it: the parts change their own state.
 * Only `frontmost` and `info` can be assigned anew.
 */
export interface WindowParts {
  frontmost: boolean;
  /** The program, as the main process names it. */
  info: {
    product: string;
    version: string;
  };
  readonly toasts: Toasts;
  readonly preferences: Preferences;
  readonly unsaved: UnsavedWork;
  readonly theme: ThemeControl;
  /**
   * Keeps the boards by workspace id. `current` can be missing, so callers check it before they
   * use a board.
   */
  readonly canvas: Canvas;
  /** Handed to menus and bars as it is. */
  readonly deleteSelection: () => void;
  /**
   * `routeEvents` subscribes the other parts here, so they need not know the names of the engine's
   * events.
   */
  readonly events: EngineEvents;
  readonly engine: EngineState;
  readonly accounts: AgentAccounts;
  /** Sessions have begun or ended on some machine. */
  readonly sessionsChanged: Signal<void>;
  /**
   * Hears of agents that run outside, and of each conversion that is done.
   */
  readonly outside: ExternalController;
  /**
   * Asked to look again when an agent has been installed.
   */
  readonly engineSettings: EngineSettings;
  /**
   * The order of `items` matters: the number in a workspace shortcut is a place in it, counted
   * from 1.
   */
  readonly workspaces: WorkspaceList;
  /**
   * Hears a server's status before the terminals do.
   */
  readonly servers: ServerBook;
  /**
   * `open` resolves to the board, or to nothing when the workspace did not open, so callers check
   * the result before they touch cards. `request` is for callers that do not wait.
   */
  readonly switching: Switching<Board>;
  /**
   * The remembered card may be gone by now, so its id is looked up on the board before use.
   */
  readonly lastView: LastView;
  readonly unsent: UnsentTexts;
  /**
   * `goToCard` sends `openTab` and looks for the card on the next line without waiting, so it
   * relies on `send` changing the board at once.
   */
  readonly intents: Intents;
  readonly viewReport: ViewReport;
  readonly terminals: Terminals;
  /**
   * Duplicating, opening a shell beside and changing the font give promises; the caller reports
   * their failures.
   */
  readonly terminalCommands: TerminalCommands;
  /**
   * `offer` has to run again after the features change.
   */
  readonly tools: Tools;
  readonly grouping: Grouping;
  readonly modes: ReadingModes;
  readonly folders: FolderActions;
  readonly cardActions: CardActions;
  readonly editors: CodeEditors;
  readonly copies: CardCopies;
  readonly cardsToast: CardsToast;
  readonly moves: CardMoves;
  readonly uploads: Uploads;
  /**
   * Copy and paste give promises, while `selectAll` is called without one to wait for.
   */
  readonly clipboard: Clipboard;
  readonly navigator: CardNavigator;
  readonly organizer: Organizer;
  /**
   * Gets the engine's undo state together with the boards, as one event may concern any of them.
   */
  readonly undo: UndoController;
  readonly history: HistoryController;
  /**
   * Fed by three events: the items, the work and single effects. Its bell is closed before the
   * window goes to a card.
   */
  readonly attention: AttentionControl;
  /** What loads after the start. */
  readonly extras: Later<LateParts>;
  /**
   * As with workspaces, the order of `groups` decides which group a number key reaches.
   */
  readonly groups: GroupControl;
  readonly sidebar: SidebarHost;
  /**
   * Gets its commands at each toggle and runs them through `keys`, as the shortcuts do.
   */
  readonly palette: Palette;
  readonly serverPalette: ServerPalette;
  readonly settings: SettingsWindow;
  /**
   * `handles` tells whether a kind of action has a handler; the hint for a new note is hidden
   * without one.
   */
  readonly keys: KeyActions;
  /** Runs on every frame of a camera move. */
  canvasChanged(): void;
  /**
   * Returns nothing, so a caller cannot wait for the arrival or learn whether the card was found.
   */
  goTo(workspace: string, card: string): void;
  deleted({ kept }: DeletionResult): void;
}

/**
 * Reached only through `extras`. `now?.` skips the call while these are not loaded, which suits
 * events and refreshes; `use` takes a function and suits clicks and keys. The imports above are
 * types only, so naming a part here does not load its module.
 */
export interface LateParts {
  /**
   * `pick` gives a promise, whose failure the attach button reports.
   */
  readonly attachments: Attachments;
  readonly boardItems: BoardItems;
  readonly chat: ChatHost;
  readonly drawings: DrawHub;
  readonly fileCards: FileCards;
  readonly files: FileServices;
  readonly notes: Notes;
  readonly portals: PortalHub;
  readonly transfers: Transfers;
  readonly trees: TreeHub;
  readonly announcements: AnnouncementsController;
  readonly approvals: Approvals;
  readonly browseFolder: BrowseFolder;
  /**
   * Gets the engine's cloud state and also owns the panel that the shortcut toggles.
   */
  readonly cloud: CloudController;
  readonly energy: Energy;
  /**
   * The function itself, typed from its module, so its signature cannot differ from the one here.
   */
  readonly quickLook: typeof quickLook;
  readonly installer: AgentInstaller;
  /**
   * Loads its list again when the engine says that it changed.
   */
  readonly savedGroups: SavedController;
  readonly setup: SetupController;
  /**
   * `goTo` answers whether the tabs took the person to the card. If so, `goToCard` stops there and
   * leaves the canvas alone.
   */
  readonly tabs: TabsMode;
  readonly updates: Updates;
  /**
   * Refreshed after a change of features, if it is loaded by then.
   */
  readonly voice: VoiceHub;
  readonly voicePage: VoicePage;
  /** The key means something else than in the canvas, or nothing now. */
  takesKey(action: KeyAction): boolean;
  /**
   * Takes the board along with the ids, since ids alone do not say where the cards are.
   */
  quickLookCards(board: Board, ids: readonly string[]): void;
}

/**
 * Picks the named parts, so a function shows in its signature what it touches and can be called
 * with just those. The whole `WindowParts` fits too, and a name that is not in it does not
 * compile.
 */
export type Parts<Name extends keyof WindowParts> = Pick<WindowParts, Name>;
