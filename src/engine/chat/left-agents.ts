// The agents behind chats, noted while they run. One outlives an engine that was killed, to the end of its turn: two of them in
// one conversation would not hear of each other, so the next engine ends the old one before it opens the chat.
import { setTimeout as pause } from 'node:timers/promises';
import type { Database } from 'better-sqlite3';
import { LateWrites } from '../late-writes.ts';
import { runProgram } from '../run-program.ts';

const SCHEMA = `
  create table if not exists chat_agents (
    card text primary key,
    -- null once the agent has ended
    pid integer,
    -- tells it from a later process with the same number
    started text not null default '',
    -- it is in a turn
    working integer not null default 0
  ) without rowid;
`;

const ASK_MS = 3000;
const LOOK_MS = 50;

async function startOf(pid: number): Promise<string> {
  const { stdout } = await runProgram(['ps', '-o', 'lstart=', '-p', String(pid)]);
  return stdout.trim();
}

/** It leads a group of its own, with the commands that it runs. */
function signal(pid: number, name: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(-pid, name);
  } catch {
    return false;
  }
}

export class LeftAgents {
  private readonly db: Database;
  private readonly late = new LateWrites();

  constructor(db: Database) {
    this.db = db;
    db.exec(SCHEMA);
  }

  async began(card: string, pid: number): Promise<void> {
    const started = await startOf(pid).catch(() => ''); // Windows has no `ps`, and ends the agent with its engine
    const note = 'insert into chat_agents (card, pid, started) values (?, ?, ?)';
    const put = this.db.prepare(`${note} on conflict do update set pid = excluded.pid, started = excluded.started`);
    this.late.put(`process ${card}`, () => put.run(card, pid, started));
  }

  ended(card: string): void {
    this.late.put(`process ${card}`, () => {
      this.db.prepare('delete from chat_agents where card = ? and working = 0').run(card);
      this.db.prepare('update chat_agents set pid = null where card = ?').run(card);
    });
  }

  works(card: string, isWorking: boolean): void {
    const note =
      'insert into chat_agents (card, working) values (?, ?) on conflict do update set working = excluded.working';
    this.late.put(`work ${card}`, () => this.db.prepare(note).run(card, Number(isWorking)));
  }

  /** Answers whether the card's last turn was cut off with its agent. */
  async end(card: string): Promise<boolean> {
    this.late.write();
    const left = this.db.prepare('select pid, started, working from chat_agents where card = ?').get(card) as
      { pid: number | null; started: string; working: number } | undefined;
    if (!left) return false;
    const { pid, started, working } = left;
    if (pid !== null && started !== '' && (await startOf(pid)) === started) await this.stop(pid);
    this.db.prepare('delete from chat_agents where card = ?').run(card);
    return working === 1;
  }

  private async stop(pid: number): Promise<void> {
    signal(pid, 'SIGTERM');
    for (const end = performance.now() + ASK_MS; signal(pid, 0); await pause(LOOK_MS)) {
      if (performance.now() > end) return void signal(pid, 'SIGKILL');
    }
  }
}
