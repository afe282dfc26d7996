// The engine is killed again and again while cards are changed without pause. Each change touches every card, so a change
// that was stored in part would show.
import { copyFileSync, existsSync, mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { expect } from 'vitest';
import type { Opened } from '../../src/shared/answers.ts';
import { pause, TestEngine, until, type TestClient } from '../engine.ts';

const CARDS = 40;
const SIZE = 200;

interface Place {
  /** How far all cards have gone. */
  step: number;
  /** The workspace that has them. */
  at: number;
}

/** The database's own check, on a copy of what the killed engine left. */
export function checkDatabase(engine: TestEngine): void {
  const folder = mkdtempSync('/tmp/kd-');
  for (const end of ['', '-wal']) {
    const file = join(engine.folder, `engine/kestrun.db${end}`);
    if (existsSync(file)) copyFileSync(file, join(folder, `copy.db${end}`));
  }
  const db = new Database(join(folder, 'copy.db'));
  expect(db.pragma('integrity_check')).toEqual([{ integrity_check: 'ok' }]);
  expect(db.pragma('foreign_key_check')).toEqual([]);
  db.close();
  rmSync(folder, { recursive: true });
}

/** Where all cards stand together. Fails when some have gone ahead of others, are missing, or are in both workspaces. */
async function placeOf(client: TestClient, workspaces: readonly string[]): Promise<Place> {
  const opened = await Promise.all(workspaces.map((id) => client.ask<Opened>('workspace.open', { id })));
  const counts = opened.map(({ workspace }) => workspace.nodes.length);
  const at = counts.indexOf(CARDS);
  expect(counts.toSorted()).toEqual([0, CARDS]);
  const steps = new Set(opened[at]!.workspace.nodes.map((node) => node.frame.h - SIZE));
  expect(steps.size).toBe(1);
  return { step: [...steps][0]!, at };
}

/** Moves all cards one step, and every few steps into the other workspace, until the engine has gone. */
async function change(client: TestClient, workspaces: readonly string[], place: Place): Promise<void> {
  for (;;) {
    const id = workspaces[place.at]!;
    const { workspace, rev } = await client.ask<Opened>('workspace.open', { id });
    const nodes = workspace.nodes.map((node) => node.id);
    const step = place.step + 1;
    const frame = { x: 0, y: 0, w: SIZE, h: SIZE + step }; // another workspace gives them another place, but keeps their size
    const intent = { kind: 'moveNodes', moves: nodes.map((node) => ({ node, frame })) };
    await client.ask('workspace.intent', { id, rev, intent });
    place.step = step;
    if (step % 5 !== 0) continue;
    await client.ask('workspace.move', { from: id, to: workspaces[1 - place.at], nodes });
    place.at = 1 - place.at;
  }
}

/** Every time the cards stand where the last answer put them, or one change further. */
export async function killWhileChanging(times: number): Promise<void> {
  const engine = await new TestEngine().start();
  try {
    let client = await engine.connect();
    const create = async (name: string) =>
      (await client.ask<{ id: string }>('workspace.create', { name, icon: '', color: null })).id;
    const workspaces = [await create('A'), await create('B')];
    for (let card = 0; card < CARDS; card++) {
      const intent = { kind: 'createNote', frame: { x: 0, y: 0, w: SIZE, h: SIZE }, text: String(card) };
      await client.ask('workspace.intent', { id: workspaces[0], rev: card, intent });
    }
    let place: Place = { step: 0, at: 0 };
    for (let time = 0; time < times; time++) {
      const { step } = place;
      const changing = change(client, workspaces, place);
      const kill = async () => {
        await until('a change', () => place.step > step);
        await pause(Math.random() * 80);
        await engine.stop('SIGKILL');
      };
      await Promise.all([expect(changing).rejects.toThrow(), kill()]);
      checkDatabase(engine);
      await engine.start();
      client = await engine.connect();
      const found = await placeOf(client, workspaces);
      const moved = found.at !== place.at;
      expect(found.step - place.step, `kill ${time}`).toBeOneOf(moved ? [0] : [0, 1]);
      place = found;
    }
  } finally {
    await engine.dispose();
  }
}
