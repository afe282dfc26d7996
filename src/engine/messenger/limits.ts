// How many messages agents may send, in each account of the messenger. What was tried counts as sent: a message whose
// answer got lost may have gone out.
import { setTimeout as pause } from 'node:timers/promises';
import type { Database } from 'better-sqlite3';
import { sanitizeWhatsAppLimits, type WhatsAppLimits } from '../../shared/settings.ts';

const HOUR = 3600_000;
const DAY = 24 * HOUR;

const SCHEMA = `
  create table if not exists messenger_sent (
    account text not null,
    agent text not null,
    at integer not null
  );
  create table if not exists messenger_limits (limits text not null);
`;

export interface Sender {
  readonly account: string;
  /** The agent's card. */
  readonly agent: string;
}

interface Wait {
  readonly ms: number;
  readonly why: 'interval' | 'perHour' | 'perDay';
}

export class SendingLimits {
  private readonly db: Database;
  private readonly now: () => number;

  constructor(db: Database, now = Date.now) {
    this.db = db;
    this.now = now;
    db.exec(SCHEMA);
  }

  /** As the person has set them. The window tells them only some time after the start, and no looser ones may hold until then. */
  get current(): WhatsAppLimits {
    const kept = this.db.prepare('select limits from messenger_limits').pluck().get() as string | undefined;
    return sanitizeWhatsAppLimits(kept === undefined ? null : JSON.parse(kept));
  }

  set current(limits: WhatsAppLimits) {
    this.db.transaction(() => {
      this.db.exec('delete from messenger_limits');
      this.db.prepare('insert into messenger_limits values (?)').run(JSON.stringify(limits));
    })();
  }

  /** How long the next message has to wait, in milliseconds. */
  delay(sender: Sender): number {
    return this.wait(sender)?.ms ?? 0;
  }

  /** Fails when no message may go out within this hour or day; a short interval is no reason. */
  check(sender: Sender): void {
    const wait = this.wait(sender);
    if (!wait || wait.why === 'interval') return;
    const most = `${this.current[wait.why]} messages ${wait.why === 'perHour' ? 'an hour' : 'a day'}`;
    const minutes = Math.ceil(wait.ms / 60_000);
    throw new Error(`nothing was sent: agents may send ${most}, and the next one can go in ${minutes} min`);
  }

  /** Resolves when the next message may go out, and counts it. `patient`: waits for the next hour and day too. */
  async turn(sender: Sender, signal: AbortSignal, patient = false): Promise<void> {
    for (let wait = this.wait(sender); wait; wait = this.wait(sender)) {
      if (!patient) this.check(sender);
      await pause(wait.ms, undefined, { signal });
    }
    signal.throwIfAborted();
    const { account, agent } = sender;
    this.db.prepare('insert into messenger_sent (account, agent, at) values (?, ?, ?)').run(account, agent, this.now());
  }

  /** What the next message waits for the longest; null when it may go now. */
  private wait({ account, agent }: Sender): Wait | null {
    const { db, current } = this;
    const now = this.now();
    db.prepare('delete from messenger_sent where at <= ? or at > ?').run(now - DAY, now); // the clock may have been set back
    const rows = db.prepare('select agent, at from messenger_sent where account = ? order by at desc').all(account) as {
      agent: string;
      at: number;
    }[];
    const own = rows.find((row) => row.agent === agent);
    const waits: Wait[] = [
      { why: 'perDay', ms: (rows[current.perDay - 1]?.at ?? -Infinity) + DAY - now },
      { why: 'perHour', ms: (rows[current.perHour - 1]?.at ?? -Infinity) + HOUR - now },
      { why: 'interval', ms: (own?.at ?? -Infinity) + current.interval * 1000 - now },
    ];
    const [longest] = waits.filter(({ ms }) => ms > 0).sort((a, b) => b.ms - a.ms);
    return longest ?? null;
  }
}
