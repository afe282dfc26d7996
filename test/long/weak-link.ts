import { renameSync } from 'node:fs';
import { createConnection, createServer, type Socket } from 'node:net';
import { join } from 'node:path';

/** Stands between the window and the running engine, from the window's next start on. */
export class WeakLink {
  private readonly place: string;
  private readonly engine: string;
  /** The window's end of each connection, by the engine's. */
  private readonly open = new Map<Socket, Socket>();
  private readonly server = createServer((window) => this.join(window, createConnection(this.engine)));

  constructor(folder: string) {
    this.place = join(folder, 'engine.sock');
    this.engine = join(folder, 'real.sock');
    renameSync(this.place, this.engine);
    this.server.listen(this.place);
  }

  private join(window: Socket, engine: Socket): void {
    this.open.set(engine, window);
    for (const socket of [window, engine]) {
      socket.on('error', () => {});
      socket.on('close', () => {
        this.open.delete(engine);
        window.destroy();
        engine.destroy();
      });
    }
    window.pipe(engine).pipe(window);
  }

  /** The engine goes on hearing the window, which hears nothing any more. */
  silence(): void {
    for (const [engine, window] of this.open) engine.unpipe(window);
  }

  /** Both sides lose what is under way. */
  cut(): void {
    for (const sockets of this.open) for (const socket of sockets) socket.destroy();
  }

  remove(): void {
    this.server.close();
    this.cut();
    renameSync(this.engine, this.place);
  }
}
