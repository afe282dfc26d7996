import { report } from '../../shared/report.ts';
import { FloodGate } from './flood-gate.ts';
import type { Machine } from './machine.ts';
import type { Terminal } from './pty.ts';
import type { Exit, Size, View, Viewer } from './session.ts';

/** With this a client begins to leave: an empty screen and a line for its shell would follow. */
const LEAVING = '\x1b[?1l\x1b>\x1b[H\x1b[2J';

/**
 * tmux begins by asking what the terminal is; newer versions ask two things. Ours tells it nothing new, and an answer that
 * comes seconds later, from a busy window, would be typed into the program.
 */
const QUESTIONS = ['\x1b[c\x1b[>c', '\x1b[>c'];

/** A tmux client in a terminal of ours: what it draws is what the viewer gets. */
export class TmuxView implements View {
  private readonly viewer: Viewer;
  private readonly ending: () => Promise<Exit>;
  private client: Terminal | null = null;
  private gate: FloodGate | null = null;
  private leaving = false;
  private asked = false;
  /** Typed before the client has drawn: until then its terminal would take a Ctrl+C for the client's own end. */
  private early: Uint8Array[] | null = [];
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
    if (this.early) return void this.early.push(bytes);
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
    const { early } = this;
    this.early = null;
    for (const typed of early ?? []) this.write(typed);
    if (this.leaving) return;
    const drawn = this.withoutQuestions(Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length));
    const end = drawn.indexOf(LEAVING);
    this.leaving = end >= 0;
    this.viewer.data(this.leaving ? drawn.subarray(0, end) : drawn);
    this.gate?.output(bytes.length);
  }

  /** Only the first ones are tmux's own; a program may ask the same later, through tmux. */
  private withoutQuestions(bytes: Buffer): Buffer {
    const question = this.asked ? undefined : QUESTIONS.find((one) => bytes.includes(one));
    if (question === undefined) return bytes;
    this.asked = true;
    const at = bytes.indexOf(question);
    return Buffer.concat([bytes.subarray(0, at), bytes.subarray(at + question.length)]);
  }
}
