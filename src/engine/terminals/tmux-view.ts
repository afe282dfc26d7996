import { report } from '../../shared/report.ts';
import { FloodGate } from './flood-gate.ts';
import type { Machine } from './machine.ts';
import type { Pty } from './pty.ts';
import type { Exit, Size, View, Viewer } from './session.ts';

/** With this a client begins to leave: an empty screen and a line for its shell would follow. */
const LEAVING = '\x1b[?1l\x1b>\x1b[H\x1b[2J';

/** A tmux client in a terminal of ours: what it draws is what the viewer gets. */
export class TmuxView implements View {
  private readonly viewer: Viewer;
  private readonly ending: () => Promise<Exit>;
  private client: Pty | null = null;
  private gate: FloodGate | null = null;
  private leaving = false;
  private closed = false;

  /** `ending` finds out why the client has ended. */
  constructor(viewer: Viewer, ending: () => Promise<Exit>) {
    this.viewer = viewer;
    this.ending = ending;
  }

  open(machine: Machine, argv: readonly string[], size: Size): void {
    this.client = machine.open(argv, size, {
      data: (bytes) => this.output(bytes),
      exit: () => this.finish(),
    });
    if (machine.connected === undefined) this.gate = new FloodGate(this.client); // its signal reaches no tmux elsewhere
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
    if (this.gate) this.gate.hold(true);
    else this.client?.pause();
  }

  resume(): void {
    if (this.gate) this.gate.hold(false);
    else this.client?.resume();
  }

  close(): void {
    this.closed = true;
    this.gate?.close();
    this.client?.kill();
  }

  private output(bytes: Uint8Array): void {
    if (this.leaving) return;
    const end = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).indexOf(LEAVING);
    this.leaving = end >= 0;
    this.viewer.data(this.leaving ? bytes.subarray(0, end) : bytes);
    this.gate?.output(bytes.length);
  }
}
