// What the person writes, on its way to the agent. While the agent works it waits here, since the person may still take it
// back: only what has been handed over is the agent's.
import { randomUUID } from 'node:crypto';
import type { UserItem } from '../../shared/chat.ts';
import type { ChatImage, ChatUnread } from '../../shared/chat-messages.ts';
import { fittingPictures } from './clipped.ts';
import type { Conversation } from './conversation.ts';
import type { PersonMessage } from './driver.ts';
import { isFromOthers } from './from-agent.ts';
import type { PageState } from './page-state.ts';

export interface Hands {
  /** `away`: it does not run yet. */
  agent(): 'away' | 'resting' | 'working';
  give(messages: readonly PersonMessage[]): void;
  interrupt(): void;
  /** All that no agent has begun to read, whenever it changes. */
  keep(unread: readonly ChatUnread[]): void;
}

interface Waiting extends PersonMessage {
  /** The agent's work makes way for it. */
  readonly urgent: boolean;
}

interface Failed extends PersonMessage {
  /** Handed over as the last of a few, of which the agent's record makes one; undefined when no agent has had it. */
  readonly recorded: string | undefined;
  /** How many messages the agent had read before it. */
  readonly place: number;
}

const readIn = (conversation: Conversation): UserItem[] =>
  [...conversation.backwards()].flatMap((item) => (item.kind === 'user' && item.received ? item : []));

type Fate = 'received' | 'queued' | 'dropped' | 'failed' | null;

/** One for the program itself, such as "/clear". It is no order among other words. */
export const isOrder = ({ text, images }: PersonMessage): boolean =>
  images.length === 0 && /^\/[\w:-]+(\s|$)/.test(text);

const unread = ({ text, images }: PersonMessage): ChatUnread => ({ text, images });

const withFate = ({ id, text, images }: UserItem, fate: Fate): UserItem => ({
  ...{ kind: 'user', id, text, ...(images && { images }) },
  streaming: fate === null || fate === 'queued',
  ...(fate && { [fate]: true }),
});

export class Outbox {
  private readonly page: PageState;
  private readonly hands: Hands;
  private waiting: Waiting[] = [];
  /** The agent has them, and has not begun to work on them. */
  private given: readonly PersonMessage[] = [];
  /** With their pictures, which the page may not have. */
  private readonly failed = new Map<string, Failed>();

  constructor(page: PageState, hands: Hands) {
    this.page = page;
    this.hands = hands;
  }

  get isEmpty(): boolean {
    return this.waiting.length === 0;
  }

  add(text: string, images: readonly ChatImage[], now: boolean): void {
    const isWorking = this.hands.agent() === 'working';
    const id = randomUUID();
    this.waiting.push({ id, text, images, urgent: now });
    const shown = fittingPictures(images.map(({ mediaType: type, data }) => ({ type, data })));
    const item: UserItem = { kind: 'user', id, text, ...(shown.length > 0 && { images: shown }) };
    this.page.put(withFate(item, isWorking && !now ? 'queued' : null));
    this.keep();
    if (isWorking && now) this.hands.interrupt();
    this.next();
  }

  /** false when it no longer waits. */
  hurry(id: string): boolean {
    if (!this.waiting.some((message) => message.id === id)) return false;
    this.waiting = this.waiting.map((message) => (message.id === id ? { ...message, urgent: true } : message));
    if (this.hands.agent() === 'working') this.hands.interrupt();
    this.next();
    return true;
  }

  /** false when it has not failed. */
  again(id: string): boolean {
    const message = this.failed.get(id);
    if (!message) return false;
    this.failed.delete(id);
    this.page.remove(id);
    this.add(message.text, message.images, false);
    return true;
  }

  /** Hands over what waits, when the agent rests: all of it at once, so that the last word counts. Orders go alone. */
  next(): void {
    if (this.hands.agent() !== 'resting' || this.waiting.length === 0) return;
    const urgent = this.waiting.filter((message) => message.urgent);
    const ready = urgent.length > 0 ? urgent : this.waiting;
    const order = ready.findIndex(isOrder);
    const now = order < 0 ? ready : ready.slice(0, Math.max(order, 1));
    this.waiting = this.waiting.filter((message) => !now.includes(message));
    const messages = now.map((message) => this.moved(message));
    this.given = [...this.given, ...messages];
    this.hands.give(messages);
  }

  begun(): void {
    if (this.given.length === 0) return;
    this.settle(this.given, 'received');
    this.given = [];
    this.keep();
  }

  /** The person has stopped the agent: nothing goes to it later. Answers what the person had written. */
  drop(): ChatUnread[] {
    const dropped = this.waiting;
    this.settle(dropped, 'dropped');
    this.waiting = [];
    this.keep();
    return dropped.filter(({ text }) => !isFromOthers(text)).map(unread);
  }

  /** The agent has ended before it read what it had. What waits goes to the next one. */
  lose(): void {
    this.miss(this.given, this.given.at(-1)?.id);
    this.given = [];
  }

  /** Nobody will read any of it. Answers what the person had written last of it; null for nothing. */
  fail(): string | null {
    const last = [...this.given, ...this.waiting].findLast(({ text }) => !isFromOthers(text));
    this.lose();
    this.miss(this.waiting);
    this.waiting = [];
    return last?.text ?? null;
  }

  private miss(messages: readonly PersonMessage[], recorded?: string): void {
    this.settle(messages, 'failed');
    const place = readIn(this.page.conversation).length;
    for (const message of messages) this.failed.set(message.id, { ...message, recorded, place });
  }

  /**
   * The agent had read some of it after all, and a lost connection kept its answer back. `hasIds`: in its record messages have
   * the ids that they had here.
   */
  found(conversation: Conversation, hasIds: boolean): void {
    const read = readIn(conversation);
    const isRead = ({ recorded, place, text }: Failed): boolean => {
      if (recorded === undefined) return false;
      return hasIds ? read.some(({ id }) => id === recorded) : read.length > place && read[0]!.text === text;
    };
    for (const message of [...this.failed.values()].filter(isRead)) {
      this.failed.delete(message.id);
      this.page.remove(message.id);
      this.keep();
    }
  }

  private keep(): void {
    this.hands.keep([...this.failed.values(), ...this.given, ...this.waiting].map(unread));
  }

  /** A message that waited stands where the agent reads it. */
  private moved(message: Waiting): PersonMessage {
    const { conversation } = this.page;
    const item = conversation.get(message.id);
    const [last] = conversation.backwards();
    const hasWaited = item?.kind === 'user' && (item.queued || (message.urgent && item !== last));
    if (!hasWaited) return message;
    const id = randomUUID();
    this.page.remove(message.id);
    this.page.put({ ...withFate(item, null), id });
    return { ...message, id };
  }

  private settle(messages: readonly PersonMessage[], fate: Fate): void {
    for (const { id } of messages) this.page.edit(id, (item) => (item.kind === 'user' ? withFate(item, fate) : item));
  }
}
