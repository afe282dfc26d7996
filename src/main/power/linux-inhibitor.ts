// On Linux the login manager hands out locks against sleep and against the lid switch, and a lock lasts as long as the
// program that asked for it. That program is a small loop that ends with this process, so nothing needs to be given back
// after a crash.
import { type ChildProcess, spawn } from 'node:child_process';
import type { LidStatus, LidTest } from '../../shared/keep-awake.ts';
import type { Log } from '../desktop.ts';
import type { LidHolder } from './lid-holder.ts';
import { lockIsGranted } from './lock-test.ts';
import { type Run, runner } from './run-program.ts';

/** What a lock keeps from happening. */
export const WHAT_AWAKE = 'sleep:idle';
export const WHAT_LID = 'sleep:idle:handle-lid-switch';

const RETRY = 60_000;
const RUN_LIMIT = 10_000;

export interface InhibitorOptions {
  /** The process with which every lock ends. */
  pid: number;
  /** The reason that the system shows. */
  why(): string;
  log: Log;
  bin?: string | undefined;
  run?: Run;
  now?(): number;
}

export class LinuxInhibitor implements LidHolder {
  private readonly options: InhibitorOptions;
  private readonly bin: string;
  private readonly now: () => number;
  private held: { child: ChildProcess; what: string } | null = null;
  private error: string | null = null;
  private failed: { what: string; at: number } | null = null;
  private missing = false;
  private closed = false;

  constructor(options: InhibitorOptions) {
    this.options = options;
    this.bin = options.bin || 'systemd-inhibit';
    this.now = options.now ?? Date.now;
  }

  async apply(awake: boolean, lidClosed: boolean): Promise<void> {
    const lock = lidClosed ? WHAT_LID : WHAT_AWAKE;
    const what = awake ? lock : null;
    if (this.closed || what === (this.held?.what ?? null)) return;
    this.stop();
    if (what && !this.missing && !this.failedLately(what)) this.hold(what);
  }

  status(): LidStatus {
    const error = this.missing ? 'systemd-inhibit não encontrado' : this.error;
    return { supported: !this.missing, holding: this.held?.what === WHAT_LID, error };
  }

  async recoverOnLaunch(): Promise<void> {}

  async shutdown(): Promise<void> {
    this.stopForQuit();
  }

  stopForQuit(): void {
    this.closed = true;
    this.stop();
  }

  /** Changes nothing of what is held. */
  test(lid: boolean): Promise<LidTest> {
    const what = lid ? WHAT_LID : WHAT_AWAKE;
    return lockIsGranted(this.bin, what, this.held?.what === what, this.options.run ?? runner(RUN_LIMIT));
  }

  private failedLately(what: string): boolean {
    return this.failed?.what === what && this.now() - this.failed.at < RETRY;
  }

  private hold(what: string): void {
    const { pid, why, log } = this.options;
    const untilTheEnd = `while kill -0 ${pid} 2>/dev/null; do sleep 5; done`;
    const lock = [`--what=${what}`, '--who=Kestrun', `--why=${why()}`, '--mode=block'];
    try {
      const child = spawn(this.bin, [...lock, '/bin/sh', '-c', untilTheEnd], {
        detached: true, // a group of its own, which ends as a whole
        stdio: ['ignore', 'ignore', 'pipe'],
      });
      this.held = { child, what };
      this.error = null;
      log(`[acordado] systemd-inhibit --what=${what}`);
      this.follow(child, what);
    } catch (error) {
      this.fail(what, (error as Error).message);
    }
  }

  private follow(child: ChildProcess, what: string): void {
    let complaint = '';
    const lost = (tell: () => void): void => {
      if (this.held?.child !== child) return;
      this.held = null;
      tell();
    };
    child.stderr!.setEncoding('utf8').on('data', (text: string) => (complaint += text));
    child.on('error', (error: NodeJS.ErrnoException) =>
      lost(() => {
        if (error.code === 'ENOENT') this.missing = true;
        this.fail(what, error.message);
      }),
    );
    child.on('exit', (_, signal) => {
      if (signal) lost(() => endGroup(child)); // somebody ended it: the next state takes the lock again
    });
    child.on('close', (code) => lost(() => this.fail(what, complaint.trim() || `systemd-inhibit (${code})`)));
  }

  private fail(what: string, text: string): void {
    this.error = text;
    this.failed = { what, at: this.now() };
    this.options.log('[acordado] a trava do systemd falhou:', text);
  }

  private stop(): void {
    const child = this.held?.child;
    this.held = null;
    if (child) endGroup(child);
  }
}

function endGroup(child: ChildProcess): void {
  if (!child.pid) return;
  try {
    process.kill(-child.pid);
  } catch {
    child.kill();
  }
}
