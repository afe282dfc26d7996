/*
 * Runs the drawings against a real `Workspaces` and a database in memory, so that saves,
 * deletions, undo, copies and the clean-up of the next start meet as they do in use. Before each
 * test there is a new workspace with one draw card. `send` passes an intent to that workspace;
 * `save` and `names` write and read a drawing, on that card unless another is given. In the scenes
 * an id that begins with "p" is an image, and any other an ellipse.
 */
import Database from 'better-sqlite3';
import { beforeEach, expect, test, vi } from 'vitest';
import { MOST_DRAWING_BYTES, type Scene } from '../../shared/drawings.ts';
import type { Intent } from '../../shared/intents.ts';
import { Workspaces } from '../workspaces/index.ts';
import { Drawings } from './index.ts';

const frame = { x: 0, y: 0, w: 840, h: 600 };
const events = { send: () => {} };

/**
 * Made anew for each test. The last test puts a second `Drawings` over the same `db` and
 * `workspaces`, which is how it plays a restart.
 */
let db: Database.Database;
let workspaces: Workspaces;
let drawings: Drawings;
let id: string;
let card: string;

beforeEach(() => {
  db = new Database(':memory:');
  db.pragma('foreign_keys = ON');
  workspaces = new Workspaces(db, events);
  drawings = open();
  id = workspaces.create('A', '', null);
  card = send({ kind: 'createDrawCard', frame }).node!;
});

/**
 * `forCopy` reads its storage through `this`, so it has to be bound before the workspaces can call
 * it for the content of a copy.
 */
function open(): Drawings {
  const made = new Drawings({ db, events, workspaces });
  workspaces.contentOf = made.forCopy.bind(made);
  return made;
}

/**
 * The revision is read just before each intent, so an intent is not refused for an old one.
 */
const send = (intent: Intent) => workspaces.intent(id, workspaces.open(id).rev, intent);
const picture = (name: string, size = 10) => ({
  [name]: { id: name, mimeType: 'image/png', dataURL: 'x'.repeat(size), created: 1 },
});
const scene = (names: string[], files: Scene['files'] = {}): Scene => ({
  elements: names.map((name) => ({ id: name, type: name.startsWith('p') ? 'image' : 'ellipse', fileId: name })),
  files,
});
/**
 * Begins from the latest revision by loading first. A test that needs an old revision calls
 * `drawings.save` itself.
 */
const save = (names: string[], files: Scene['files'] = {}, of = card) =>
  drawings.save(id, of, drawings.load(id, of).rev, scene(names, files));
const names = (of = card) => drawings.load(id, of).scene?.elements.map((element) => element.id) ?? null;

test('only an edit of the latest drawing is stored; the other one gets it, to join both', () => {
  expect(drawings.load(id, card)).toEqual({ rev: 0, scene: null });
  save(['a']);
  const stored = { rev: 1, scene: scene(['a']) };
  // The card stands at 1 after the first save, so an edit that began from 0 does not match. The
  // error carries the stored drawing, and "b" is not written.
  expect(() => drawings.save(id, card, 0, scene(['b']))).toThrow(
    expect.objectContaining({ code: 'stale', current: stored }),
  );
  expect(drawings.load(id, card)).toEqual(stored);
});

test('a picture comes once, and is asked for when it is not there', () => {
  expect(save(['p1'], picture('p1')).missing).toEqual([]);
  // "p2" is named without its data: the elements are stored all the same, and the answer asks for
  // the picture. "p1" is not asked for, as it came with the first save.
  expect(save(['p1', 'p2']).missing).toEqual(['p2']);
  expect(save(['p1', 'p2'], picture('p2')).missing).toEqual([]);
  expect(Object.keys(drawings.load(id, card).scene!.files)).toEqual(['p1', 'p2']);
});

test('a drawing that would not fit into one answer is refused, and the last one stays', () => {
  save(['p1'], picture('p1'));
  // The picture's data alone is as long as the limit, and the JSON of the elements comes on top.
  // The size is checked after the writing but inside the transaction, so the refusal takes the
  // writing back.
  expect(() => save(['p1', 'p2'], picture('p2', MOST_DRAWING_BYTES))).toThrow(/grande demais/);
  expect(names()).toEqual(['p1']);
});

test('a deleted drawing comes back whole, with a stroke that arrived after its card had gone', () => {
  save(['a']);
  send({ kind: 'deleteNodes', nodes: [card] });
  // Revision 1 is given by hand. The card is no longer in the workspace, but the deletion left
  // fewer nodes and put its id among those that left, so the save is let through.
  drawings.save(id, card, 1, scene(['a', 'b']));
  send({ kind: 'undo' });
  expect(names()).toEqual(['a', 'b']);
  expect(() => drawings.load(id, 'another')).toThrow(/não existe/);
});

test('copies begin with the drawing as it was, and go ways of their own', () => {
  save(['p1'], picture('p1'));
  const clip = workspaces.copy(id, [card]);
  save(['p1', 'later']);
  const [pasted] = send({ kind: 'pasteNodes', clip, visible: frame }).nodes!;
  // The pasted card has not been saved yet, so the twin has to reach the same kept state. Saving
  // "own" on the pasted card afterwards must not change it.
  const [twin] = send({ kind: 'duplicateNodes', nodes: [pasted!] }).nodes!;
  expect([names(pasted), names(twin)]).toEqual([['p1'], ['p1']]);
  save(['own'], {}, pasted);
  expect([names(), names(pasted), names(twin)]).toEqual([['p1', 'later'], ['own'], ['p1']]);
  expect(Object.keys(drawings.load(id, twin!).scene!.files)).toEqual(['p1']);
  expect(JSON.parse(drawings.asFile(twin!)!)).toMatchObject({ type: 'excalidraw', ...scene(['p1'], picture('p1')) });
});

test('at the next start goes what nothing can bring back', () => {
  // The clean-up waits 5000 ms on a timer, so the clock has to be a false one before `open` sets
  // it.
  vi.useFakeTimers();
  db.exec(`create table closed_cards (node text); create table saved_groups (cards text)`);
  const others = [1, 2].map(() => send({ kind: 'createDrawCard', frame }).node!);
  const [closed, deleted] = others as [string, string];
  save(['p1'], picture('p1'), closed);
  save(['p2'], picture('p2'), deleted);
  const clip = workspaces.copy(id, [deleted]);
  save(['p3'], picture('p3'), deleted);
  send({ kind: 'deleteNodes', nodes: others });
  db.prepare('insert into closed_cards values (?)').run(closed);
  drawings = open();
  vi.runAllTimers();
  vi.useRealTimers();
  const left = (table: string) => db.prepare(`select id from ${table} order by id`).pluck().all();
  // "p1" stays for the closed card and "p2" for the state that the clip keeps, named after the
  // card and its revision 1. "p3" belongs to revision 2 of the deleted card, which has no row in
  // `closed_cards`, so it goes.
  expect(left('drawing_pictures')).toEqual(['p1', 'p2']);
  expect(left('drawings')).toEqual([closed, `${deleted}@1`].sort());
  expect(names(send({ kind: 'pasteNodes', clip, visible: frame }).nodes![0]!)).toEqual(['p2']);
});
