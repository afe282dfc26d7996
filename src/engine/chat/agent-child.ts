// An agent that speaks with this program: a child of the engine with one record of JSON on each line, both ways.
import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { attempt } from '../../shared/report.ts';
import { isRecord, type Fields } from '../../shared/validate.ts';
import { LineReader } from './line-reader.ts';

export interface ChildEvents {
  record(record: Fields): void;
  /** Nothing comes after it. `errors`: the last of what it wrote for people. */
  exited(code: number, errors: string): void;
}

/** One whose input has closed ends by itself; then it is asked to, and then made to: the engine itself has 5 s to end. */
const ASK_MS = 1000;
const MAKE_MS = 3000;
const KEPT_ERRORS = 4000;

/** What an interactive shell says of itself without a terminal. */
export const withoutShellNoise = (errors: string): string =>
  errors
    .replace(/^.*(no job control in|cannot set terminal process group).*\n?/gm, '')
    .replace(/^(logout|exit)\n$/m, '');

export class AgentChild {
  readonly ended: Promise<void>;
  private readonly child: ChildProcessWithoutNullStreams;
  private errors = '';
  private isOpen = true;

  constructor(child: ChildProcessWithoutNullStreams, events: ChildEvents) {
    this.child = child;
    const lines = new LineReader((line) => {
      const record = recordIn(line);
      if (record) attempt(() => events.record(record)); // a fault must not cost the records behind it
    });
    child.stdout.on('data', (chunk: Buffer) => lines.push(chunk));
    child.stderr.on('data', (chunk: Buffer) => {
      this.errors = (this.errors + chunk.toString('utf8')).slice(-KEPT_ERRORS);
    });
    child.stdin.on('error', () => {}); // it has ended, which is told below
    this.ended = new Promise((resolve) => {
      const end = (code: number): void => {
        if (!this.isOpen) return;
        this.isOpen = false;
        lines.finish();
        events.exited(code, withoutShellNoise(this.errors).trim());
        resolve();
      };
      child.on('error', (error) => {
        this.errors += error.message;
        end(127);
      });
      child.on('close', (code) => end(code ?? 1));
    });
  }

  send(record: unknown): void {
    if (this.isOpen) this.child.stdin.write(`${JSON.stringify(record)}\n`);
  }

  end(): Promise<void> {
    this.child.stdin.end();
    const timers = [
      setTimeout(() => this.signal('SIGTERM'), ASK_MS),
      setTimeout(() => this.signal('SIGKILL'), MAKE_MS),
    ];
    void this.ended.then(() => timers.forEach(clearTimeout));
    return this.ended;
  }

  /** It leads a group of its own, with the commands that it runs. */
  private signal(signal: NodeJS.Signals): void {
    try {
      process.kill(-this.child.pid!, signal);
    } catch {
      this.child.kill(signal);
    }
  }
}

/** Start-up files of the shell may print before the agent does, and an agent may print more than its records. */
function recordIn(line: string): Fields | null {
  if (!line.startsWith('{')) return null;
  try {
    const value: unknown = JSON.parse(line);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}
