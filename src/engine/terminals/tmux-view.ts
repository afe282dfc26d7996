import { report } from '../../shared/report.ts';
import { FloodGate } from './flood-gate.ts';
import type { Machine } from './machine.ts';
import type { Pty } from './pty.ts';
import type { Exit, Size, View, Viewer } from './session.ts';

/** A tmux client in a terminal of ours: what it draws is what the viewer gets. */
export class TmuxView implements View {
  private readonly viewer: Viewer;
  private readonly ending: () => Promise<Exit>;
  private client: Pty | null = null;
  private gate: FloodGate | null = null;
  private closed = false;

  /** `ending` finds out why the client has ended. */
  constructor(viewer: Viewer, ending: () => Promise<Exit>) {
    this.viewer = viewer;
    this.ending = ending;
  }

  open(machine: Machine, argv: readonly string[], size: Size): void {
    this.client = machine.open(argv, size, {
      data: (bytes) => {
        this.viewer.data(bytes);
        this.gate?.output(bytes.length);
      },
      exit: () => this.finish(),
    });
    this.gate = new FloodGate(this.client);
  }

  finish(): void {
    this.gate?.close();
    if (this.closed) return;
    this.ending().then(
      (exit) => this.viewer.exit(exit),
      (error: unknown) => {
        report(error);
        this.viewer.exit({ code: null, reason: 'closed' });
      },
    );
  }

  write(bytes: Uint8Array): void {
    this.client?.write(bytes);
    this.gate?.typed();
  }

  resize(size: Size): void {
    this.client?.resize(size);
  }

  pause(): void {
    this.gate?.hold(true);
  }

  resume(): void {
    this.gate?.hold(false);
  }

  close(): void {
    this.closed = true;
    this.gate?.close();
    this.client?.kill();
  }
}
