// The data as the engine starts with it. What cannot be used is set aside, never deleted, and the newest good copy takes its
// place, or without one what can still be read; the person hears of it until they have read it.
import {
  constants,
  copyFileSync,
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

export interface Data {
  readonly db: Database;
  /** When an engine last stored something in it, in milliseconds; 0 when none has, and for a copy. */
  readonly storedAt: number;
}

function storedAt(folder: string): number {
  const files = ['kestrun.db', 'kestrun.db-wal'].map((name) => statSync(join(folder, name), { throwIfNoEntry: false }));
  return Math.max(...files.map((file) => file?.mtimeMs ?? 0));
}

export function openData(folder: string, copies: DataCopies): Data {
  const file = join(folder, 'kestrun.db');
  const suspect = suspectFile(folder);
  const lastStored = storedAt(folder);
  const first = existsSync(suspect) ? 'damaged' : opened(file, copies);
  if (typeof first !== 'string') return { db: first, storedAt: lastStored };
  const aside = setAside(folder, file, first);
  rmSync(suspect, { force: true });
  for (const copy of copies.list()) {
    if (dataVersionOf(copy.file) > DATA_VERSION) continue; // it waits for the newer version
    renameSync(copy.file, file); // it does not stay a copy: if it fails as well, the next start takes an older one
    const db = opened(file, copies);
    if (typeof db !== 'string') {
      tell(folder, { kind: first, aside, copy: copy.at });
      return { db, storedAt: 0 };
    }
    setAside(folder, file, db);
  }
  if (first === 'damaged') salvage(aside, file);
  const db = openDatabase(file);
  tell(folder, { kind: first, aside, copy: null });
  return { db, storedAt: lastStored };
}

/** The newest changes may lie in a second file, and the newest notes and files would go, since no card names them any more. */
function setAside(folder: string, file: string, fault: DataFault): string {
  let aside = join(folder, `kestrun-${fault}-${dated(Date.now())}.db`);
  while (existsSync(aside)) aside = aside.replace(/\.db$/, '-.db');
  for (const end of ['', '-wal']) if (existsSync(file + end)) renameSync(file + end, aside + end);
  const beside = (name: string): string => aside.replace(/\.db$/, `-${name}`);
  // a note's card goes on writing in the same file; files may be large, and a second name takes no room
  attempt(() => keepToo(join(folder, 'notes'), beside('notes'), copy));
  attempt(() => keepToo(join(folder, 'files'), beside('files'), linkSync));
  return aside;
}

const copy = (from: string, to: string): void => copyFileSync(from, to, constants.COPYFILE_FICLONE);

function keepToo(from: string, to: string, keep: typeof copy): void {
  if (!existsSync(from)) return;
  mkdirSync(to, { mode: 0o700 });
  for (const item of readdirSync(from, { withFileTypes: true })) {
    const [path, goal] = [join(from, item.name), join(to, item.name)];
    if (item.isDirectory()) keepToo(path, goal, keep);
    else keep(path, goal);
  }
}

const tell = (folder: string, loss: DataLoss): void =>
  writeFileSync(lossFile(folder), JSON.stringify(loss), { mode: 0o600 });

export function dataArea(folder: string): EngineArea {
  return {
    methods: {
      'data.loss': method(noParams, () => ({ loss: lossOf(folder) })),
      'data.lossRead': method(noParams, () => rmSync(lossFile(folder), { force: true })),
    },
  };
}
