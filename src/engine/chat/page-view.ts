// The page of a card's chat, which comes and goes:
//
//   away ── come ──▶ coming ── something to see ──▶ shown ── go ──▶ away
import { setTimeout as pause } from 'node:timers/promises';
import type { ChatConnection, ChatFn } from '../../shared/chat.ts';
import type { ChatImage, ChatUnread } from '../../shared/chat-messages.ts';
import type { PageState } from './page-state.ts';

export interface ViewHost {
  /** Calls a function of the card's page. */
  call(fn: ChatFn, arg: unknown): void;
  connection(): ChatConnection;
  /** What the person had begun to write. */
  draft(): string;
  /** Those that were to go with it. */
  pictures(): readonly ChatImage[];
  /** What they had sent to an agent that never read it. */
  lost(): readonly ChatUnread[];
}

/** A page that opens on nothing and then jumps looks broken; one that shows nothing for long, too. */
const FIRST_LOOK_MS = 400;

export class PageView {
  private state: 'away' | 'coming' | 'shown' = 'away';
  switchPending = false;
  private readonly page: PageState;
  private readonly host: ViewHost;
  /** The view that is being shown: a newer one takes its place. */
  private view = 0;
  private readonly returned: ChatUnread[] = [];
  private readonly readers: (() => void)[] = [];

  constructor(page: PageState, host: ViewHost) {
    this.page = page;
    this.host = host;
  }

  get isThere(): boolean {
    return this.state !== 'away';
  }

  /** `isRead`: there is something to see already. */
  come(isRead: boolean): void {
    this.go();
    this.state = 'coming';
    const { view } = this;
    const draft = this.host.draft(); // whoever writes before the page shows it begins another one
    const read = isRead ? null : new Promise<void>((resolve) => this.readers.push(resolve));
    // the answer to the window's question goes first
    void Promise.race([read, pause(FIRST_LOOK_MS, null, { ref: false })]).then(() =>
      setImmediate(() => view === this.view && this.show(draft)),
    );
  }

  go(): void {
    this.view++;
    this.state = 'away';
    this.page.hide();
  }

  /** There is something to see, or there will not be. */
  looked(): void {
    for (const tell of this.readers.splice(0)) tell();
  }

  call(fn: ChatFn, arg: unknown): void {
    if (this.state === 'shown') this.host.call(fn, arg);
  }

  /** What nobody has read stands in the message box again, as soon as there is one. */
  giveBack(messages: readonly ChatUnread[]): void {
    if (this.state !== 'shown') {
      this.returned.push(...messages);
      return;
    }
    for (const message of messages.toReversed()) this.call('giveBack', message); // each comes before the others
  }

  holdSwitch(held: boolean): void {
    if (this.switchPending === held) return;
    this.switchPending = held;
    this.call('switchPending', held);
  }

  private show(draft: string): void {
    this.state = 'shown';
    this.page.show((fn, payload) => this.call(fn, payload));
    this.call('connection', this.host.connection());
    this.call('switchPending', this.switchPending); // the page may still show the wish of an engine that has ended
    if (draft) this.call('draft', draft);
    const pictures = this.host.pictures();
    if (pictures.length > 0) this.call('pictures', pictures);
    this.giveBack([...this.host.lost(), ...this.returned.splice(0)]);
  }
}
