// The terminal of one installation or sign-in. It goes on when nobody looks at it, and its end is known all the same.
import { Held } from '../terminals/held.ts';
import type { Machine } from '../terminals/machine.ts';
import type { Terminal } from '../terminals/pty.ts';
import type { Size, View, Viewer } from '../terminals/session.ts';

const ONLY = 'run';
/** For what does not end when its terminal closes. */
const PATIENCE_MS = 3000;

export class RunTerminal {
  /** With the program's exit code. */
  readonly ended: Promise<number>;
  private readonly held: Held;
  private readonly argv: readonly string[];
  private pty: Terminal | null = null;
  private isOver = false;
  /** The program has done its work, however it ends. */
  private done = false;

  constructor(machine: Machine, argv: readonly string[]) {
    this.argv = argv;
    let over: (code: number) => void;
    this.ended = new Promise((resolve) => (over = resolve));
    const watched: Machine = {
      pipe: (program) => machine.pipe(program),
      run: (program, input) => machine.run(program, input),
      open: (program, size, events) => {
        const exit = (code: number): void => {
          this.isOver = true;
          const told = this.done ? 0 : code;
          events.exit(told);
          over(told);
        };
        return (this.pty = machine.open(program, size, { data: (bytes) => events.data(bytes), exit }));
      },
    };
    this.held = new Held(watched);
  }

  view(size: Size, viewer: Viewer): Promise<View> {
    const start = { directory: null, argv: this.argv, env: {} };
    return this.held.view(ONLY, () => Promise.resolve(start), size, viewer);
  }

  /** Ends a program that waits for nothing any more. */
  finish(): void {
    this.done = true;
    this.stop();
  }

  /** With everything that it has started. */
  stop(): void {
    const { pty } = this;
    if (!pty || this.isOver) return;
    pty.kill();
    setTimeout(() => {
      if (this.isOver) return;
      try {
        process.kill(-pty.pid, 'SIGKILL');
      } catch {
        // it has just ended
      }
    }, PATIENCE_MS).unref();
  }
}
