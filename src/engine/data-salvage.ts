// Takes what can still be read of damaged data into a new file, for the days before there is a first copy.
import Database from 'better-sqlite3';

interface Part {
  readonly type: string;
  readonly name: string;
  readonly sql: string;
}

interface Column {
  readonly name: string;
  /** Its place in the primary key, or 0. */
  readonly pk: number;
}

const quoted = (name: string): string => `"${name.replaceAll('"', '""')}"`;

export function salvage(from: string, to: string): void {
  const source = new Database(from);
  const goal = new Database(to);
  goal.pragma('journal_mode = WAL'); // with that it is no empty file, whatever follows
  try {
    const parts = source.prepare('select type, name, sql from sqlite_master where sql is not null').all() as Part[];
    for (const part of parts) {
      if (part.type !== 'table' || part.name.startsWith('sqlite_')) continue;
      goal.exec(part.sql);
      goal.transaction(() => takeTable(source, goal, part))();
    }
    for (const { type, sql } of parts) if (type === 'index') goal.exec(sql);
  } catch {
    // not even the list of tables can be read, or what a rule of the tables needs is missing
  } finally {
    source.close();
    goal.close();
  }
}

/** From both ends, since reading stops at what is damaged. */
function takeTable(source: Database.Database, goal: Database.Database, { name, sql }: Part): void {
  const columns = source.pragma(`table_info(${quoted(name)})`) as Column[];
  const hasRows = !/without\s+rowid\s*$/i.test(sql);
  const keys = columns.filter(({ pk }) => pk > 0).toSorted((a, b) => a.pk - b.pk);
  const order = hasRows ? ['rowid'] : keys.map((column) => quoted(column.name));
  const names = [...(hasRows ? ['rowid'] : []), ...columns.map((column) => quoted(column.name))];
  const put = goal.prepare(
    `insert or ignore into ${quoted(name)} (${names.join()}) values (${names.map(() => '?').join()})`,
  );
  for (const way of ['asc', 'desc']) {
    const rows = `select ${names.join()} from ${quoted(name)} order by ${order.map((key) => `${key} ${way}`).join()}`;
    try {
      for (const row of source.prepare(rows).raw().iterate()) put.run(...(row as unknown[]));
      return;
    } catch {
      // the other end may hold more
    }
  }
}
