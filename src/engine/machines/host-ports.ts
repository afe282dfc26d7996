// Ports over the connection that the system's ssh shares.
import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { told } from '../method.ts';
import { runProgram, type Result } from '../run-program.ts';
import { clientEnvironment, DESTINATION, SHARED } from './client-config.ts';
import type { Forward, Port, Ports } from './client.ts';

const PATIENCE = 10_000;

/** In a path, ssh puts variables and names of this computer in the place of these, or takes another way from them. */
const NOT_PLAIN = /[$%:[\]\\]/;

/** Browsers know these names of the machine itself, many servers do not. */
export const hostThere = ({ host }: Port): string =>
  /^(.+\.localhost|0\.0\.0\.0|::)$/.test(host) ? 'localhost' : host;

function nameOf(wanted: Port): string {
  const host = hostThere(wanted);
  return `${host.includes(':') ? `[${host}]` : host}:${wanted.port}`;
}

export class HostPorts implements Ports {
  private readonly folder: string;
  private readonly reach: () => Promise<unknown>;

  /** `folder`: the server's, in which ssh is started. */
  constructor(folder: string, reach: () => Promise<unknown>) {
    this.folder = folder;
    this.reach = reach;
  }

  async forward(port: Port): Promise<Forward> {
    await this.reach();
    const place = mkdtempSync(join(tmpdir(), 'kestrun-'));
    const socket = join(place, 'port');
    const way = ['-L', `${socket}:${nameOf(port)}`];
    const { code, stderr } = await this.control('forward', way);
    const close = (): void => {
      rmSync(place, { recursive: true, force: true });
      this.control('cancel', way).catch(() => {}); // the connection may have ended, and all that led through it
    };
    if (code === 0) return { socket, close };
    close();
    throw told('failed', 'O servidor não abriu um caminho até a porta %@: %@', String(port.port), stderr.trim());
  }

  /** The server itself has named the path there. */
  async lead(there: string, here: string): Promise<boolean> {
    if (NOT_PLAIN.test(there)) return false;
    await this.reach();
    return (await this.control('forward', ['-R', `${there}:${here}`])).code === 0;
  }

  async isOpen(port: Port): Promise<boolean> {
    await this.reach();
    // ssh tells that the far end has answered only in its notes for developers
    const args = ['-o', 'LogLevel=DEBUG1', ...SHARED, '-W', nameOf(port), DESTINATION];
    const child = spawn('ssh', args, {
      ...{ cwd: this.folder, env: clientEnvironment(), timeout: PATIENCE },
      stdio: ['pipe', 'ignore', 'pipe'],
    });
    return new Promise((resolve) => {
      let printed = '';
      child.stderr.setEncoding('utf8').on('data', (text: string) => {
        printed += text;
        if (!printed.includes('master session id')) return;
        resolve(true);
        child.kill();
      });
      child.on('error', () => resolve(false));
      child.on('close', () => resolve(false));
    });
  }

  private control(command: 'forward' | 'cancel', way: readonly string[]): Promise<Result> {
    const place = { cwd: this.folder, env: clientEnvironment(), timeout: PATIENCE };
    return runProgram(['ssh', ...SHARED, '-O', command, ...way, DESTINATION], place);
  }
}
