// Everything of the window that its first workspace does not need. It is a file of its own for the browser (see the build
// script) and loads as soon as that workspace is on screen, so what is built here costs the start nothing.
import { report } from '../shared/report.ts';
import type { App } from './app.ts';
import { Approvals } from './app/approvals-host.ts';
import { Attachments } from './app/attachments-host.ts';
import { BoardItems } from './app/board-host.ts';
import { ChatHost } from './app/chat-host.ts';
import { cloudAccounts } from './app/cloud-host.ts';
import { Energy } from './app/energy-host.ts';
import { FileCards } from './app/file-card-host.ts';
import { fileServices, type FileServices } from './app/file-services.ts';
import { fileTrees } from './app/file-tree-host.ts';
import { Notes } from './app/notes-host.ts';
import { portals } from './app/portals-host.ts';
import { savedGroupsHost } from './app/saved-groups-host.ts';
import { TabsMode } from './app/tabs-mode.ts';
import { copyTransfers } from './app/transfers-host.ts';
import type { Board } from './canvas/board.ts';
import type { TreeHub } from './filetree/hub.ts';
import type { CloudController } from './nuvem/cloud.ts';
import { itemsOfCards } from './quicklook/card-items.ts';
import { quickLook } from './quicklook/quick-look.ts';
import { SavedController } from './saved-groups/controller.ts';
import type { PortalHub } from './portals/hub.ts';
import type { Transfers } from './transfers.ts';

export { browseFolder } from './folder-browser/folder-browser.ts';

export class Extras {
  // what cards of some kinds need around them
  readonly attachments: Attachments;
  readonly boardItems: BoardItems;
  readonly chat: ChatHost;
  readonly fileCards: FileCards;
  readonly files: FileServices;
  readonly notes: Notes;
  readonly portals: PortalHub;
  readonly transfers: Transfers;
  readonly trees: TreeHub;

  readonly approvals: Approvals;
  readonly cloud: CloudController;
  readonly energy: Energy;
  readonly quickLook = quickLook;
  readonly savedGroups: SavedController;
  readonly tabs: TabsMode;

  constructor(app: App) {
    this.transfers = copyTransfers(app);
    this.files = fileServices(app, this.transfers);
    this.attachments = new Attachments(app, this.files);
    this.fileCards = new FileCards(app, this.files);
    this.boardItems = new BoardItems(app);
    this.chat = new ChatHost(app);
    this.notes = new Notes(app);
    this.trees = fileTrees(app, this);
    this.portals = portals(app);

    this.approvals = new Approvals(app);
    this.cloud = cloudAccounts(app);
    this.energy = new Energy(app);
    this.savedGroups = new SavedController(savedGroupsHost(app));
    this.tabs = new TabsMode(app, this.notes);
  }

  quickLookCards(board: Board, ids: readonly string[]): void {
    void itemsOfCards(board, ids).then((items) => quickLook.show(items), report);
  }
}
