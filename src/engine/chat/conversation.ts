// The items of a card's conversation, in their places. What agents write stays markdown here: it becomes markup only when
// it goes to the page, so a long conversation costs nothing but the part that is read.
import type { ChatEarlierPart, ChatGroup, ChatItem } from '../../shared/chat.ts';
import { originOf } from './from-agent.ts';
import type { Markup } from './markup.ts';
import { StepGroups } from './step-groups.ts';

/** What goes to the page at once. */
const MOST_ITEMS = 200;
const MOST_CHARACTERS = 3_000_000;

/** Where what an agent says goes. */
export interface Items {
  put(item: ChatItem): unknown;
  edit(id: string, change: (item: ChatItem) => ChatItem): void;
}

export class Conversation implements Items {
  /** By place. A message that moved to the end leaves its old place empty. */
  private readonly places: (ChatItem | null)[] = [];
  private readonly at = new Map<string, number>();
  private readonly groups = new StepGroups();

  get length(): number {
    return this.places.length;
  }

  get(id: string): ChatItem | undefined {
    const place = this.at.get(id);
    return place === undefined ? undefined : (this.places[place] ?? undefined);
  }

  /** Newest first. */
  *backwards(): Iterable<ChatItem> {
    for (let place = this.places.length - 1; place >= 0; place--) {
      const item = this.places[place];
      if (item) yield item;
    }
  }

  /**
   * Adds the item or takes the place of its older record. Answers the ids of all items that have changed with it. An answer that
   * ends without a word is none.
   */
  put(given: ChatItem): readonly string[] {
    if (given.kind === 'text' && !given.streaming && given.source.trim() === '') {
      this.remove(given.id);
      return [given.id];
    }
    const origin = given.kind === 'user' ? originOf(given.text) : undefined;
    const item = origin === undefined ? given : { ...given, origin };
    const place = this.at.get(item.id);
    if (place !== undefined) {
      const { group } = this.places[place]!;
      this.places[place] = { ...item, pos: place, ...(group !== undefined && { group }) };
      return [item.id];
    }
    const pos = this.places.length;
    this.at.set(item.id, pos);
    this.places.push({ ...item, pos });
    const { joined, group } = this.groups.add(item);
    for (const id of joined) {
      const joining = this.at.get(id)!;
      this.places[joining] = { ...this.places[joining]!, group: group! };
    }
    return [...new Set([...joined, item.id])];
  }

  /** Changes an item that is there. */
  edit(id: string, change: (item: ChatItem) => ChatItem): void {
    const item = this.get(id);
    if (item) this.put(change(item));
  }

  remove(id: string): void {
    const place = this.at.get(id);
    if (place === undefined) return;
    this.places[place] = null;
    this.at.delete(id);
  }

  groupOf(id: string, waiting: ReadonlySet<string>): ChatGroup | null {
    return this.groups.describe(id, (member) => this.get(member), waiting);
  }

  /** The items before a place, as many as fit. */
  before(before: number, waiting: ReadonlySet<string>, markup: Markup): ChatEarlierPart {
    const end = Math.min(before, this.places.length);
    let earlier = end;
    const shown: ChatItem[] = [];
    for (let size = 0; earlier > 0 && end - earlier < MOST_ITEMS; earlier--) {
      const item = this.places[earlier - 1];
      if (!item) continue;
      size += sizeOf(item);
      if (size > MOST_CHARACTERS && shown.length > 0) break;
      shown.unshift(dressed(item, markup));
    }
    const items = [...this.parentsOf(shown).map((item) => dressed(item, markup)), ...shown];
    const groups = new Set(shown.flatMap(({ group }) => group ?? []));
    return { before, earlier, items, groups: [...groups].flatMap((id) => this.groupOf(id, waiting) ?? []) };
  }

  /** A subagent's steps need its card, also when that lies further up. */
  private parentsOf(items: readonly ChatItem[]): ChatItem[] {
    const there = new Set(items.map(({ id }) => id));
    const missing = new Set(items.flatMap(({ parent }) => (parent !== undefined && !there.has(parent) ? parent : [])));
    return [...missing].flatMap((id) => this.get(id) ?? []);
  }
}

/** Roughly: only the long texts count. */
function sizeOf(item: ChatItem): number {
  switch (item.kind) {
    case 'user':
      return item.text.length + (item.images ?? []).reduce((sum, { data }) => sum + (data?.length ?? 0), 0);
    case 'text':
      return 3 * item.source.length;
    case 'tool':
      return JSON.stringify(item.tool).length;
    default:
      return 1000;
  }
}

/** Every text of an agent that the page takes for markup passes through here. */
export function dressed(item: ChatItem, markup: Markup): ChatItem {
  const made = (source: string | undefined): string | undefined => (source === undefined ? undefined : markup(source));
  switch (item.kind) {
    case 'text':
    case 'thinking':
      return { ...item, html: markup(item.html) };
    case 'notice':
      return { ...item, ...dress({ html: made(item.html), detailHTML: made(item.detailHTML) }) };
    case 'tool': {
      const { outputHTML, messageHTML, planHTML } = item.tool;
      const own = { outputHTML: made(outputHTML), messageHTML: made(messageHTML), planHTML: made(planHTML) };
      return { ...item, tool: { ...item.tool, ...dress(own) } };
    }
    default:
      return item;
  }
}

const dress = (texts: Readonly<Record<string, string | undefined>>): Record<string, string> =>
  Object.fromEntries(Object.entries(texts).filter((entry): entry is [string, string] => entry[1] !== undefined));
