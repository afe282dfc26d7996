/*
 * Keeps each card's draft, attached pictures, choices and unread messages in SQLite. Drafts gather
 * in memory and are written together after a pause, unread messages go through `LateWrites`, and
 * pictures and choices are written at once. Unread messages have two places in their row:
 * `messages` while a chat runs, and `lost` once it has ended, from where they are handed out a
 * single time.
 */
import type { Database } from 'better-sqlite3';
import type { ChatImage, ChatUnread } from '../../shared/chat-messages.ts';
import type { Choices } from '../agents/choices.ts';
import { LateWrites } from '../late-writes.ts';

const SCHEMA = `
  create table if not exists card_chats (
    card text primary key,
    -- what the person has written and not sent
    draft text not null default '',
    choices text not null default '{}'
  ) without rowid;
  create table if not exists card_sent (
    card text primary key,
    -- what the person has sent and no agent has begun to read, as a list
    messages text not null,
    -- the same of a chat that has ended: it goes back into the message box
    lost text not null default '[]'
  );
  create table if not exists card_pictures (
    card text primary key,
    -- what is attached to the draft, as a list
    images text not null
  );
`;

/** A draft comes with every key. */
const LATER_MS = 1000;

/** What a card's chat keeps across ends of this program, beside the conversation that its agent keeps. */
export class KeptChats {
  private readonly db: Database;
  /**
   * Drafts not yet written, by card. They are newer than the table's.
   */
  private readonly drafts = new Map<string, string>();
  private readonly late = new LateWrites();
  private timer: NodeJS.Timeout | undefined;

  constructor(db: Database) {
    this.db = db;
    db.exec(SCHEMA);
    this.lose();
  }

  /** Forgets cards that are neither on a canvas nor closed. */
  clean(): void {
    for (const table of ['card_chats', 'card_sent', 'card_pictures']) {
      this.db.exec(`delete from ${table} where card not in (select id from nodes union select node from closed_cards)`);
    }
  }

  draft(card: string): string {
    const read = this.db.prepare('select draft from card_chats where card = ?').pluck();
    // The waiting draft wins even when it is empty, so a text that the person has just deleted
    // does not come back from the table.
    return this.drafts.get(card) ?? (read.get(card) as string | undefined) ?? '';
  }

  keepDraft(card: string, draft: string): void {
    this.drafts.set(card, draft);
    // Later keys do not push the write back: with steady typing it still comes about a second
    // after the first of them.
    this.timer ??= setTimeout(() => this.write(), LATER_MS);
  }

  pictures(card: string): ChatImage[] {
    const kept = this.db.prepare('select images from card_pictures where card = ?').pluck().get(card);
    return kept === undefined ? [] : (JSON.parse(kept as string) as ChatImage[]);
  }

  keepPictures(card: string, images: readonly ChatImage[]): void {
    // No row stands for no pictures.
    if (images.length === 0) this.db.prepare('delete from card_pictures where card = ?').run(card);
    else this.db.prepare('insert or replace into card_pictures values (?, ?)').run(card, JSON.stringify(images));
  }

  keepUnread(card: string, messages: readonly ChatUnread[]): void {
    // An `insert or replace` would set `lost` back to its default and drop what is still to be
    // told.
    const put = this.db.prepare(
      'insert into card_sent (card, messages) values (?, ?) on conflict do update set messages = excluded.messages',
    );
    // The list is turned into JSON only when the write runs, so it must not be altered after it
    // was handed over.
    this.late.put(`unread ${card}`, () => {
      put.run(card, JSON.stringify(messages));
      this.forgetRead();
    });
  }

  /** What nobody had read when the card's chat last ended. It is told once. */
  takeLost(card: string): ChatUnread[] {
    const lost = this.db.prepare('select lost from card_sent where card = ?').pluck().get(card);
    if (lost === undefined || lost === '[]') return [];
    // Emptied before it is answered, so a second call gets an empty list.
    this.db.prepare("update card_sent set lost = '[]' where card = ?").run(card);
    this.forgetRead();
    return JSON.parse(lost as string) as ChatUnread[];
  }

  private forgetRead(): void {
    // A row goes only when both lists are empty: one without unread messages may still hold lost
    // ones.
    this.db.exec("delete from card_sent where messages = '[]' and lost = '[]'");
  }

  choices(card: string): Choices {
    const kept = this.db.prepare('select choices from card_chats where card = ?').pluck().get(card);
    return kept === undefined ? {} : (JSON.parse(kept as string) as Choices);
  }

  choose(card: string, choices: Choices): void {
    // New choices are laid over the kept ones, and `modeAt` moves only when a mode is among them:
    // another choice alone leaves the mode and its time as they were. The draft in the same row is
    // not touched.
    this.db
      .prepare(
        'insert into card_chats (card, choices) values (?, ?) on conflict do update set choices = excluded.choices',
      )
      .run(card, JSON.stringify({ ...this.choices(card), ...choices, ...(choices.mode && { modeAt: Date.now() }) }));
  }

  /** The chat that had taken them is no more; without a name all of them, since this program has begun anew. */
  lose(one: string | null = null): void {
    // Without a name `ifnull` compares `card` with itself, which matches every row.
    const left = this.db
      .prepare("select card, messages, lost from card_sent where messages <> '[]' and card = ifnull(?, card)")
      .all(one);
    const put = this.db.prepare("update card_sent set messages = '[]', lost = ? where card = ?");
    for (const { card, messages, lost } of left as { card: string; messages: string; lost: string }[]) {
      // Older ones stay in front: `lost` [a] and `messages` [b] become `lost` [a, b]. `messages`
      // is emptied in the same update, so losing a card twice adds nothing twice.
      const all = [...(JSON.parse(lost) as ChatUnread[]), ...(JSON.parse(messages) as ChatUnread[])];
      put.run(JSON.stringify(all), card);
    }
  }

  /** Writes what waits. */
  write(): void {
    clearTimeout(this.timer);
    // Lets the next `keepDraft` set a timer again.
    this.timer = undefined;
    const put = this.db.prepare(
      'insert into card_chats (card, draft) values (?, ?) on conflict do update set draft = excluded.draft',
    );
    // The map is emptied only after every draft is in the table. If a write fails, they all stay
    // there for `draft` to answer and for a later try.
    this.late.put('drafts', () => {
      for (const [card, draft] of this.drafts) put.run(card, draft);
      this.drafts.clear();
    });
  }
}
