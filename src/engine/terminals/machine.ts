import { spawn, type ChildProcessWithoutNullStreams } from 'node:child_process';
import { homedir } from 'node:os';
import { runProgram, type Result } from '../run-program.ts';
import { Pty, type PtyEvents } from './pty.ts';
import type { Size } from './session.ts';

/** Where sessions run: this computer, or one that is reached over the network. */
export interface Machine {
  /** Starts a program with a terminal of its own. */
  open(argv: readonly string[], size: Size, events: PtyEvents): Pty;
  /** Starts a program without a terminal; what it reads and prints goes through pipes. It leads a process group. */
  pipe(argv: readonly string[]): ChildProcessWithoutNullStreams;
  /** Runs a program to its end. Any exit code is an answer; only a program that cannot be started is an error. */
  run(argv: readonly string[], input?: Uint8Array): Promise<Result>;
  /** Whether the machine can be reached now; left out for one that always can. */
  readonly connected?: boolean;
}

export class LocalMachine implements Machine {
  private readonly env: Record<string, string>;

  constructor(env: Record<string, string>) {
    this.env = env;
  }

  open(argv: readonly string[], size: Size, events: PtyEvents): Pty {
    return new Pty({ argv, cwd: homedir(), env: this.env }, size, events);
  }

  pipe([file = '', ...args]: readonly string[]): ChildProcessWithoutNullStreams {
    return spawn(file, args, { cwd: homedir(), env: this.env, detached: true });
  }

  run(argv: readonly string[], input?: Uint8Array): Promise<Result> {
    return runProgram(argv, { env: this.env, cwd: homedir(), ...(input && { input }) });
  }
}
