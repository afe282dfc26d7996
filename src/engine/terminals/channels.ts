// The terminals that the client has open, each as a numbered channel of the connection.
//
// The first bytes of a turn of the event loop leave at once, so a key's echo waits for nothing; what follows in the same
// turn is joined into frames of some size, which is what a flood needs. What is under way stays small: a full socket, like
// the client's own pause, stops the session's output at its source.
import { report } from '../../shared/report.ts';
import type { Exit, Size, View, Viewer } from './session.ts';
import { Unsent } from './unsent.ts';

export interface Connection {
  /** Answers false when no more should be sent until `drained` has resolved. */
  sendTerminal(channel: number, pieces: readonly Uint8Array[]): boolean;
  drained(): Promise<void>;
  send(event: string, payload: unknown): void;
}

const FRAME_SIZE = 64 * 1024;

/** A client that pauses mostly goes on within milliseconds. It then gets at once what was printed meanwhile, up to so much. */
const AHEAD = 128 * 1024;

export class Channels {
  private readonly connection: Connection;
  private readonly open = new Map<number, Channel>();
  /** Never used twice, so that nothing late can hit another terminal. */
  private last = 0;
  private clients = 0;

  constructor(connection: Connection) {
    this.connection = connection;
  }

  /** Gives the session's view a channel. Its output begins after the answer that names the channel. */
  async add(view: (viewer: Viewer) => Promise<View>): Promise<Channel> {
    const client = this.clients;
    const id = ++this.last;
    const channel = new Channel(id, this.connection, () => this.open.delete(id));
    this.open.set(id, channel);
    try {
      channel.connect(await view(channel));
    } catch (error) {
      this.open.delete(id);
      throw error;
    }
    if (client !== this.clients) channel.close();
    return channel;
  }

  get(id: number): Channel | undefined {
    return this.open.get(id);
  }

  /** Whether anything has been printed or typed since this was last asked. */
  takeStir(): boolean {
    return [...this.open.values()].filter((channel) => channel.takeStir()).length > 0;
  }

  closeAll(): void {
    this.clients++;
    for (const channel of [...this.open.values()]) channel.close();
  }
}

export class Channel implements Viewer {
  readonly id: number;
  /** When the person last typed in it, by the clock of `performance.now`. */
  typedAt = -Infinity;
  /** It outlasts the channel: the person may look away and come back. */
  unsent = new Unsent();
  private stirred = true;
  private readonly connection: Connection;
  private readonly gone: () => void;
  private view: View | null = null;
  private answered = false;
  private pausedByClient = false;
  private full = false;
  private closed = false;
  private end: Exit | null = null;
  private pieces: Uint8Array[] = [];
  private size = 0;
  private turn = false;
  private resting = false;

  constructor(id: number, connection: Connection, gone: () => void) {
    this.id = id;
    this.connection = connection;
    this.gone = gone;
  }

  connect(view: View): void {
    this.view = view;
    if (this.closed) return view.close();
    setImmediate(() => {
      this.answered = true;
      this.flush();
    });
  }

  data(bytes: Uint8Array): void {
    if (this.closed) return;
    this.stirred = true;
    this.pieces.push(bytes);
    this.size += bytes.length;
    if (this.held) return this.rest();
    if (this.turn && this.size < FRAME_SIZE) return;
    this.flush();
    if (this.turn) return;
    this.turn = true;
    setImmediate(() => {
      this.turn = false;
      this.flush();
    });
  }

  exit(exit: Exit): void {
    this.end ??= exit;
    this.flush();
  }

  input(bytes: Uint8Array): void {
    this.stirred = true;
    this.typedAt = performance.now();
    this.unsent.take(bytes);
    this.view?.write(bytes);
  }

  takeStir(): boolean {
    const { stirred } = this;
    this.stirred = false;
    return stirred;
  }

  resize(size: Size): void {
    this.view?.resize(size);
  }

  flow(resume: boolean): void {
    if (this.pausedByClient !== resume) return;
    this.change(() => (this.pausedByClient = !resume));
  }

  /** Lets the session go; the client hears nothing more of it. */
  close(): void {
    if (this.closed) return;
    this.closed = true;
    this.pieces = [];
    this.gone();
    this.view?.close();
  }

  private get held(): boolean {
    return this.pausedByClient || this.full;
  }

  private change(set: () => void): void {
    const before = this.held;
    set();
    if (this.closed || this.held === before) return;
    if (!this.held) this.flush();
    this.rest();
  }

  private rest(): void {
    const resting = this.held && this.size >= AHEAD;
    if (resting === this.resting) return;
    this.resting = resting;
    if (resting) this.view?.pause();
    else this.view?.resume();
  }

  private flush(): void {
    if (this.closed || !this.answered || this.held) return;
    if (this.size > 0) {
      const { pieces } = this;
      this.pieces = [];
      this.size = 0;
      if (!this.connection.sendTerminal(this.id, pieces)) this.waitForSocket();
    }
    if (!this.end) return;
    this.connection.send('terminal.exit', { channel: this.id, ...this.end });
    this.close();
  }

  private waitForSocket(): void {
    this.change(() => (this.full = true));
    this.connection.drained().then(() => this.change(() => (this.full = false)), report);
  }
}
