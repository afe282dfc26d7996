import type { Database } from 'better-sqlite3';
import type { Choices } from './driver.ts';

const SCHEMA = `
  create table if not exists card_chats (
    card text primary key,
    -- what the person has written and not sent
    draft text not null default '',
    choices text not null default '{}'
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
