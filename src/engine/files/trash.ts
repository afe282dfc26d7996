// The trash of the Linux desktops. Each drive has its own, so that nothing is copied: the home folder's, or a folder at the
// top of the drive. Beside each item lies a note of where it was and when it went.
import { constants } from 'node:fs';
import { access, lstat, mkdir, rename, rm, stat, writeFile } from 'node:fs/promises';
import { userInfo } from 'node:os';
import { basename, dirname, join, relative } from 'node:path';
import { onDisk, toBytes } from '../path-bytes.ts';
import { codeOf } from './problems.ts';

interface Trash {
  readonly folder: string;
  /** Notes of other drives tell paths from here. */
  readonly top: string | null;
}

/** In such a folder people cannot remove each other's items. */
const STICKY = 0o1000;
/** In bytes; the note's name is longer. */
const LONGEST_NAME = 220;

const driveOf = async (path: string): Promise<number> => (await lstat(onDisk(path))).dev;

async function existingAbove(path: string): Promise<string> {
  let folder = path;
  while (folder !== dirname(folder) && !(await stat(onDisk(folder)).catch(() => null))) folder = dirname(folder);
  return folder;
}

/** The highest folder of the item's drive. */
async function topOf(path: string): Promise<string> {
  const drive = await driveOf(dirname(path));
  let top = dirname(path);
  while (top !== '/' && (await driveOf(dirname(top))) === drive) top = dirname(top);
  return top;
}

/** A folder that is really there and nobody else's: a link could lead the person's files elsewhere. */
async function ownFolder(path: string): Promise<boolean> {
  await mkdir(path, { mode: 0o700 }).catch(() => {});
  const folder = await lstat(path).catch(() => null);
  return folder?.isDirectory() === true && folder.uid === userInfo().uid;
}

/** null: nothing from there can go to a trash. `path` is free of links but for its last part. */
async function trashFor(path: string, home: string): Promise<Trash | null> {
  const homeTrash = join(process.env.XDG_DATA_HOME || join(home, '.local/share'), 'Trash');
  const drive = await driveOf(path);
  if ((await driveOf(dirname(path))) !== drive) return null; // a drive itself
  if ((await stat(await existingAbove(homeTrash))).dev === drive) {
    await mkdir(homeTrash, { recursive: true, mode: 0o700 });
    return { folder: homeTrash, top: null };
  }
  const top = await topOf(path);
  const { uid } = userInfo();
  const shared = await lstat(join(top, '.Trash')).catch(() => null);
  const isShared = shared?.isDirectory() === true && (shared.mode & STICKY) !== 0;
  for (const folder of [...(isShared ? [join(top, '.Trash', String(uid))] : []), join(top, `.Trash-${uid}`)]) {
    if (await ownFolder(folder)) return { folder, top };
  }
  return null;
}

const escaped = (path: string): string =>
  toBytes(path)
    .toString('latin1')
    .replace(/[^A-Za-z0-9/._~-]/g, (byte) => `%${byte.charCodeAt(0).toString(16).toUpperCase().padStart(2, '0')}`);

function timeNow(): string {
  const now = new Date();
  return new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString().slice(0, 19);
}

/** Answers false when the item can only be deleted for ever. Other errors pass. */
export async function toTrash(path: string, home: string): Promise<boolean> {
  await access(onDisk(dirname(path)), constants.W_OK);
  const trash = await trashFor(path, home).catch(() => null);
  if (!trash) return false;
  const [files, notes] = [join(trash.folder, 'files'), join(trash.folder, 'info')];
  try {
    for (const folder of [files, notes]) await mkdir(folder, { recursive: true, mode: 0o700 });
  } catch {
    return false;
  }
  const where = trash.top === null ? path : relative(trash.top, path);
  const text = `[Trash Info]\nPath=${escaped(where)}\nDeletionDate=${timeNow()}\n`;
  let shown = basename(path);
  while (toBytes(shown).length > LONGEST_NAME) shown = shown.slice(0, -1);
  for (let number = 1; ; number++) {
    const name = shown + (number === 1 ? '' : `.${number}`);
    const note = onDisk(join(notes, `${name}.trashinfo`));
    try {
      await writeFile(note, text, { flag: 'wx', mode: 0o600 });
    } catch (error) {
      if (codeOf(error) === 'EEXIST') continue;
      return false;
    }
    const place = onDisk(join(files, name));
    if (await lstat(place).catch(() => null)) {
      await rm(note, { force: true });
      continue; // without a note, but somebody's all the same
    }
    try {
      await rename(onDisk(path), place);
      return true;
    } catch (error) {
      await rm(note, { force: true });
      if (codeOf(error) === 'EXDEV') return false;
      throw error;
    }
  }
}
