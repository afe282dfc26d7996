// Everything of the window that its first workspace does not need. It is a file of its own for the browser (see the build
// script) and loads as soon as that workspace is on screen, so what is built here costs the start nothing.
import type { App } from './app.ts';
import { Attachments } from './app/attachments-host.ts';
import { BoardItems } from './app/board-host.ts';
import { Notes } from './app/notes-host.ts';
import { serverPaletteHost } from './app/server-palette-host.ts';
import { ServerPalette } from './server-palette.ts';
import { byId } from './ui/element.ts';

export class Extras {
  readonly attachments: Attachments;
  readonly boardItems: BoardItems;
  readonly notes: Notes;
  readonly serverPalette: ServerPalette;

  constructor(app: App) {
    this.attachments = new Attachments(app);
    this.boardItems = new BoardItems(app);
    this.notes = new Notes(app);
    this.serverPalette = new ServerPalette(byId('app'), serverPaletteHost(app));
  }
}
