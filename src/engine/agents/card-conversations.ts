import type { Database } from 'better-sqlite3';
import type { CodingAgent } from '../../shared/coding-agents.ts';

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

  constructor(db: Database) {
    this.db = db;
    db.exec(SCHEMA);
  }

  get(card: string): CardConversation | null {
    const read = this.db.prepare('select agent, account, conversation from card_conversations where card = ?');
    return (read.get(card) as CardConversation | undefined) ?? null;
  }

  set(card: string, { agent, account, conversation }: CardConversation): void {
    const known = this.get(card);
    if (known?.agent === agent && known.account === account && known.conversation === conversation) return;
    this.db
      .prepare('replace into card_conversations (card, agent, account, conversation) values (?, ?, ?, ?)')
      .run(card, agent, account, conversation);
  }
}
