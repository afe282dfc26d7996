// What a person does to the items of one machine.
import { nameProblem } from '../../shared/file-names.ts';
import { EngineError } from '../method.ts';
import type { Disk } from './disk.ts';
import { mustBeAbsolute } from './disks.ts';
import { INSIDE_ITSELF, refused, TAKEN } from './problems.ts';

export function checkedName(disk: Disk, name: string): string {
  const problem = nameProblem(name, disk.isWindows);
  if (problem) throw new EngineError('refused', problem);
  return name;
}

/** The person's home folder and what holds it are no items. */
export function checkedItem(disk: Disk, path: string): string {
  const full = mustBeAbsolute(disk, path);
  const { home, paths } = disk;
  if (home === full || home.startsWith(full.endsWith(paths.sep) ? full : full + paths.sep)) {
    throw refused('A pasta %@ não pode mudar de lugar nem ser apagada.', path);
  }
  return full;
}

export async function makeItem(disk: Disk, kind: 'mkdir' | 'touch', folder: string, name: string): Promise<void> {
  const path = disk.paths.join(mustBeAbsolute(disk, folder), checkedName(disk, name));
  await (kind === 'mkdir' ? disk.makeFolder(path) : disk.makeFile(path));
}

/** Answers the item's new path. */
export async function renameItem(disk: Disk, path: string, name: string): Promise<string> {
  const from = checkedItem(disk, path);
  const goal = disk.paths.join(disk.paths.dirname(from), checkedName(disk, name));
  if (goal !== from) await disk.move(from, goal);
  return goal;
}

/** Answers the item's new path. */
export async function moveItem(disk: Disk, path: string, into: string, name: string): Promise<string> {
  const from = checkedItem(disk, path);
  const folder = mustBeAbsolute(disk, into);
  const { real, goal } = await realGoal(disk, from, folder, checkedName(disk, name));
  if (goal === real) throw refused(TAKEN);
  const to = disk.paths.join(folder, name);
  await disk.move(from, to);
  return to;
}

export async function deleteItems(disk: Disk, paths: readonly string[]): Promise<void> {
  if (paths.length > 0) await disk.delete(paths.map((path) => checkedItem(disk, path)));
}

/** Where an item and its goal really are; an error for a goal inside of the item. */
export async function realGoal(
  disk: Disk,
  path: string,
  folder: string,
  name: string,
): Promise<{ real: string; goal: string }> {
  const { sep, join } = disk.paths;
  const [real, place] = await disk.real([path, `${folder}${sep}.`]);
  if (`${place}${sep}`.startsWith(`${real}${sep}`)) throw refused(INSIDE_ITSELF);
  return { real: real!, goal: join(place!, name) };
}
