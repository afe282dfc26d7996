// On Windows a closed lid is ignored only when the power plan says so, and the plan outlives this process. So the
// person's own action is written down before anything changes, and the note goes only when the action is theirs again:
//
//   held: note, plan changed, watcher waits | let go: plan restored, note gone | crash: the watcher, else the next start
//
// Only one copy of the program runs on a folder: a note that is there at the start is never another copy's.
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { LidStatus } from '../../shared/keep-awake.ts';
import { fieldsOf } from '../../shared/validate.ts';
import type { Log } from '../desktop.ts';
import type { LidHolder } from './lid-holder.ts';
import {
  activeScheme,
  giveBack,
  type LidAction,
  lidAction,
  run,
  runSync,
  setLidAction,
  UNREADABLE,
} from './powercfg.ts';
import type { RunResult } from './run-program.ts';

interface LidMarker extends LidAction {
  scheme: string;
  pid: number;
  /** When the actions were read. */
  at: string;
}

export interface WindowsLidOptions {
  folder: string;
  pid: number;
  log: Log;
  powercfg(args: readonly string[]): Promise<RunResult>;
  powercfgSync(args: readonly string[]): RunResult;
  /** Starts what gives the action back when this process ends while the token file exists. */
  watch(token: string, marker: string): void;
  /** How long a start leaves the lid to the watcher of the run before. */
  settle?: number;
}

const DO_NOTHING: LidAction = { ac: 0, dc: 0 };

export class WindowsLid implements LidHolder {
  private readonly options: WindowsLidOptions;
  private readonly marker: string;
  private queue: Promise<void> = Promise.resolve();
  private token: string | null = null;
  private tokens = 0;
  private error: string | null = null;
  private restored = false;
  private closed = false;

  constructor(options: WindowsLidOptions) {
    this.options = options;
    this.marker = join(options.folder, 'tampa-windows.json');
  }

  apply(awake: boolean, lidClosed: boolean): Promise<void> {
    if (this.closed) return this.queue;
    return this.next(() => (awake && lidClosed ? this.engage() : this.release()));
  }

  status(): LidStatus {
    return { supported: true, holding: this.token !== null, error: this.error, restored: this.restored };
  }

  recoverOnLaunch(): Promise<void> {
    return this.next(async () => {
      const { folder, settle = 3000 } = this.options;
      if (this.read()) await pause(settle);
      if (this.read()) this.restored = await this.restore();
      const left = existsSync(folder) ? readdirSync(folder).filter((name) => /^vigia-\d+-.*\.token$/.test(name)) : [];
      for (const name of left) rmSync(join(folder, name), { force: true });
    });
  }

  async shutdown(): Promise<void> {
    this.closed = true;
    await this.next(() => this.release());
  }

  stopForQuit(): void {
    this.closed = true;
    const marker = this.read();
    const { powercfgSync } = this.options;
    if (!marker || this.returned(marker, runSync(giveBack(marker.scheme, marker), powercfgSync))) this.dropToken();
  }

  /** One after the other, so that a release waits for the hold before it. */
  private next(work: () => Promise<unknown>): Promise<void> {
    this.queue = this.queue.then(work).then(
      () => {},
      (error: unknown) => {
        this.error = error instanceof Error ? error.message : String(error);
        this.options.log('[acordado] tampa (Windows):', error);
      },
    );
    return this.queue;
  }

  private async engage(): Promise<void> {
    if (this.token || this.closed) return;
    const { powercfg, folder, pid, log } = this.options;
    const scheme = await run(activeScheme(), powercfg);
    const before = scheme && (await run(lidAction(scheme), powercfg));
    if (!before) return void (this.error = UNREADABLE);
    mkdirSync(folder, { recursive: true });
    // What an earlier run could not give back is still the person's own; another plan must have its action first.
    if (this.read() && this.read()!.scheme !== scheme && !(await this.restore())) return;
    const mine: LidMarker = { scheme, ...before, at: new Date().toISOString(), ...this.read(), pid };
    writeFileSync(`${this.marker}.tmp`, JSON.stringify(mine));
    renameSync(`${this.marker}.tmp`, this.marker);
    const token = join(folder, `vigia-${pid}-${++this.tokens}.token`);
    writeFileSync(token, '');
    this.token = token;
    this.options.watch(token, this.marker);
    const isSet = before.ac === 0 && before.dc === 0;
    const failure = isSet ? null : await run(setLidAction(scheme, DO_NOTHING), powercfg);
    if (failure) await this.release();
    else log(`[acordado] tampa segura em ${scheme} (antes: AC ${mine.ac}, DC ${mine.dc})`);
    this.error = failure;
  }

  /** Also tries again what could not be given back before. */
  private async release(): Promise<void> {
    const isBack = !this.read() || (await this.restore());
    if (isBack || !this.closed) this.dropToken(); // at the end the watcher gets its turn at what failed here
  }

  private async restore(): Promise<boolean> {
    const marker = this.read()!;
    return this.returned(marker, await run(giveBack(marker.scheme, marker), this.options.powercfg));
  }

  /** The note stays as long as the action is not the person's own again. */
  private returned({ ac, dc }: LidMarker, failure: string | null): boolean {
    const { log } = this.options;
    if (failure) {
      this.error = failure;
      log('[acordado] a tampa não foi devolvida:', failure);
      return false;
    }
    rmSync(this.marker, { force: true });
    log(`[acordado] tampa devolvida (AC ${ac}, DC ${dc})`);
    return true;
  }

  private dropToken(): void {
    if (this.token) rmSync(this.token, { force: true });
    this.token = null;
  }

  private read(): LidMarker | null {
    try {
      const marker = fieldsOf(JSON.parse(readFileSync(this.marker, 'utf8')));
      const isWhole = typeof marker.scheme === 'string' && Number.isInteger(marker.ac) && Number.isInteger(marker.dc);
      return isWhole ? (marker as unknown as LidMarker) : null;
    } catch {
      return null;
    }
  }
}
