// Everything of the window that its first workspace does not need. It is a file of its own for the browser (see the build
// script) and loads as soon as that workspace is on screen, so what is built here costs the start nothing.
import type { KeyAction } from '../shared/keymap.ts';
import { report } from '../shared/report.ts';
import type { AnnouncementsController } from './announcements/controller.ts';
import type { Board } from './canvas/board.ts';
import type { CloudController } from './cloud/cloud.ts';
import type { DrawHub } from './drawings/hub.ts';
import type { TreeHub } from './filetree/hub.ts';
import { browseFolder } from './folder-browser/folder-browser.ts';
import type { PortalHub } from './portals/hub.ts';
import { quickLook } from './quicklook/quick-look.ts';
import { SavedController } from './saved-groups/controller.ts';
import { VoicePage } from './settings/voice/page.ts';
import type { AgentInstaller } from './setup/agent-installer.ts';
import type { SetupController } from './setup/controller.ts';
import type { Transfers } from './uploads/transfers.ts';
import type { VoiceHub } from './voice/hub.ts';
import type { WindowParts } from './window/parts.ts';
import { announcementsController } from './window/wiring/announcements.ts';
import { Approvals } from './window/wiring/approvals.ts';
import { Attachments } from './window/wiring/attachments.ts';
import { BoardItems } from './window/wiring/board-items.ts';
import { ChatHost } from './window/wiring/chat.ts';
import { cloudAccounts } from './window/wiring/cloud.ts';
import { drawings } from './window/wiring/drawings.ts';
import { Energy } from './window/wiring/energy.ts';
import { FileCards } from './window/wiring/file-cards.ts';
import { fileServices, type FileServices } from './window/wiring/file-services.ts';
import { fileTrees } from './window/wiring/filetree.ts';
import { Notes } from './window/wiring/notes.ts';
import { portals } from './window/wiring/portals.ts';
import { itemsOfCards } from './window/wiring/quicklook.ts';
import { savedGroupsHost } from './window/wiring/saved-groups.ts';
import { agentInstaller, setupController } from './window/wiring/setup.ts';
import { TabsMode } from './window/wiring/tabs/mode.ts';
import { copyTransfers } from './window/wiring/transfers.ts';
import { Updates } from './window/wiring/updates.ts';
import { voiceHub } from './window/wiring/voice.ts';
import { voicePageHost } from './window/wiring/voice-page.ts';

/**
 * Builds and holds the parts of a window that come after its start, so that other code reaches
 * them through one object. Each part is made once, in the constructor, and stays for as long as
 * this object does, since the fields are readonly. Parts that depend on each other get the same
 * instance: attachments and file cards share `files`, and the tabs mode works with the same
 * `notes` as everything else here.
 */
export class Extras {
  // what cards of some kinds need around them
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
  /**
   * Passed on as it is, so that code which holds an Extras can call it without importing the
   * module and drawing it into the part of the window that loads first.
   */
  readonly browseFolder = browseFolder;
  readonly cloud: CloudController;
  readonly energy: Energy;
  /**
   * Field initialisers run before the constructor body, so this and `browseFolder` are already set
   * when a part receives `this`.
   */
  readonly quickLook: typeof quickLook = quickLook;
  readonly installer: AgentInstaller;
  readonly savedGroups: SavedController;
  readonly setup: SetupController;
  readonly tabs: TabsMode;
  readonly updates: Updates;
  readonly voice: VoiceHub;
  readonly voicePage: VoicePage;

  /**
   * The order matters where one part is handed to another: `transfers` comes before `files`,
   * `files` before `attachments` and `fileCards`, and `notes` before `tabs`. Moving one of these
   * up would pass undefined.
   */
  constructor(app: WindowParts) {
    this.transfers = copyTransfers(app);
    this.files = fileServices(app, this.transfers);
    this.attachments = new Attachments(app, this.files);
    this.fileCards = new FileCards(app, this.files);
    this.boardItems = new BoardItems(app);
    this.chat = new ChatHost(app);
    this.notes = new Notes(app);
    this.drawings = drawings(app);
    // Gets this object while it is half built. The parts assigned above can be used at once;
    // `portals` and those below are still undefined here and may only be read later, when the
    // constructor has finished.
    this.trees = fileTrees(app, this);
    this.portals = portals(app);

    this.approvals = new Approvals(app);
    this.cloud = cloudAccounts(app);
    this.energy = new Energy(app);
    this.installer = agentInstaller(app);
    this.savedGroups = new SavedController(savedGroupsHost(app));
    this.setup = setupController(app);
    // A function and not a value, so that `shown` is read anew at each call and follows the setup
    // as it opens and closes.
    this.announcements = announcementsController(app, () => this.setup.shown);
    this.tabs = new TabsMode(app, this.notes);
    this.updates = new Updates(app);
    this.voice = voiceHub(app);
    this.voicePage = new VoicePage(voicePageHost(app));
  }

  /** The key means something else than in the canvas, or nothing now. */
  takesKey(action: KeyAction): boolean {
    // The setup is asked first, and when it takes the key the tabs mode never hears of it. False
    // from both leaves the key to the caller.
    return this.setup.key(action) || this.tabs.key(action);
  }

  quickLookCards(board: Board, ids: readonly string[]): void {
    // Returns before anything shows, as the items are gathered asynchronously; a failure to gather
    // them goes to report and not to the caller.
    void itemsOfCards(board, ids).then((items) => quickLook.show(items), report);
  }
}
