// Everything of the window that its first workspace does not need. It is a file of its own for the browser (see the build
// script) and loads as soon as that workspace is on screen, so what is built here costs the start nothing.
import { report } from '../shared/report.ts';
import type { App } from './app.ts';
import { fileTrees } from './app/file-tree-host.ts';
import { serverPaletteHost } from './app/server-palette-host.ts';
import { copyTransfers } from './app/transfers-host.ts';
import type { Board } from './canvas/board.ts';
import type { TreeHub } from './filetree/hub.ts';
import { itemsOfCards } from './quicklook/card-items.ts';
import { quickLook } from './quicklook/quick-look.ts';
import { ServerPalette } from './server-palette.ts';
import type { Transfers } from './transfers.ts';
import { byId } from './ui/element.ts';

export { browseFolder } from './folder-browser/folder-browser.ts';

export class Extras {
  readonly serverPalette: ServerPalette;
  readonly transfers: Transfers;
  readonly trees: TreeHub;

  readonly quickLook = quickLook;
  readonly quickLookCards = (board: Board, ids: readonly string[]): void =>
    void itemsOfCards(board, ids).then((items) => quickLook.show(items), report);

  constructor(app: App) {
    this.serverPalette = new ServerPalette(byId('app'), serverPaletteHost(app));
    this.transfers = copyTransfers(app);
    this.trees = fileTrees(app, this.transfers);
  }
}
