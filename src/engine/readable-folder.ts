// What a person deletes goes to the system's trash as a folder that can be read without this program: the notes as texts,
// the whole in a file of its own.

import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Node } from '../shared/workspace.ts';
import { readableName } from './readable-name.ts';

export interface Deleted {
  readonly name: string;
  /** The file that holds the whole. */
  readonly file: string;
  readonly record: unknown;
  readonly nodes: readonly Node[];
}

/** Answers the folder's path. `folder`: the engine's folder of data. */
export function readableFolder(folder: string, { name, file, record, nodes }: Deleted): string {
  const goal = join(folder, 'deleted', readableName(name));
  let made = goal;
  for (let turn = 2; existsSync(made); turn++) made = `${goal} ${turn}`; // it may be on its way to the trash
  mkdirSync(made, { recursive: true, mode: 0o700 });
  writeFileSync(join(made, file), JSON.stringify(record, null, 2));
  const taken = new Set<string>();
  for (const { note, title, id } of nodes) {
    if (!note?.text) continue;
    const wanted = readableName(title || note.text.split('\n', 1)[0]!);
    const free = taken.has(wanted.toLowerCase()) ? `${wanted} ${id}` : wanted;
    taken.add(free.toLowerCase());
    writeFileSync(join(made, `${free}.md`), note.text);
  }
  return made;
}
