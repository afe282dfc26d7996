// What a person deletes goes to the system's trash as a folder that can be read without this program: the notes as texts,
// the drawings, the files of file cards, and the whole in a file of its own.

import { constants, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { copyFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import type { Node } from '../shared/workspace.ts';
import { readableName } from './readable-name.ts';

export interface Deleted {
  readonly name: string;
  /** The file that holds the whole. */
  readonly file: string;
  readonly record: unknown;
  readonly nodes: readonly Node[];
  /** A drawing as a file that other whiteboards open; null for an empty one. */
  drawing(card: string): string | null;
}

/** Answers the folder's path. `folder`: the engine's folder of data. */
export async function readableFolder(folder: string, { name, file, record, nodes, drawing }: Deleted): Promise<string> {
  const goal = join(folder, 'deleted', readableName(name));
  let made = goal;
  for (let turn = 2; existsSync(made); turn++) made = `${goal} ${turn}`; // it may be on its way to the trash
  mkdirSync(made, { recursive: true, mode: 0o700 });
  writeFileSync(join(made, file), JSON.stringify(record, null, 2));
  const taken = new Set([file.toLowerCase()]);
  const freePath = (id: string, title: string, ending: string): string => {
    const wanted = readableName(title);
    const name = (taken.has((wanted + ending).toLowerCase()) ? `${wanted} ${id}` : wanted) + ending;
    taken.add(name.toLowerCase());
    return join(made, name);
  };
  for (const { note, file: kept, kind, title, id } of nodes) {
    const drawn = kind === 'draw' ? drawing(id) : null;
    if (drawn !== null) writeFileSync(freePath(id, title || 'Draw', '.excalidraw'), drawn);
    if (note?.text) writeFileSync(freePath(id, title || note.text.split('\n', 1)[0]!, '.md'), note.text);
    const copy = kept?.asset && join(folder, 'files', kept.asset);
    if (!copy || !existsSync(copy)) continue;
    const { name, ext } = parse(kept.name);
    await copyFile(copy, freePath(id, name, ext), constants.COPYFILE_FICLONE);
  }
  return made;
}
