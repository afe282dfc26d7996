// What must outlive the end of this program: who had stopped, and who was at work. Agents in terminals go on meanwhile. And
// what the person has switched off, since a window tells it only some time after the start.
import type { Database } from 'better-sqlite3';
import type { AttentionItem } from '../../shared/attention.ts';
import { LateWrites } from '../late-writes.ts';
import type { AlertSettings } from './attention.ts';
import type { Sign } from './signs.ts';

const SCHEMA = `
  create table if not exists card_alerts (
    card text primary key,
    -- null: it was at work
    alert text,
    -- null: it rests
    sign text
  ) without rowid;
  create table if not exists alert_settings (settings text);
`;

export type Alert = Pick<AttentionItem, 'kind' | 'reason' | 'text' | 'since'>;

/** With the process that gave it, where that is known. */
export interface KeptSign extends Sign {
  readonly pid?: number | undefined;
}

export interface KeptCard {
  readonly card: string;
  readonly alert: Alert | null;
  readonly sign: KeptSign | null;
}

export class KeptAlerts {
  private readonly db: Database;
  private readonly late = new LateWrites();
  private written = '';

  constructor(db: Database) {
    this.db = db;
    db.exec(SCHEMA);
  }

  /** Null: no window has told any yet. */
  get settings(): AlertSettings | null {
    const text = this.db.prepare('select settings from alert_settings').pluck().get() as string | undefined;
    return text === undefined ? null : (JSON.parse(text) as AlertSettings);
  }

  set settings(settings: AlertSettings | null) {
    this.db.transaction(() => {
      this.db.exec('delete from alert_settings');
      if (settings) this.db.prepare('insert into alert_settings values (?)').run(JSON.stringify(settings));
    })();
  }

  read(): KeptCard[] {
    type Row = Record<keyof KeptCard, string | null>;
    const rows = this.db.prepare('select card, alert, sign from card_alerts').all() as Row[];
    const parse = <T>(text: string | null): T | null => (text === null ? null : (JSON.parse(text) as T));
    return rows.map(({ card, alert, sign }) => ({ card: card!, alert: parse(alert), sign: parse(sign) }));
  }

  /** Takes the place of what was kept before. */
  write(cards: readonly KeptCard[]): void {
    const text = JSON.stringify(cards);
    if (text === this.written) return;
    this.written = text;
    const json = (value: object | null): string | null => value && JSON.stringify(value);
    const put = this.db.prepare('insert into card_alerts (card, alert, sign) values (?, ?, ?)');
    const write = this.db.transaction(() => {
      this.db.exec('delete from card_alerts');
      for (const { card, alert, sign } of cards) put.run(card, json(alert), json(sign));
    });
    this.late.put('cards', write);
  }
}
