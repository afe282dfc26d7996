// A server over the system's own ssh, which shares one connection among its processes.
import { spawn, type ChildProcessWithoutNullStreams } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { runProgram, type Result } from '../run-program.ts';
import { Pty, type PtyEvents } from '../terminals/pty.ts';
import type { Size } from '../terminals/session.ts';
import { clientEnvironment, DESTINATION, SHARED, writeClientFolder } from './client-config.ts';
import type { Client, ClientOptions, Login, Session } from './client.ts';
import { HostPorts } from './host-ports.ts';
import { logIn } from './login.ts';

/** A start-up file that waits, or a network drive that is gone, must not hold their places for ever. */
export const COMMAND_PATIENCE = 60_000;

export class SshProgram implements Client {
  readonly ports: HostPorts;
  private readonly options: ClientOptions;

  constructor(options: ClientOptions) {
    this.options = options;
    this.ports = new HostPorts(options.folder, options.reach);
  }

  /** ssh removes its socket before it lets the sessions go, so this is known when the first of them ends. */
  get isThere(): boolean {
    return existsSync(join(this.options.folder, 'control'));
  }

  logIn({ jump, ...login }: Login): Promise<Session> {
    const { folder, programs } = this.options;
    writeClientFolder(folder, login.server, jump && jump.alias);
    return logIn({ ...login, folder, programs });
  }

  open(command: string, size: Size, events: PtyEvents): Pty {
    const argv = ['ssh', '-tt', ...SHARED, DESTINATION, command];
    return new Pty({ argv, cwd: this.options.folder, env: clientEnvironment() }, size, events);
  }

  start(command: string): ChildProcessWithoutNullStreams {
    const place = { cwd: this.options.folder, env: clientEnvironment(), detached: true };
    return spawn('ssh', [...SHARED, DESTINATION, command], place);
  }

  run(command: string, input?: Uint8Array): Promise<Result> {
    const place = { cwd: this.options.folder, env: clientEnvironment(), timeout: COMMAND_PATIENCE };
    return runProgram(['ssh', ...SHARED, DESTINATION, command], { ...place, ...(input && { input }) });
  }
}
