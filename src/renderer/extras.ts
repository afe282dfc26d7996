// Everything of the window that its first workspace does not need. It is a file of its own for the browser (see the build
// script) and loads as soon as that workspace is on screen, so what is built here costs the start nothing.
import type { App } from './app.ts';
import { ChatHost } from './app/chat-host.ts';
import { serverPaletteHost } from './app/server-palette-host.ts';
import { ServerPalette } from './server-palette.ts';
import { byId } from './ui/element.ts';

export class Extras {
  readonly chat: ChatHost;
  readonly serverPalette: ServerPalette;

  constructor(app: App) {
    this.chat = new ChatHost(app);
    this.serverPalette = new ServerPalette(byId('app'), serverPaletteHost(app));
  }
}
