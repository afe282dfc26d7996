// A program on a server, in the form of one that this computer has started.
import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { PassThrough } from 'node:stream';
import { finished } from 'node:stream/promises';
import type { Channel } from 'ssh2';
import type { PtyEvents, Terminal } from '../terminals/pty.ts';
import type { Size } from '../terminals/session.ts';

/** As ssh ends when its connection has broken. */
const LOST = 255;
/** As shells tell of a signal. */
const ENDED_BY_SIGNAL = 128;

export class ChannelProcess extends EventEmitter {
  readonly stdin = new PassThrough();
  readonly stdout = new PassThrough();
  readonly stderr = new PassThrough();
  readonly signalCode = null;
  exitCode: number | null = null;
  private readonly channel: Promise<Channel | null>;

  constructor(opening: Promise<Channel>) {
    super();
    this.channel = opening.catch((error: Error) => {
      this.stderr.write(`${error.message}\n`);
      return null;
    });
    void this.follow();
  }

  /** For those who take any program. */
  get asChild(): ChildProcessWithoutNullStreams {
    return this as unknown as ChildProcessWithoutNullStreams;
  }

  kill(): boolean {
    void this.channel.then((channel) => channel?.close());
    return true;
  }

  resize({ cols, rows }: Size): void {
    void this.channel.then((channel) => channel?.setWindow(rows, cols, 0, 0));
  }

  private async follow(): Promise<void> {
    const { stderr, stdin, stdout } = this;
    const read = [stdout, stderr].map((stream) => finished(stream, { writable: false }).catch(() => {}));
    const channel = await this.channel;
    let code = LOST;
    if (channel) {
      channel.on('error', () => {}); // its end tells as much
      stdin.on('error', () => {}).pipe(channel);
      channel.pipe(stdout, { end: false });
      channel.stderr.pipe(stderr, { end: false });
      // the program may have ended before anybody could hear of it; this comes when everything has been read
      code = await new Promise((resolve) =>
        channel.once('close', (given: number | null = LOST) => resolve(given ?? ENDED_BY_SIGNAL)),
      );
    }
    this.exitCode = code;
    this.emit('exit', code, null);
    stdout.end();
    stderr.end();
    await Promise.all(read);
    this.emit('close', code, null);
  }
}

/** One that has a terminal there. */
export class ChannelTerminal implements Terminal {
  readonly pid = 0;
  private readonly program: ChannelProcess;

  constructor(program: ChannelProcess, events: PtyEvents) {
    this.program = program;
    program.stdout.on('data', (bytes: Buffer) => events.data(bytes));
    program.stderr.on('data', (bytes: Buffer) => events.data(bytes));
    program.on('close', (code: number) => events.exit(code));
  }

  write(bytes: Uint8Array): void {
    this.program.stdin.write(Buffer.from(bytes));
  }

  resize(size: Size): void {
    this.program.resize(size);
  }

  pause(): void {
    this.program.stdout.pause();
  }

  resume(): void {
    this.program.stdout.resume();
  }

  kill(): void {
    this.program.kill();
  }
}
