// The engine's data after a fault of the disk, and one owner of the engine at a time.
import {
  closeSync,
  copyFileSync,
  existsSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  truncateSync,
  writeSync,
} from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Opened, Summary } from '../src/shared/answers.ts';
import { parseDataLoss } from '../src/shared/data-loss.ts';
import { TestEngine, until, type TestClient } from './engine.ts';

/**
 * SQLite's usual page size. Damage is done in whole pages, so the offsets below are multiples of
 * this.
 */
const PAGE = 4096;

/**
 * Every test gets an engine of its own. The two paths are functions because the folder is known
 * only once that engine exists.
 */
let engine: TestEngine;
const file = (): string => join(engine.folder, 'engine/kestrun.db');
const copies = (): string => join(engine.folder, 'engine/copies');

beforeEach(async () => {
  engine = await new TestEngine().start();
});
afterEach(() => engine.dispose());

async function note(client: TestClient, workspace: string, text: string): Promise<string> {
  const frame = { x: 0, y: 0, w: 200, h: 200 };
  return (await client.change<{ node: string }>(workspace, { kind: 'createNote', frame, text })).node;
}

/**
 * Five characters are enough to tell the notes apart: 'old-xxx…' becomes 'old-x', while 'newer'
 * stays whole. Every node must be a note, or reading its text fails.
 */
async function texts(client: TestClient): Promise<string[]> {
  const { workspaces } = await client.ask<{ workspaces: Summary[] }>('workspace.list');
  const opened = await Promise.all(workspaces.map(({ id }) => client.ask<Opened>('workspace.open', { id })));
  return opened.flatMap(({ workspace }) => workspace.nodes.map(({ note: kept }) => kept!.text.slice(0, 5)));
}

/** A new start on data without a copy soon makes one. */
async function copied(): Promise<TestClient> {
  // The copies are removed while the engine is stopped, so the one that appears holds the data as
  // they are now. Earlier clients belong to the stopped engine, hence the new connection.
  await engine.stop();
  rmSync(copies(), { recursive: true, force: true });
  await engine.start();
  await until('a copy', () => existsSync(copies()) && readdirSync(copies()).some((name) => name.endsWith('.db')));
  return engine.connect();
}

/**
 * Pages count from 0: page 3 begins at byte 12288, and page 0 holds the file's header. The file is
 * overwritten in place and keeps its size. Call it only while the engine is stopped.
 */
function empty(pages: readonly number[]): void {
  const open = openSync(file(), 'r+');
  for (const page of pages) writeSync(open, Buffer.alloc(PAGE), 0, PAGE, page * PAGE);
  closeSync(open);
}

/**
 * Each harm is a function because the file's size is known only after the test has filled it.
 * Cutting happens on a page boundary: 25 pages leave 12.
 */
const faults: [what: string, harm: () => void, kind: string][] = [
  ['cut in half', () => truncateSync(file(), Math.floor(statSync(file()).size / PAGE / 2) * PAGE), 'damaged'],
  ['with two emptied pages', () => empty([3, Math.floor(statSync(file()).size / PAGE / 2)]), 'damaged'],
  ['with an emptied head', () => empty([0]), 'damaged'],
  ['empty', () => truncateSync(file(), 0), 'damaged'],
  [
    'of a newer version',
    () => {
      const db = new Database(file());
      // Nothing is broken in this file; its version number alone is higher than the engine knows.
      db.pragma('user_version = 99');
      db.close();
    },
    'newer',
  ],
];

test.each(faults)(
  'data %s: the copy takes its place, and the person hears of it until they have read it',
  async (_, harm, kind) => {
    let client = await engine.connect();
    const { id } = await client.ask<{ id: string }>('workspace.create', { name: 'A', icon: '', color: null });
    let node = '';
    // Thirty notes of 3004 characters fill some 22 pages, so the pages harmed later exist and the
    // middle of the file holds notes. The id of the last one is kept.
    for (let card = 0; card < 30; card++) node = await note(client, id, `old-${'x'.repeat(3000)}`);
    client = await copied();
    // Neither this note nor the change after it is in the copy, which was made just before.
    await note(client, id, 'new-');
    await client.change(id, { kind: 'setNoteText', node, text: 'newer' });
    await engine.stop();
    harm();
    // Read before the engine starts again and puts another file in this place.
    const harmed = readFileSync(file());

    await engine.start();
    client = await engine.connect();
    // The copy knows 30 notes, the last of which gets its newer text from its own file. The note
    // 'new-' was made after the copy, so it has no card there.
    const back = [...Array<string>(29).fill('old-x'), 'newer']; // that note's file has its last words
    await expect.poll(() => texts(client)).toEqual(back);
    const heard = async (): Promise<unknown> => (await client.ask('data.loss')).loss;
    const loss = parseDataLoss(await heard());
    // A precision of -5 allows a difference of less than 50 seconds, in milliseconds.
    expect(loss).toMatchObject({ kind, copy: expect.closeTo(Date.now(), -5) });
    const other = await client.ask<{ id: string }>('workspace.create', { name: 'B', icon: '', color: null });
    await client.ask('workspace.delete', other); // with it go the files of cards that nobody knows
    // This changes the live note after the cleaning that the deletion set off. The notes laid
    // aside must still hold the earlier words, and also those of the card that was lost.
    await client.change(id, { kind: 'setNoteText', node, text: 'old-, and more' });
    const notes = loss.aside.replace(/\.db$/, '-notes');
    const kept = readdirSync(notes).map((name) => readFileSync(join(notes, name), 'utf8'));
    expect(kept).toEqual(expect.arrayContaining(['new-', 'newer']));
    // SQLite's header takes the first 100 bytes; those behind it show that the harmed file itself
    // was laid aside. The emptied file has no bytes to compare.
    if (harmed.length > 0) expect(readFileSync(loss.aside).subarray(100, 200)).toEqual(harmed.subarray(100, 200));

    await engine.stop();
    await engine.start();
    client = await engine.connect();
    // A healthy start in between does not make the message go away; only lossRead does.
    expect(await heard()).toEqual(loss);
    await client.ask('data.lossRead');
    expect(await heard()).toBeNull();
  },
);

test('whoever goes back to an older version goes on with what that one had left', async () => {
  // Sets the version if one is given and returns what the file then holds. It opens the database
  // directly, so it is used while the engine is stopped.
  const marked = (path: string, version?: number): number => {
    const db = new Database(path);
    if (version !== undefined) db.pragma(`user_version = ${version}`);
    const found = db.pragma('user_version', { simple: true }) as number;
    db.close();
    return found;
  };
  let client = await engine.connect();
  const { id } = await client.ask<{ id: string }>('workspace.create', { name: 'A', icon: '', color: null });
  await note(client, id, 'older');
  await engine.stop();
  rmSync(copies(), { recursive: true, force: true });
  const now = marked(file());
  // Makes the data look as the version before this one would have left them.
  marked(file(), now - 1);

  await engine.start();
  client = await engine.connect();
  await note(client, id, 'newer');
  const all = (): string[] => readdirSync(copies()).filter((name) => name.endsWith('.db'));
  // One copy is of the data as the older version left them, the other of those that this version
  // works on.
  await until('a copy of each', () => all().length === 2);
  await engine.stop();
  // For the older version this one's data are too new.
  for (const path of [file(), ...all().map((name) => join(copies(), name))]) {
    if (marked(path) === now) marked(path, now + 1);
  }
  await engine.start();
  client = await engine.connect();
  // The later note is absent because the copy that fits was made before it.
  expect(await texts(client)).toEqual(['older']);
  expect((await client.ask('data.loss')).loss).toMatchObject({ kind: 'newer', copy: expect.any(Number) });
});

test('copies from days when the clock was ahead do not stand before newer ones', async () => {
  const { id } = await (
    await engine.connect()
  ).ask<{ id: string }>('workspace.create', { name: 'A', icon: '', color: null });
  const client = await copied();
  const ahead = [1, 2, 3, 4].map((day) => `kestrun-2199-01-0${day}T000000-x.db`);
  // Each copy is put under four names from the year 2199 and its own name removed, so that only
  // copies dated ahead remain, none of which holds the note that follows.
  for (const name of readdirSync(copies())) {
    for (const later of ahead) copyFileSync(join(copies(), name), join(copies(), later));
    rmSync(join(copies(), name));
  }
  await note(client, id, 'newer');
  await engine.stop();
  await engine.start();
  // The last of the four names sorts highest; its disappearance shows that the engine no longer
  // prefers it to the new copy.
  await until('a copy', () => !existsSync(join(copies(), ahead[3]!)));
  await engine.stop();
  empty([0]);
  await engine.start();
  expect(await texts(await engine.connect())).toEqual(['newer']);
});

/**
 * The number is the fewest notes that must survive out of 30. One lost page in the middle may cost
 * up to five; without the head none need remain, but the engine must still start and answer.
 */
const unsaved: [place: string, page: () => number, left: number][] = [
  ['in the middle', () => Math.floor(statSync(file()).size / PAGE / 2), 25],
  ['at the head', () => 0, 0],
];

test.each(unsaved)('damage %s, and no copy: the person goes on with what can still be read', async (_, page, left) => {
  const client = await engine.connect();
  const { id } = await client.ask<{ id: string }>('workspace.create', { name: 'A', icon: '', color: null });
  for (let card = 0; card < 30; card++) await note(client, id, `old-${'x'.repeat(3000)}`);
  await engine.stop();
  rmSync(copies(), { recursive: true, force: true });
  empty([page()]);
  await engine.start();
  const again = await engine.connect();
  expect((await texts(again)).length).toBeGreaterThanOrEqual(left);
  // A null copy tells the person that nothing stood ready to take the file's place.
  expect((await again.ask('data.loss')).loss).toMatchObject({ kind: 'damaged', copy: null });
});

test('damage that shows while the engine works ends in a new start on the copy', async () => {
  const client = await engine.connect();
  const { id } = await client.ask<{ id: string }>('workspace.create', { name: 'A', icon: '', color: null });
  await copied();
  // The database itself is sound here. The file beside it is enough to make the next start turn to
  // the copy and report damage.
  copyFileSync(file(), `${file()}-suspect`); // as an engine leaves it that found the damage
  await engine.stop();
  await engine.start();
  const again = await engine.connect();
  expect(await again.ask('workspace.list')).toMatchObject({ workspaces: [{ id }] });
  expect((await again.ask('data.loss')).loss).toMatchObject({ kind: 'damaged' });
});

test('a second client gets nothing while the first one answers, and its place when that one stands still', async () => {
  const first = await engine.connect();
  // Being turned away must not disturb the first client, which is asked again right after.
  await expect(engine.tryConnect()).rejects.toMatchObject({ code: 'busy' });
  expect(await first.ask('workspace.list')).toEqual({ workspaces: [] });
  // The first connection is not closed, only silent, and that alone has to free the place.
  first.stall();
  const second = await engine.tryConnect();
  expect(await second.ask('workspace.list')).toEqual({ workspaces: [] });
});
