// A note's text between its editor and the workspace's store. What is typed is sent while the person types on, since the
// window may end at any moment. What arrives from elsewhere, from an agent for instance, joins what the person is typing, and
// never takes its place.
import { joined } from '../../shared/text-changes.ts';

/** After the first key that has not been sent. */
export const SEND_MS = 300;
/** The whole text is sent: a long one is not sent so often, but never later than this. */
const LONGEST_MS = 3000;
const LETTERS_PER_MS = 100;

export interface NoteTextHost {
  /** As the editor holds it. */
  read(): string;
  write(text: string): void;
  /** Runs at once, or as soon as no letter is half typed. */
  whenWhole(run: () => void): void;
  /** `on`: what it was made from. False: it was refused, and is not kept anywhere else. */
  send(text: string, on: string): Promise<boolean>;
  /** The note was changed elsewhere while the person types in it. */
  notice(on: boolean): void;
}

export class NoteText {
  private readonly host: NoteTextHost;
  private stored: string;
  /** What the editor was last given, or gave. */
  private known: string;
  /** The last of those that the engine has. */
  private shared: string;
  private unsent = false;
  /** What came from elsewhere has joined what is not sent yet. */
  private mixed = false;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private sending: Promise<void> = Promise.resolve();
  private underWay = 0;

  constructor(text: string, host: NoteTextHost) {
    this.stored = this.known = this.shared = text;
    this.host = host;
  }

  /** The person changed the text. */
  typed(): void {
    this.unsent = true;
    const wait = Math.min(Math.max(SEND_MS, this.known.length / LETTERS_PER_MS), LONGEST_MS);
    this.timer ??= setTimeout(() => this.host.whenWhole(() => void this.flush()), wait);
  }

  /** Sends what was typed. It ends when everything sent so far has been answered. */
  flush(): Promise<void> {
    clearTimeout(this.timer);
    this.timer = undefined;
    if (this.unsent) {
      this.settle(); // what came while a letter was half typed
      this.unsent = false;
      const on = this.known;
      this.known = this.host.read();
      this.underWay++;
      this.sending = Promise.all([this.sending, this.send(this.known, on)]).then(() => {});
    }
    return this.sending;
  }

  private async send(text: string, on: string): Promise<void> {
    const taken = await this.host.send(text, on);
    this.underWay--;
    if (taken) this.shared = text;
    else if (this.known === text) {
      this.known = this.shared;
      this.unsent = true; // it goes with the next key, or when the person leaves the note
    }
    this.host.whenWhole(() => this.settle());
  }

  /** The store shows this text now: an echo of what was sent, or a change from elsewhere. */
  arrived(text: string): void {
    if (text === this.stored) return;
    this.stored = text;
    this.host.whenWhole(() => this.settle());
  }

  private settle(): void {
    const { host, stored } = this;
    const shown = host.read();
    if (stored === shown) {
      this.known = stored;
      if (this.underWay === 0) this.shared = stored; // else it may only be on its way
      this.mixed = false;
    }
    if (stored !== this.known && this.underWay === 0) {
      const text = this.unsent ? joined(this.known, shown, stored) : stored;
      this.known = this.shared = stored;
      this.mixed = this.unsent;
      host.write(text);
    }
    host.notice(this.mixed || stored !== this.known);
  }
}
