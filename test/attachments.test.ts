import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Opened } from '../src/shared/answers.ts';
import type { Node } from '../src/shared/workspace.ts';
import { pause, TestEngine, until, type TestClient } from './engine.ts';

// File cards, with the real engine.

const LONG = `${'ã'.repeat(120)}longa.txt`;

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
  writeFileSync(join(home, LONG), 'um');
  await sharp({ create: { width: 960, height: 240, channels: 3, background: 'red' } }).toFile(join(home, 'foto.png'));
});
afterAll(() => engine.dispose());

const open = () => client.ask<Opened>('workspace.open', { id: workspace });
const nodes = async (ids: readonly string[]) => {
  const all = new Map((await open()).workspace.nodes.map((node) => [node.id, node]));
  return ids.flatMap((id) => all.get(id) ?? []);
};

const change = (intent: object) => client.change<{ nodes: string[]; group: string }>(workspace, intent);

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

test('a text edited in its card changes neither the original nor what was copied from the card before', async () => {
  writeFileSync(join(home, 'lista 2.txt'), 'um');
  const item = { target: { kind: 'local' }, path: join(home, 'lista 2.txt'), isFolder: false };
  const [id = ''] = (await change({ kind: 'addFiles', at: { x: 0, y: 0 }, items: [item] })).nodes;
  const whole = async (card: string) => {
    for (;;) {
      const [node] = await nodes([card]);
      if (node!.file!.asset?.startsWith(card.slice(0, 8))) return node!;
      await pause(5);
    }
  };
  const first = await whole(id);
  expect(first.file).toMatchObject({ text: true, size: 2, origin: { path: item.path } });
  const [copy = ''] = (await change({ kind: 'duplicateNodes', nodes: [id] })).nodes;
  const second = await whole(copy);
  const { clip } = await client.ask<{ clip: string }>('nodes.copy', { workspace, nodes: [id] });
  const { path } = await locate(first);
  await client.ask('files.write', { target: item.target, path, text: 'um dois', force: true });
  const [edited] = await nodes([id]);
  expect(edited!.file).toMatchObject({ size: 7, origin: null }); // it is no longer the file that it came from
  const visible = { x: 0, y: 0, w: 900, h: 600 };
  const [pasted = ''] = (await change({ kind: 'pasteNodes', clip, visible })).nodes;
  const copies = [await locate(second), await locate(await whole(pasted))].map((copy) => copy.path);
  expect([path, ...copies, item.path].map((file) => readFileSync(file, 'utf8'))).toEqual(['um dois', 'um', 'um', 'um']);
});

test('the card of a server’s file takes the copy that was made for it, and nothing else', async () => {
  const { path: folder } = await client.ask<{ path: string }>('files.drops', { target: { kind: 'local' } });
  const [copy, own] = [join(folder, '1a2b3c4d-plano.md'), join(home, 'lista.txt')];
  writeFileSync(copy, 'de longe');
  const item = { target: { kind: 'host', alias: 'areia' }, path: '/srv/plano.md', isFolder: false };
  const take = (from: string) => change({ kind: 'addFiles', at: { x: 0, y: 0 }, items: [{ ...item, copy: from }] });
  const [card] = await nodes((await take(copy)).nodes);
  expect(card).toMatchObject({ title: 'plano.md', file: { text: true, origin: { path: item.path } } });
  await until('the file to move', () => !existsSync(copy));
  expect(readFileSync((await locate(card!)).path, 'utf8')).toBe('de longe');
  await expect(take(own)).rejects.toThrow('Só arquivos deste computador');
  expect(existsSync(own)).toBe(true);
});

test('a large file shows from where it is, without a copy, and is known to be gone', async () => {
  const film = join(home, 'filme.mp4');
  writeFileSync(film, '');
  truncateSync(film, 1_500_000_000);
  const [card] = await add('filme.mp4', 'lista.txt');
  await until('the copy of the small one', () => kept().some((name) => name.endsWith('-lista.txt')));
  expect(await locate(card!)).toMatchObject({ path: film, exists: true, size: 1_500_000_000 });
  expect(kept().filter((name) => name.includes('filme'))).toEqual([]);
  rmSync(film);
  expect(await locate(card!)).toMatchObject({ path: film, exists: false });
});

test('the copy of a deleted card stays for undo, and goes when no step can bring the card back', async () => {
  writeFileSync(join(home, 'velho.txt'), 'um');
  const [card, other] = await add('velho.txt', 'lista.txt');
  const isKept = () => kept().some((name) => name.endsWith('-velho.txt'));
  await until('the copy', isKept);
  await change({ kind: 'deleteNodes', nodes: [card!.id] });
  await pause(6000);
  expect(isKept()).toBe(true);
  for (let x = 0; x < 100; x++) {
    await change({ kind: 'moveNodes', moves: [{ node: other!.id, frame: { ...other!.frame, x } }] });
  }
  await change({ kind: 'deleteNodes', nodes: [other!.id] });
  await until('the copy to go', () => !isKept());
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

  const { path: folder } = await client.ask<{ path: string }>('files.drops', { target: { kind: 'local' } });
  const typed = join(folder, 'colado.txt'); // its path stands in some terminal
  writeFileSync(typed, '');
  await change({ kind: 'deleteNodes', nodes: [card!.id] });
  const [long] = await add(LONG);
  while ((await nodes([long!.id]))[0]!.file!.asset === null) await pause(5);
  writeFileSync(join(home, 'planta.txt'), 'três');
  const saved = await put((await add('planta.txt'))[0]!, 'Obra');
  rmSync(join(home, 'planta.txt'));
  await engine.stop();
  await engine.start();
  client = await engine.connect();
  await until('the old copy to go', () => !existsSync(path));
  for (const name of ['-lista.txt', 'ãlonga.txt']) expect(kept().some((file) => file.endsWith(name))).toBe(true);
  expect(existsSync(typed)).toBe(true);

  const opened = await client.ask<{ nodes: string[] }>('savedGroups.open', { id: saved, workspace });
  const plan = await locate((await nodes(opened.nodes))[0]!);
  expect(readFileSync(plan.path, 'utf8')).toBe('três');
  await client.ask('savedGroups.delete', { id: saved });
  const trashed = join(engine.folder, '.local/share/Trash/files/Obra/planta.txt');
  expect([plan.path, trashed].map((file) => readFileSync(file, 'utf8'))).toEqual(['três', 'três']);
});
