/*
 * Lets a note's file and its card drift apart while the database cannot grow, then checks that
 * both texts are joined once it can. Folder and timers are real, so the waits must outlast those
 * of `NoteFiles`.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { expect, onTestFinished, test } from 'vitest';
import { Workspaces } from '../workspaces/index.ts';
import { NoteFiles } from './note-files.ts';

test('what a program writes while the disk is full reaches the card once there is room', async () => {
  const folder = mkdtempSync('/tmp/kn-');
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const db = new Database(':memory:');
  const workspaces = new Workspaces(db, { send() {} });
  new NoteFiles({ workspaces, folder, storedAt: 0, isClosed: () => false, trash: () => Promise.resolve(null) });
  const id = workspaces.create('A', '', null);
  const send = (intent: object) => workspaces.intent(id, workspaces.open(id).rev, intent as never);
  const node = send({ kind: 'createNote', frame: { x: 0, y: 0, w: 100, h: 100 }, text: 'Ata' }).node!;
  const file = join(folder, 'notes', `${node}.md`);
  const text = () => workspaces.node(id, node)!.note!.text;

  // Capped at the pages it already has, the database cannot take in the 40,004 characters of
  // `long`.
  const pages = db.pragma('page_count', { simple: true }) as number;
  db.pragma(`max_page_count = ${pages}`);
  const long = `Ata\n${'- feito\n'.repeat(5000)}`;
  writeFileSync(file, long);
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect(text()).toBe('Ata');
  db.pragma('max_page_count = 1000000');
  // The failed attempt put `Ata` back as the known text, so this edit does not overwrite the file:
  // it brings the retry forward from 3 s to 300 ms, and the join keeps both changes.
  send({ kind: 'setNoteText', node, text: 'Ata de hoje' });
  await expect.poll(() => text() === long.replace('Ata', 'Ata de hoje')).toBe(true);
  expect(readFileSync(file, 'utf8') === text()).toBe(true);
});
