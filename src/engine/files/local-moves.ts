// Moves items of this computer. What is at the goal already stays, unless it is to be replaced.
import { randomBytes } from 'node:crypto';
import { chmod, link, lstat, readdir, rename, rm, unlink } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { told } from '../method.ts';
import { fromBytes, onDisk } from '../path-bytes.ts';
import { codeOf, taken } from './problems.ts';
import { STAGE } from './stage.ts';

export const itemAt = (path: string) => lstat(onDisk(path)).catch(() => null);

export const hiddenName = (): string => `${STAGE}${randomBytes(6).toString('hex')}`;

/** On a drive that does not tell capitals apart, another writing of a name leads to the same item. */
async function isSameItem(path: string, goal: string): Promise<boolean> {
  if (path === goal || path.toLowerCase() !== goal.toLowerCase()) return false;
  const [one, other] = await Promise.all([itemAt(path), itemAt(goal)]);
  return one !== null && one.ino === other?.ino && one.dev === other.dev;
}

/** Within one drive. The system itself sees to it that no file is overwritten, whoever else writes there meanwhile. */
export async function renameNew(path: string, goal: string): Promise<void> {
  const [from, to] = [onDisk(path), onDisk(goal)];
  const item = await lstat(from);
  if (await isSameItem(path, goal)) return rename(from, to);
  if (await itemAt(goal)) throw taken();
  if (item.isDirectory()) return rename(from, to);
  try {
    await link(from, to);
  } catch (error) {
    if (codeOf(error) === 'EEXIST') throw taken();
    if (codeOf(error) === 'EXDEV') throw error;
    return rename(from, to); // this drive knows no second names
  }
  await unlink(from).catch(async (error: unknown) => {
    await unlink(to);
    throw error;
  });
}

const WRITABLE = 0o200;

/** Nothing leaves a folder that may not be written to, nor does such a folder leave another: see `placeCopy`. */
export async function removeCopy(path: string): Promise<void> {
  await rm(onDisk(path), { recursive: true, force: true }).catch(async () => {
    await unlock(path);
    await rm(onDisk(path), { recursive: true, force: true });
  });
}

async function unlock(folder: string): Promise<void> {
  await chmod(onDisk(folder), 0o700);
  for (const item of await readdir(onDisk(folder), { withFileTypes: true, encoding: 'buffer' })) {
    if (item.isDirectory()) await unlock(join(folder, fromBytes(item.name)));
  }
}

/** A folder that may not be written to gets its rights back when it is in its place. */
export async function placeCopy(staged: string, goal: string, replace: boolean): Promise<void> {
  const item = await lstat(onDisk(staged));
  const isLocked = item.isDirectory() && (item.mode & WRITABLE) === 0;
  if (isLocked) await chmod(onDisk(staged), item.mode | WRITABLE);
  await (replace ? replaceItem(staged, goal) : renameNew(staged, goal));
  if (isLocked) await chmod(onDisk(goal), item.mode);
}

/** The old item goes only when the new one is in its place. */
async function replaceItem(staged: string, goal: string): Promise<void> {
  const old = await itemAt(goal);
  if (!old) return renameNew(staged, goal);
  const item = await lstat(onDisk(staged));
  if (!old.isDirectory() && !item.isDirectory()) return rename(onDisk(staged), onDisk(goal));
  const aside = join(dirname(goal), hiddenName());
  await rename(onDisk(goal), onDisk(aside));
  await renameNew(staged, goal).catch(async (error: unknown) => {
    await renameNew(aside, goal).catch(() => {
      throw told('failed', 'O que estava em %@ ficou em %@.', goal, aside);
    });
    throw error;
  });
  await removeCopy(aside);
}
