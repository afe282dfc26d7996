import type { Database } from 'better-sqlite3';
import type { CodingAgent } from '../../shared/coding-agents.ts';
import { LateWrites } from '../late-writes.ts';

/** What an agent's card was in when it was last seen, and goes on with when it starts again. */
export interface CardConversation {
  readonly agent: CodingAgent;
  /** null: the main account. */
  readonly account: string | null;
  /** null: a new conversation. */
  readonly conversation: string | null;
}

const SCHEMA = `
  create table if not exists card_conversations (
    card text primary key,
    agent text not null,
    account text,
    conversation text
  ) without rowid;
`;

export class CardConversations {
  private readonly db: Database;
  /** Those that are not written yet. */
  private readonly newest = new Map<string, CardConversation>();
  private readonly late = new LateWrites();

  constructor(db: Database) {
    this.db = db;
    db.exec(SCHEMA);
  }

  get(card: string): CardConversation | null {
    const read = this.db.prepare('select agent, account, conversation from card_conversations where card = ?');
    return this.newest.get(card) ?? (read.get(card) as CardConversation | undefined) ?? null;
  }

  set(card: string, now: CardConversation): void {
    const { agent, account, conversation } = now;
    const known = this.get(card);
    if (known?.agent === agent && known.account === account && known.conversation === conversation) return;
    const put = this.db.prepare(
      'replace into card_conversations (card, agent, account, conversation) values (?, ?, ?, ?)',
    );
    this.newest.set(card, now);
    this.late.put(card, () => {
      put.run(card, agent, account, conversation);
      this.newest.delete(card);
    });
  }
}
