// The data as the engine starts with it. What cannot be used is set aside, never deleted, and the newest good copy takes its
// place, or without one what can still be read; the person hears of it until they have read it.
import {
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { parseDataLoss, type DataLoss } from '../shared/data-loss.ts';
import { attempt } from '../shared/report.ts';
import { dated, type DataCopies } from './data-copies.ts';
import { salvage } from './data-salvage.ts';
import { DATA_VERSION, dataVersionOf, openDatabase, UnusableData, type Database, type DataFault } from './database.ts';
import { method, noParams, type EngineArea } from './method.ts';

/** Left by an engine that found the damage only while it worked: the next one sets the data aside. */
const suspectFile = (folder: string): string => join(folder, 'kestrun.db-suspect');
const lossFile = (folder: string): string => join(folder, 'data-loss.json');

function lossOf(folder: string): DataLoss | null {
  const file = lossFile(folder);
  return existsSync(file) ? parseDataLoss(JSON.parse(readFileSync(file, 'utf8'))) : null;
}

/** False when there is nothing else to go on with: then it is not the data, or nobody can help it. */
export function suspectData(folder: string): boolean {
  if (lossOf(folder)?.copy === null) return false;
  writeFileSync(suspectFile(folder), '');
  return true;
}

function opened(file: string, copies: DataCopies): Database | DataFault {
  try {
    return openDatabase(file, (db) => copies.keepOlder(db));
  } catch (error) {
    if (error instanceof UnusableData) return error.fault;
    throw error;
  }
}

/** When an engine last stored something here, in milliseconds; 0 when none has. */
export function storedAt(folder: string): number {
  const files = ['kestrun.db', 'kestrun.db-wal'].map((name) => statSync(join(folder, name), { throwIfNoEntry: false }));
  return Math.max(...files.map((file) => file?.mtimeMs ?? 0));
}

export function openData(folder: string, copies: DataCopies): Database {
  const file = join(folder, 'kestrun.db');
  const suspect = suspectFile(folder);
  const first = existsSync(suspect) ? 'damaged' : opened(file, copies);
  if (typeof first !== 'string') return first;
  const aside = setAside(folder, file, first);
  rmSync(suspect, { force: true });
  for (const copy of copies.list()) {
    if (dataVersionOf(copy.file) > DATA_VERSION) continue; // it waits for the newer version
    renameSync(copy.file, file); // it does not stay a copy: if it fails as well, the next start takes an older one
    const db = opened(file, copies);
    if (typeof db !== 'string') return told(db, folder, { kind: first, aside, copy: copy.at });
    setAside(folder, file, db);
  }
  if (first === 'damaged') salvage(aside, file);
  return told(openDatabase(file), folder, { kind: first, aside, copy: null });
}

/** The newest changes may lie in a second file, and the newest notes and files would go, since no card names them any more. */
function setAside(folder: string, file: string, fault: DataFault): string {
  let aside = join(folder, `kestrun-${fault}-${dated(Date.now())}.db`);
  while (existsSync(aside)) aside = aside.replace(/\.db$/, '-.db');
  for (const end of ['', '-wal']) if (existsSync(file + end)) renameSync(file + end, aside + end);
  for (const name of ['notes', 'files']) {
    attempt(() => keepToo(join(folder, name), aside.replace(/\.db$/, `-${name}`)));
  }
  return aside;
}

/** By second names, which take no room. */
function keepToo(from: string, to: string): void {
  if (!existsSync(from)) return;
  mkdirSync(to, { mode: 0o700 });
  for (const item of readdirSync(from, { withFileTypes: true })) {
    const [path, goal] = [join(from, item.name), join(to, item.name)];
    if (item.isDirectory()) keepToo(path, goal);
    else linkSync(path, goal);
  }
}

function told(db: Database, folder: string, loss: DataLoss): Database {
  writeFileSync(lossFile(folder), JSON.stringify(loss), { mode: 0o600 });
  return db;
}

export function dataArea(folder: string): EngineArea {
  return {
    methods: {
      'data.loss': method(noParams, () => ({ loss: lossOf(folder) })),
      'data.lossRead': method(noParams, () => rmSync(lossFile(folder), { force: true })),
    },
  };
}
