// All that a card's chat page shows. Changes are gathered for a moment and go out together; without a page they only count.
import type {
  ChatAside,
  ChatEarlierPart,
  ChatInfo,
  ChatItem,
  ChatPayload,
  ChatRequest,
  ChatStatus,
} from '../../shared/chat.ts';
import { Conversation, dressed } from './conversation.ts';
import type { Markup } from './markup.ts';

const SOON_MS = 40;
/** A text that is being written is made anew each time: the longer it is, the less often. */
const MS_PER_CHARACTER = 1 / 100;
const LONGEST_WAIT_MS = 1000;

/** A text without an end. */
const MOST_TEXT = 400_000;

/** Calls one of these functions of the page. */
export type ToPage = (fn: 'reset' | 'update', payload: ChatPayload) => void;

type Record = 'info' | 'status' | 'requests' | 'aside';

const hasPictures = (item: ChatItem): boolean => item.kind === 'user' && item.images !== undefined;

export class PageState {
  conversation = new Conversation();
  info: ChatInfo = {};
  status: ChatStatus = { busy: false };
  requests: readonly ChatRequest[] = [];
  aside: ChatAside | null = null;
  /** Commands of the person of which the agent has not heard: they stand nowhere else. */
  readonly unheard = new Set<string>();
  /** The last turn was cut off with its agent; shown when the conversation is read. */
  cutOff = false;

  private readonly markup: Markup;
  private readonly asked: () => void;
  private page: ToPage | null = null;
  private readonly changed = {
    items: new Set<string>(),
    groups: new Set<string>(),
    removed: new Set<string>(),
    records: new Set<Record>(),
  };
  private timer: NodeJS.Timeout | undefined;
  private due = 0;

  /** `asked` is called when the agent asks something or leaves something running, and when it no longer does. */
  constructor(markup: Markup, asked: () => void) {
    this.markup = markup;
    this.asked = asked;
  }

  /** Sends everything first. */
  show(page: ToPage): void {
    this.page = page;
    this.reset();
  }

  reset(): void {
    this.drop();
    const { info, status, requests, aside } = this;
    const { earlier, items, groups } = this.before(this.conversation.length);
    this.page?.('reset', { earlier, items, groups, info, status, requests, aside });
  }

  /** Takes a conversation as its agent keeps it. What the person has written meanwhile stays below it. */
  replace(conversation: Conversation): void {
    const { unread } = this;
    this.conversation = conversation;
    const last = [...conversation.backwards()].find(({ parent }) => parent === undefined);
    // an agent that was left behind may have come to its end by itself
    if (this.cutOff && last && last.kind !== 'text') {
      conversation.put({ kind: 'result', id: `${last.id}:cut`, stats: { isError: true, subtype: 'agent_ended' } });
    }
    if (last) this.cutOff = false;
    this.settle(true);
    for (const item of unread) this.put(item);
    this.reset();
  }

  hide(): void {
    this.page = null;
    this.drop();
  }

  /** The card takes another conversation. What its agent has not heard from the person comes along. */
  forget(): void {
    const { contextUsed: _, contextParts: __, sessionID: ___, ...info } = this.info;
    const { unread } = this;
    this.conversation = new Conversation();
    for (const item of unread) this.conversation.put(item);
    this.info = info;
    this.status = { busy: false };
    this.requests = [];
    this.aside = null;
  }

  /** Nothing has been said yet, whatever the person has written. */
  get isEmpty(): boolean {
    for (const item of this.conversation.backwards()) if (!this.isUnread(item)) return false;
    return true;
  }

  /** The items before a place. */
  before(place: number): ChatEarlierPart {
    return this.conversation.before(place, this.waiting, this.markup);
  }

  put(item: ChatItem): void {
    for (const id of this.conversation.put(item)) this.touch(id);
    const group = this.conversation.get(item.id)?.group;
    if (group !== undefined) this.changed.groups.add(group);
    this.soon(item.kind === 'text' && item.streaming ? item.source.length : 0);
  }

  /** Changes an item that is there. */
  edit(id: string, change: (item: ChatItem) => ChatItem): void {
    const item = this.conversation.get(id);
    if (item) this.put(change(item));
  }

  /** More of a text that is being written. */
  write(id: string, more: string): void {
    this.edit(id, (item) => {
      if (item.kind !== 'text' && item.kind !== 'thinking') return item;
      if (item.html.length > MOST_TEXT) return item;
      const html = item.html + more;
      return item.kind === 'text' ? { ...item, html, source: html, text: html } : { ...item, html };
    });
  }

  /**
   * A turn has ended, or with `all` the agent itself: what was cut off tells no end of its own. Subagents may go on after the
   * turn that began them.
   */
  settle(all = false): void {
    const behind = new Set((this.status.background ?? []).map(({ toolUseID }) => toolUseID));
    const goesOn = ({ id, parent }: ChatItem): boolean =>
      behind.has(id) || (parent !== undefined && behind.has(parent));
    let ends = 0;
    for (const item of this.conversation.backwards()) {
      if (item.kind === 'result' && !all && ++ends > 1) return; // the turns before were settled too
      if (!all && goesOn(item)) continue;
      if ((item.kind === 'text' || item.kind === 'thinking') && item.streaming) this.put({ ...item, streaming: false });
      if (item.kind !== 'tool' || item.tool.status !== 'running' || item.tool.name === 'UserShell') continue;
      this.put({ ...item, tool: { ...item.tool, status: 'error' } });
    }
  }

  remove(id: string): void {
    this.conversation.remove(id);
    this.touch(id);
    this.soon();
  }

  /** `asked`: the page waits for an answer, also when nothing has changed. */
  tell(info: Partial<ChatInfo>, asked = false): void {
    const after = { ...this.info, ...info };
    if (!asked && JSON.stringify(after) === JSON.stringify(this.info)) return;
    this.info = after;
    this.touchRecord('info');
  }

  /** Goes out even when it says the same: it is a sign of life. */
  report(status: Partial<ChatStatus>): void {
    this.status = { ...this.status, ...status };
    this.touchRecord('status');
    if (status.background || status.activity) this.asked();
  }

  ask(requests: readonly ChatRequest[]): void {
    const before = this.waiting;
    this.requests = requests;
    const now = this.waiting;
    for (const id of [...before, ...now]) {
      const group = before.has(id) === now.has(id) ? undefined : this.conversation.get(id)?.group;
      if (group !== undefined) this.changed.groups.add(group);
    }
    this.touchRecord('requests');
    this.asked();
  }

  answerAside(aside: ChatAside | null): void {
    this.aside = aside && { ...aside, ...(aside.html !== undefined && { html: this.markup(aside.html) }) };
    this.touchRecord('aside');
  }

  /** Sends what has changed now. */
  flush(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    const { items, groups, removed, records } = this.changed;
    if (!this.page || items.size + groups.size + removed.size + records.size === 0) return;
    const shown = this.changedItems();
    const plain = shown.filter((item) => !hasPictures(item));
    const payload: ChatPayload = {
      ...(records.has('info') && { info: this.info }),
      ...(records.has('status') && { status: this.status }),
      ...(records.has('requests') && { requests: this.requests }),
      ...(records.has('aside') && { aside: this.aside }),
      ...(removed.size > 0 && { removed: [...removed] }),
      ...(groups.size > 0 && {
        groups: [...groups].flatMap((id) => this.conversation.groupOf(id, this.waiting) ?? []),
      }),
      ...(plain.length > 0 && { items: plain }),
    };
    this.drop();
    if (Object.keys(payload).length > 0) this.page('update', payload);
    // a frame holds those of a few messages only
    for (const item of shown.filter(hasPictures)) this.page('update', { items: [item] });
  }

  private changedItems(): ChatItem[] {
    const items = [...this.changed.items].flatMap((id) => this.conversation.get(id) ?? []);
    return items.toSorted((one, other) => one.pos! - other.pos!).map((item) => dressed(item, this.markup));
  }

  /** With what the person kept from the agent just now: it is told as long as nothing else has been said. */
  private get unread(): ChatItem[] {
    let isLast = true;
    const items = [...this.conversation.backwards()].filter((item) => {
      const isUnread = this.isUnread(item);
      isLast &&= isUnread || (item.kind === 'user' && !item.received);
      return isLast || isUnread;
    });
    return items.toReversed();
  }

  private isUnread(item: ChatItem): boolean {
    return (item.kind === 'user' && !item.received && !item.dropped) || this.unheard.has(item.id);
  }

  private get waiting(): ReadonlySet<string> {
    return new Set(this.requests.flatMap(({ toolUseID }) => toolUseID ?? []));
  }

  private touch(id: string): void {
    const { items, removed } = this.changed;
    const [now, before] = this.conversation.get(id) ? [items, removed] : [removed, items];
    now.add(id);
    before.delete(id);
  }

  private touchRecord(name: Record): void {
    this.changed.records.add(name);
    this.soon();
  }

  private soon(length = 0): void {
    if (!this.page) return this.drop();
    const at = performance.now() + Math.min(SOON_MS + length * MS_PER_CHARACTER, LONGEST_WAIT_MS);
    if (this.timer && this.due <= at) return;
    clearTimeout(this.timer);
    this.due = at;
    this.timer = setTimeout(() => this.flush(), at - performance.now());
  }

  private drop(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    for (const set of Object.values(this.changed)) set.clear();
  }
}
