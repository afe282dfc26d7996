/*
 * Checks that a note's card and its Markdown file stay one text, whichever side changes, against a
 * real engine. The tests write through the client as a person would and through the file system as
 * an agent or program would, then wait until both sides agree. Later ones add undo, the trash,
 * closed notes and engine restarts. All share one engine, one client and one workspace and run in
 * order, so cards and trashed files pile up from test to test.
 */
import {
  appendFileSync,
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Opened } from '../src/shared/answers.ts';
import { TestEngine, until, type TestClient } from './engine.ts';

// Notes as files, with the real engine.

let engine: TestEngine;
/**
 * Replaced after every restart of the engine, because a connection belongs to one run; the helpers
 * below read the variable at each call and so use the new one.
 */
let client: TestClient;
let workspace: string;

beforeAll(async () => {
  engine = await new TestEngine().start();
  client = await engine.connect();
  ({ id: workspace } = await client.ask<{ id: string }>('workspace.create', { name: 'N', icon: '', color: null }));
});
afterAll(() => engine.dispose());

/**
 * Asks the engine anew each time, so the texts compared are its present ones and not a copy kept
 * by the test.
 */
const open = () => client.ask<Opened>('workspace.open', { id: workspace });

const change = async (intent: object) => (await client.change<{ node: string }>(workspace, intent)).node;

const create = (text: string) => change({ kind: 'createNote', frame: { x: 0, y: 0, w: 340, h: 300 }, text });
/**
 * The file is named by the node's id, so a changed title does not move it. In the trash it has a
 * name made from its title.
 */
const file = (node: string) => join(engine.folder, 'engine/notes', `${node}.md`);
const textOf = async (node: string) => (await open()).workspace.nodes.find(({ id }) => id === node)?.note?.text;
const inTrash = () => {
  const folder = join(engine.folder, '.local/share/Trash/files');
  // The folder may not exist before the first deletion, which counts as an empty trash.
  return existsSync(folder) ? readdirSync(folder) : [];
};

test('a note is a file: what is written in the card stands there, and what is written there reaches the card', async () => {
  const node = await create('# Compras');
  await change({ kind: 'setNoteText', node, text: '# Compras\n- pão' });
  const located = await client.ask<{ path: string }>('attachments.locate', { workspace, node });
  expect(located).toMatchObject({ path: file(node), name: 'Compras.md', exists: true });
  expect(readFileSync(located.path, 'utf8')).toBe('# Compras\n- pão');

  writeFileSync(located.path, '# Compras\n- pão\n- café');
  // Waits for an event that carries the new word, which shows that the change was sent to the
  // client and not merely stored.
  const patched = () => client.events.some(({ payload }) => JSON.stringify(payload).includes('café'));
  await until('the change of the file', patched);
  expect(await textOf(node)).toBe('# Compras\n- pão\n- café');

  // Both sides now change the same earlier text without seeing each other: the file gains `leite`,
  // the card turns `pão` into `pães`. The merged note must have both.
  writeFileSync(located.path, '# Compras\n- pão\n- café\n- leite');
  await change({ kind: 'setNoteText', node, text: '# Compras\n- pães\n- café' }); // the person was writing meanwhile
  await expect.poll(() => textOf(node)).toBe('# Compras\n- pães\n- café\n- leite');
});

test('a file that cannot take a new text does not bring the old one back into the card', async () => {
  const [node, other] = [await create('Ata'), await create('')];
  rmSync(file(node));
  // A folder at the file's path makes every write to it fail.
  mkdirSync(file(node)); // stands in the way, as a full disk does
  await change({ kind: 'setNoteText', node, text: 'Ata da reunião' });
  // The other note serves as a signal: once its text has arrived, files have been read again, and
  // only then does it mean something that the first card has kept its new text.
  writeFileSync(file(other), 'de um agente');
  await expect.poll(() => textOf(other)).toBe('de um agente');
  expect(await textOf(node)).toBe('Ata da reunião');
  // The blocked path is a folder and cannot be read as text, so the answer has to name a place
  // that does hold the new words.
  const { path } = await client.ask<{ path: string }>('attachments.locate', { workspace, node });
  expect(readFileSync(path, 'utf8')).toBe('Ata da reunião');
});

test('what a program writes in the file while the person writes in the card stays, in both', async () => {
  const node = await create('# Ata\n\n# Feito');
  // The descriptor stays open through all turns. If saving a card put a new file in place of this
  // one, later steps would go to the old file and be missing from the note.
  const log = openSync(file(node), 'a'); // as `command >> file` holds it
  let [points, done] = ['# Ata', '# Feito'];
  for (const turn of [1, 2, 3, 4]) {
    appendFileSync(log, `\n- passo ${turn}`);
    done += `\n- passo ${turn}`;
    const text = (await textOf(node))!;
    // The edit starts from what the card shows, which may not yet include the step just appended.
    // The person's points grow under the first heading, the program's steps under the second.
    await change({ kind: 'setNoteText', node, text: text.replace(points, `${points}\nponto ${turn}`) });
    points += `\nponto ${turn}`;
  }
  closeSync(log);
  // The blank line between the two parts is the one from the first text. After four turns each
  // part has its heading and four lines, in order and without repeats.
  const both = `${points}\n\n${done}`;
  await expect.poll(() => textOf(node)).toBe(both);
  expect(readFileSync(file(node), 'utf8')).toBe(both);
});

test('an agent that writes a file anew as it read it before takes no newer words of the person along', async () => {
  const node = await create('# Ata\n- [ ] ligar\n\nPontos:');
  const read = readFileSync(file(node), 'utf8');
  // Two saves, so that the text the agent has read is two versions old and not merely the previous
  // one.
  for (const text of [`${read}\num`, `${read}\num\ndois`]) await change({ kind: 'setNoteText', node, text });
  const ticked = read.replace('[ ]', '[x]');
  // The file now lacks `um` and `dois`. That must not be taken for a deletion, because the agent
  // started from a text that did not have them yet.
  writeFileSync(file(node), `${ticked}\n\nresumo`);
  await expect.poll(() => textOf(node)).toBe(`${ticked}\num\ndois\n\nresumo`);
  // The agent builds on its own last write, which is not what the file held after the merge. Only
  // `fim` is new, and the person's two lines must stay again.
  writeFileSync(file(node), `${ticked}\n\nresumo\nfim`); // again, without a look at it
  await expect.poll(() => textOf(node)).toBe(`${ticked}\num\ndois\n\nresumo\nfim`);
});

test('what an agent deletes comes back by undo', async () => {
  const text = '# Ata\nO que todos decidiram na reunião de sexta';
  const node = await create(text);
  writeFileSync(file(node), 'resumo');
  await expect.poll(() => textOf(node)).toBe('resumo');
  await change({ kind: 'undo' });
  expect([await textOf(node), readFileSync(file(node), 'utf8')]).toEqual([text, text]);
});

test('a deleted note goes to the trash with its text, and undo brings the card and its file back', async () => {
  const node = await create('Lista / de\ncoisas');
  await change({ kind: 'deleteNodes', nodes: [node] });
  // The name comes from the first line, without the slash, which a file name cannot contain.
  await until('the file in the trash', () => inTrash().includes('Lista de.md'));
  expect(existsSync(file(node))).toBe(false);
  await change({ kind: 'undo' });
  // One text is expected twice, for the card and for the file.
  expect([await textOf(node), readFileSync(file(node), 'utf8')]).toEqual(Array(2).fill('Lista / de\ncoisas'));
});

test('a closed note comes back with its text, and with what was written in its file meanwhile', async () => {
  const [left, written] = [await create('- pão\n- café'), await create('- chá')];
  await change({ kind: 'archiveNodes', nodes: [left, written], keepRunning: false });
  // Written while the note is closed, so the card has to take it up on reopening; the note left
  // alone shows that reopening changes nothing by itself.
  writeFileSync(file(written), '- chá\n- leite');
  await client.ask('history.reopen', { workspace, nodes: [left, written] });
  await expect.poll(() => textOf(written)).toBe('- chá\n- leite');
  expect([await textOf(left), readFileSync(file(left), 'utf8')]).toEqual(Array(2).fill('- pão\n- café'));
});

test('what an agent writes in the file of a closed note is in the card when it comes back days later', async () => {
  const node = await create('Plano');
  await change({ kind: 'archiveNodes', nodes: [node], keepRunning: false });
  appendFileSync(file(node), '\n- feito');
  // The restart takes away whatever the engine held in memory about the closed note, so the line
  // has to be found from what is on disk.
  await engine.stop();
  client = await (await engine.start()).connect();
  await client.ask('history.reopen', { workspace, nodes: [node] });
  await expect.poll(() => textOf(node)).toBe('Plano\n- feito');
});

test('a closed note keeps its file until the history forgets it; an empty one leaves nothing in the trash', async () => {
  const [written, empty] = [await create('Ata'), await create('')];
  await change({ kind: 'archiveNodes', nodes: [written, empty], keepRunning: false });
  expect(existsSync(file(written))).toBe(true);
  for (const node of [written, empty]) await client.ask('history.forget', { workspace, node });
  await until('the file in the trash', () => inTrash().includes('Ata.md'));
  // Neither note may leave its file behind, though only the written one is looked for in the
  // trash.
  expect([file(written), file(empty)].filter(existsSync)).toEqual([]);
  expect(inTrash().filter((name) => name.startsWith('Kestrun'))).toEqual([]);
});

test('what an agent writes as the engine ends, or while none runs, reaches the card', async () => {
  const node = await create('Noite');
  // Appended right before the stop, with no wait for the engine to notice. Whether it is read
  // while ending or at the next start, it has to arrive. The second line is written while no
  // engine runs.
  appendFileSync(file(node), '\n- começado');
  await engine.stop();
  client = await (await engine.start()).connect();
  await expect.poll(() => textOf(node)).toBe('Noite\n- começado');
  await engine.stop();
  appendFileSync(file(node), '\n- feito');
  client = await (await engine.start()).connect();
  await expect.poll(() => textOf(node)).toBe('Noite\n- começado\n- feito');
});

test('a workspace too large for one message opens: its longest text is whole in a file, which the card names', async () => {
  const notes = [await create('curta'), await create(''), await create('')];
  const read = async () => {
    const { nodes } = (await open()).workspace;
    return notes.map((node) => nodes.find(({ id }) => id === node)!.note!.text);
  };
  // 13 characters repeated 500,000 times are 6.5 million, or 8 MB in UTF-8, as three of the
  // letters take two bytes.
  const long = '# Diário\nção\n'.repeat(500_000);
  await engine.stop();
  // Stored directly while the engine is stopped, which keeps the two from writing to the database
  // at once.
  const db = new Database(join(engine.folder, 'engine/kestrun.db'));
  const write = db.prepare(`update nodes set record = json_set(record, '$.note.text', ?) where id = ?`);
  // The second note gets no exclamation mark and the third gets one, so the third is the longest
  // by one character and is the one to be shortened.
  for (const [at, node] of notes.slice(1).entries()) write.run(long + '!'.repeat(at), node);
  db.close();
  client = await (await engine.start()).connect();

  const [short, whole, shortened] = await read();
  expect([short, whole === long]).toEqual(['curta', true]);
  // The shortened text keeps 1000 to 3000 characters after its first two lines, then an ellipsis
  // and the path of the file with the whole text.
  const [, path] = /^# Diário\nção\n[^]{1000,3000}…\n\n→ `(.+)`$/.exec(shortened!)!;
  // Compared to a boolean, so that a failure does not print megabytes of text; the lengths below
  // serve the same end.
  expect(readFileSync(path!, 'utf8') === `${long}!`).toBe(true);
  await change({ kind: 'setNoteText', node: notes[0], text: '' });
  await change({ kind: 'undo' });
  expect((await read()).map((text) => text.length)).toEqual([short, whole, shortened].map((text) => text!.length));
});

test("what a program has put beside the notes stays when a workspace's notes go", async () => {
  const node = await create('some');
  // No card has the id `plano`, so this file lies among the notes without belonging to one.
  writeFileSync(file('plano'), 'de um agente');
  // Deletes the workspace that all tests share, so this test has to stay the last.
  await client.ask('workspace.delete', { id: workspace });
  await until('the note to go', () => !existsSync(file(node)));
  expect(existsSync(file('plano'))).toBe(true);
});
