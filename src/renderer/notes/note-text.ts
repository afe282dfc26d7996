// A note's text between its editor and the workspace's store. What is typed is sent soon after the last key; what arrives
// from elsewhere never takes the place of something typed, nor of the text that somebody is in.

/** After the last key. */
export const SEND_MS = 400;
/** Who types without a pause is not kept waiting for one. */
const LONGEST_MS = 3000;

export interface NoteTextHost {
  /** As the editor holds it. */
  read(): string;
  write(text: string): void;
  hasKeyboard(): boolean;
  /** False: it was refused, and is not kept anywhere else. */
  send(text: string): Promise<boolean>;
  /** The note was changed elsewhere while somebody is in it. */
  notice(on: boolean): void;
}

export class NoteText {
  private readonly host: NoteTextHost;
  private stored: string;
  /** What the editor was last given, or gave. */
  private known: string;
  private unsent = false;
  private since = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private sending: Promise<void> = Promise.resolve();
  private underWay = 0;

  constructor(text: string, host: NoteTextHost) {
    this.stored = this.known = text;
    this.host = host;
  }

  /** The person changed the text. */
  typed(): void {
    const now = performance.now();
    if (!this.unsent) this.since = now;
    this.unsent = true;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.flush(), Math.min(SEND_MS, this.since + LONGEST_MS - now));
  }

  /** Sends what was typed. It ends when everything sent so far has been answered. */
  flush(): Promise<void> {
    clearTimeout(this.timer);
    if (this.unsent) {
      this.unsent = false;
      this.known = this.host.read();
      this.underWay++;
      this.sending = Promise.all([this.sending, this.send(this.known)]).then(() => {});
    }
    return this.sending;
  }

  private async send(text: string): Promise<void> {
    const taken = await this.host.send(text);
    this.underWay--;
    if (!taken && this.known === text) {
      this.known = this.stored;
      this.unsent = true; // it goes with the next key, or when the person leaves the note
    }
    this.settle();
  }

  /** The store shows this text now: an echo of what was sent, or a change from elsewhere. */
  arrived(text: string): void {
    if (text === this.stored) return;
    this.stored = text;
    this.settle();
  }

  /** The keyboard has left the note. */
  left(): void {
    void this.flush();
    this.settle();
  }

  private settle(): void {
    const { host, stored } = this;
    if (stored === host.read()) this.known = stored;
    const foreign = stored !== this.known;
    const busy = this.unsent || this.underWay > 0 || host.hasKeyboard();
    if (foreign && !busy) {
      this.known = stored;
      host.write(stored);
    }
    host.notice(foreign && busy);
  }
}
