// Everything of the window that its first workspace does not need. It is a file of its own for the browser (see the build
// script) and loads as soon as that workspace is on screen, so what is built here costs the start nothing.
import type { App } from './app.ts';
import { Energy } from './app/energy-host.ts';
import { fileTrees } from './app/file-tree-host.ts';
import { Attachments } from './app/attachments-host.ts';
import { BoardItems } from './app/board-host.ts';
import { Notes } from './app/notes-host.ts';
import { ChatHost } from './app/chat-host.ts';
import { serverPaletteHost } from './app/server-palette-host.ts';
import type { TreeHub } from './filetree/hub.ts';
import { Approvals } from './app/approvals-host.ts';
import { cloudAccounts } from './app/cloud-host.ts';
import { savedGroupsHost } from './app/saved-groups-host.ts';
import type { CloudController } from './nuvem/cloud.ts';
import { SavedController } from './saved-groups/controller.ts';
import { TabsMode } from './app/tabs-mode.ts';
import { ServerPalette } from './server-palette.ts';
import { byId } from './ui/element.ts';

export class Extras {
  readonly approvals: Approvals;
  readonly cloud: CloudController;
  readonly savedGroups: SavedController;
  readonly attachments: Attachments;
  readonly boardItems: BoardItems;
  readonly notes: Notes;
  readonly chat: ChatHost;
  readonly serverPalette: ServerPalette;
  readonly trees: TreeHub;
  readonly tabs: TabsMode;
  readonly energy: Energy;

  constructor(app: App) {
    this.approvals = new Approvals(app);
    this.cloud = cloudAccounts(app);
    this.savedGroups = new SavedController(savedGroupsHost(app));
    this.attachments = new Attachments(app);
    this.boardItems = new BoardItems(app);
    this.notes = new Notes(app);
    this.chat = new ChatHost(app);
    this.serverPalette = new ServerPalette(byId('app'), serverPaletteHost(app));
    this.trees = fileTrees(app);
    this.tabs = new TabsMode(app, this.notes);
    this.energy = new Energy(app);
  }
}
