import { renameSync } from 'node:fs';
import { createConnection, createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect } from 'vitest';
import type { WholeApp } from '../window/whole-app.ts';

/** Stands between the window and the running engine, from the window's next start on. */
class WeakLink {
  private readonly place: string;
  private readonly engine: string;
  private readonly open = new Set<Socket>();
  private readonly server = createServer((window) => this.join(window, createConnection(this.engine)));

  constructor(folder: string) {
    this.place = join(folder, 'engine.sock');
    this.engine = join(folder, 'real.sock');
    renameSync(this.place, this.engine);
    this.server.listen(this.place);
  }

  private join(window: Socket, engine: Socket): void {
    for (const socket of [window, engine]) {
      this.open.add(socket);
      socket.on('error', () => {});
      socket.on('close', () => {
        this.open.delete(socket);
        window.destroy();
        engine.destroy();
      });
    }
    window.pipe(engine).pipe(window);
  }

  /** Both sides lose what is under way. */
  cut(): void {
    for (const socket of this.open) socket.destroy();
  }

  remove(): void {
    this.server.close();
    this.cut();
    renameSync(this.engine, this.place);
  }
}

const PART = 2000;

/** The link is cut while a terminal prints: it ends up with what it would have shown anyway. */
export async function cutLink(app: WholeApp, terminal: string, times: number): Promise<void> {
  await app.end('SIGKILL');
  const link = new WeakLink(app.folder);
  try {
    await app.again();
    const of = (member: string): string => `__kest.terminal('${terminal}')?.${member}`;
    await app.until(`${of('state')} === 'live'`);
    const parts = `for part in $(seq ${times}); do seq -f "$part: line %.0f" ${PART}; sleep 0.3; done`;
    await app.type(terminal, `PS1='>'; clear; ${parts}`);
    for (let time = 0; time < times; time++) {
      await pause(Math.random() * 400);
      link.cut();
      await app.until(`${of('state')} !== 'live'`);
      await app.until(`${of('state')} === 'live'`);
    }
    await app.until(`${of('lines')}.findLast(Boolean) === '>'`, 60);
    const rows = await app.run<number>(of('rows'));
    const lines = await app.run<string[]>(of('lines'));
    const end = lines.lastIndexOf('>');
    const last = Array.from({ length: rows - 1 }, (_, index) => `${times}: line ${PART - rows + 2 + index}`);
    expect(lines.slice(end - rows + 1, end)).toEqual(last);
  } finally {
    link.remove();
  }
}
