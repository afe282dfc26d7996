// Everything of the window that its first workspace does not need. It is a file of its own for the browser (see the build
// script) and loads as soon as that workspace is on screen, so what is built here costs the start nothing.
import type { App } from './app.ts';
import { Energy } from './app/energy-host.ts';
import { fileTrees } from './app/file-tree-host.ts';
import { serverPaletteHost } from './app/server-palette-host.ts';
import type { TreeHub } from './filetree/hub.ts';
import { ServerPalette } from './server-palette.ts';
import { byId } from './ui/element.ts';

export class Extras {
  readonly serverPalette: ServerPalette;
  readonly trees: TreeHub;
  readonly energy: Energy;

  constructor(app: App) {
    this.serverPalette = new ServerPalette(byId('app'), serverPaletteHost(app));
    this.trees = fileTrees(app);
    this.energy = new Energy(app);
  }
}
