import type { Database } from 'better-sqlite3';
import type { Choices } from '../agents/choices.ts';

const SCHEMA = `
  create table if not exists card_chats (
    card text primary key,
    -- what the person has written and not sent
    draft text not null default '',
    choices text not null default '{}'
  ) without rowid;
  create table if not exists card_unread (
    card text primary key,
    -- what the person has sent and no agent has begun to read, as a list
    texts text not null
  ) without rowid;
`;

/** A draft comes with every key. */
const LATER_MS = 1000;

/** What a card's chat keeps across ends of this program, beside the conversation that its agent keeps. */
export class KeptChats {
  private readonly db: Database;
  private readonly drafts = new Map<string, string>();
  private timer: NodeJS.Timeout | undefined;

  constructor(db: Database) {
    this.db = db;
    db.exec(SCHEMA);
    this.giveBack();
  }

  /** Forgets cards that are neither on a canvas nor closed. */
  clean(): void {
    this.db.exec('delete from card_chats where card not in (select id from nodes union select node from closed_cards)');
  }

  draft(card: string): string {
    const read = this.db.prepare('select draft from card_chats where card = ?').pluck();
    return this.drafts.get(card) ?? (read.get(card) as string | undefined) ?? '';
  }

  keepDraft(card: string, draft: string): void {
    this.drafts.set(card, draft);
    this.timer ??= setTimeout(() => this.write(), LATER_MS);
  }

  keepUnread(card: string, texts: readonly string[]): void {
    this.db.prepare('delete from card_unread where card = ?').run(card);
    if (texts.length === 0) return;
    this.db.prepare('insert into card_unread (card, texts) values (?, ?)').run(card, JSON.stringify(texts));
  }

  choices(card: string): Choices {
    const kept = this.db.prepare('select choices from card_chats where card = ?').pluck().get(card);
    return kept === undefined ? {} : (JSON.parse(kept as string) as Choices);
  }

  choose(card: string, choices: Choices): void {
    this.db
      .prepare(
        'insert into card_chats (card, choices) values (?, ?) on conflict do update set choices = excluded.choices',
      )
      .run(card, JSON.stringify({ ...this.choices(card), ...choices }));
  }

  /** What nobody has read before this program ended stands in the message box again. */
  private giveBack(): void {
    const left = this.db.prepare('select card, texts from card_unread').all() as { card: string; texts: string }[];
    for (const { card, texts } of left) {
      this.drafts.set(card, [...(JSON.parse(texts) as string[]), this.draft(card)].filter(Boolean).join('\n\n'));
    }
    this.write();
    this.db.exec('delete from card_unread');
  }

  /** Writes what waits. */
  write(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    const put = this.db.prepare(
      'insert into card_chats (card, draft) values (?, ?) on conflict do update set draft = excluded.draft',
    );
    for (const [card, draft] of this.drafts) put.run(card, draft);
    this.drafts.clear();
  }
}
