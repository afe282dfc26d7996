// The hand-over to the engine of this build: one of an older build that still runs is ended before the first connection, and
// any that answers nobody. Its terminal sessions go on.
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { basename } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { parseRunningEngine } from '../shared/engine-place.ts';
import type { Log } from './desktop.ts';

const CHECK_EVERY = 20;
/** An engine that takes connections and leaves so many without an answer, one after the other, stands still. */
const MOST_SILENT = 3;
/** One that works meanwhile is only busy, as a slow disk can make it: it has some minutes. */
const MOST_BUSY = 30;

/** The engine is a script, so it stands behind its interpreter in the process's arguments. */
export function isEngineCommand(args: readonly string[]): boolean {
  return args.slice(0, 3).some((arg) => /^kest-engine(\.exe)?$/.test(basename(arg)));
}

/** `stat` is the process's line in /proc, if there is one. The command name in it may itself hold blanks and parentheses. */
export function isRunning(stat: string): boolean {
  return stat !== '' && !/^ [ZX]/.test(stat.slice(stat.lastIndexOf(')') + 1));
}

export interface ReplacedEngine {
  pid: number;
  build: string;
  /** When it was ended, in milliseconds. */
  at: number;
}

export class EngineHandover {
  readonly replaced: ReplacedEngine[] = [];
  private done = false;
  /** The processor time that an engine without an answer had used when it was last looked at. */
  private used: string | null = null;
  private readonly pidPath: string;
  private readonly build: string;
  private readonly log: Log;
  private readonly patience: number;

  /** `patience`: how long an engine may take to end, in milliseconds, before it is killed. */
  constructor(pidPath: string, build: string, log: Log, patience = 7000) {
    this.patience = patience;
    this.pidPath = pidPath;
    this.build = build;
    this.log = log;
  }

  /**
   * Tells whether it ended an engine. It looks at the build once: an engine that comes later was started by this process, or
   * by a copy that may well be newer. `silent`: how many connections in a row had no answer.
   */
  async prepare(silent = 0): Promise<boolean> {
    const standsStill = silent >= MOST_SILENT;
    if (this.done && !standsStill) return false;
    this.done = true;
    const running = parseRunningEngine(await read(this.pidPath));
    if (!running?.build || (running.build === this.build && !standsStill)) return false;
    const { pid } = running;
    if (!(await this.isEngine(pid))) return false;
    if (standsStill && (await this.works(pid)) && silent < MOST_BUSY) return false;
    if (standsStill) this.log(`o motor ${pid} não responde`);
    this.log(
      `outro motor rodando (pid ${pid}): encerrando para subir o desta versão; as sessões dos terminais continuam`,
    );
    if (!signal(pid, 'SIGTERM')) return false;
    if (!(await this.ended(pid))) {
      this.log(`o motor ${pid} não saiu em ${this.patience / 1000} s: SIGKILL`);
      signal(pid, 'SIGKILL');
    }
    this.replaced.push({ ...running, at: Date.now() });
    return true;
  }

  /** The file outlives an engine that was killed, and its number may belong to any program by now. */
  protected async isEngine(pid: number): Promise<boolean> {
    return isEngineCommand((await read(`/proc/${pid}/cmdline`)).split('\0'));
  }

  /** Since the last look; the first one cannot tell. */
  protected async works(pid: number): Promise<boolean> {
    const stat = await read(`/proc/${pid}/stat`);
    const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ');
    const { used } = this;
    this.used = fields.slice(11, 13).join(' ');
    return fields[0] === 'D' || used !== this.used; // who waits for the disk could not even be ended
  }

  protected async isAlive(pid: number): Promise<boolean> {
    return isRunning(await read(`/proc/${pid}/stat`));
  }

  private async ended(pid: number): Promise<boolean> {
    for (let waited = 0; waited < this.patience; waited += CHECK_EVERY) {
      if (!(await this.isAlive(pid))) return true;
      await pause(CHECK_EVERY);
    }
    return false;
  }
}

/**
 * Windows has no files that tell of processes. But only one engine listens at an address, and it has written its number
 * before it does.
 */
export class WindowsEngineHandover extends EngineHandover {
  private readonly endpoint: string;

  constructor(endpoint: string, ...engine: ConstructorParameters<typeof EngineHandover>) {
    super(...engine);
    this.endpoint = endpoint;
  }

  protected override async isEngine(): Promise<boolean> {
    const probe = connect(this.endpoint);
    try {
      await once(probe, 'connect');
      return true;
    } catch {
      return false;
    } finally {
      probe.destroy();
    }
  }

  protected override works(): Promise<boolean> {
    return Promise.resolve(true); // nobody can tell, so it has the time of one that does
  }

  protected override isAlive(pid: number): Promise<boolean> {
    return Promise.resolve(signal(pid, 0));
  }
}

async function read(path: string): Promise<string> {
  try {
    return await readFile(path, 'utf8');
  } catch {
    return '';
  }
}

function signal(pid: number, name: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(pid, name);
  } catch {
    return false;
  }
}
