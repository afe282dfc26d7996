import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Opened } from '../src/shared/answers.ts';
import type { Node } from '../src/shared/workspace.ts';
import { pause, TestEngine, until, type TestClient } from './engine.ts';

// File cards, with the real engine.

let engine: TestEngine;
let client: TestClient;
let workspace: string;
let home: string;

beforeAll(async () => {
  engine = await new TestEngine().start();
  client = await engine.connect();
  ({ id: workspace } = await client.ask<{ id: string }>('workspace.create', { name: 'N', icon: '', color: null }));
  home = join(engine.folder, 'casa');
  mkdirSync(join(home, 'pasta'), { recursive: true });
  writeFileSync(join(home, 'lista.txt'), 'um');
  await sharp({ create: { width: 960, height: 240, channels: 3, background: 'red' } }).toFile(join(home, 'foto.png'));
});
afterAll(() => engine.dispose());

const open = () => client.ask<Opened>('workspace.open', { id: workspace });
const nodes = async (ids: readonly string[]) => {
  const all = new Map((await open()).workspace.nodes.map((node) => [node.id, node]));
  return ids.flatMap((id) => all.get(id) ?? []);
};

async function change(intent: object): Promise<{ nodes: string[]; group: string }> {
  const { rev } = await open();
  return client.ask('workspace.intent', { id: workspace, rev, intent });
}

const add = async (...names: string[]): Promise<Node[]> => {
  const paths = names.map((name) => join(home, name));
  const ids = (await change({ kind: 'addFiles', at: { x: 500, y: 500 }, paths })).nodes;
  return nodes(ids);
};
const locate = ({ id }: Node) =>
  client.ask<{ path: string; exists: boolean }>('attachments.locate', { workspace, node: id });
const kept = () => readdirSync(join(engine.folder, 'engine/files'));

test('files become cards around the point, a picture by its proportions; what is not there is left out', async () => {
  const made = await add('foto.png', 'lista.txt', 'nada.txt', 'pasta');
  expect(made.map(({ title, file, frame }) => [title, file?.kind, file?.size, frame])).toEqual([
    ['foto.png', 'image', expect.any(Number), { x: 0, y: 409, w: 480, h: 182 }],
    ['lista.txt', 'other', 2, { x: 500, y: 409, w: 240, h: 160 }],
    ['pasta', 'folder', 0, { x: 760, y: 409, w: 240, h: 160 }],
  ]);
  await expect(add('nada.txt')).rejects.toThrow('não existe mais');
});

/** Saves a group of this one card, which leaves the canvas. */
async function put(card: Node, name: string): Promise<string> {
  const { group } = await change({ kind: 'groupNodes', nodes: [card.id], name });
  const wish = { workspace, group, name: '', details: '', listedIn: workspace, close: true };
  return (await client.ask<{ id: string }>('savedGroups.save', wish)).id;
}

test('a card shows its file when the original is gone; a restart clears what nothing shows and no group keeps', async () => {
  writeFileSync(join(home, 'nota.txt'), 'dois');
  const [card] = await add('nota.txt');
  await until('the copy', () => kept().some((name) => name.endsWith('-nota.txt')));
  while ((await nodes([card!.id]))[0]!.file!.asset === null) await pause(5);
  rmSync(join(home, 'nota.txt'));
  for (const kind of ['undo', 'redo']) await change({ kind });
  await change({ kind: 'deleteNodes', nodes: [card!.id] });
  await change({ kind: 'undo' });
  const { path, exists } = await locate(card!);
  expect([exists, readFileSync(path, 'utf8')]).toEqual([true, 'dois']);

  await change({ kind: 'deleteNodes', nodes: [card!.id] });
  writeFileSync(join(home, 'planta.txt'), 'três');
  const saved = await put((await add('planta.txt'))[0]!, 'Obra');
  rmSync(join(home, 'planta.txt'));
  await engine.stop();
  await engine.start();
  client = await engine.connect();
  await until('the old copy to go', () => !existsSync(path));
  expect(kept().some((name) => name.endsWith('-lista.txt'))).toBe(true);

  const opened = await client.ask<{ nodes: string[] }>('savedGroups.open', { id: saved, workspace });
  const plan = await locate((await nodes(opened.nodes))[0]!);
  expect(readFileSync(plan.path, 'utf8')).toBe('três');
  await client.ask('savedGroups.delete', { id: saved });
  const trashed = join(engine.folder, '.local/share/Trash/files/Obra/planta.txt');
  expect([plan.path, trashed].map((file) => readFileSync(file, 'utf8'))).toEqual(['três', 'três']);
});
