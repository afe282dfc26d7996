// Copies within this computer: in pieces, so that a large file can be stopped and its progress told.
import { constants, type Stats } from 'node:fs';
import {
  copyFile,
  lstat,
  mkdir,
  open,
  readdir,
  readlink,
  realpath,
  symlink,
  utimes,
  chmod,
  type FileHandle,
} from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { fromBytes, onDisk } from '../path-bytes.ts';
import type { CopyWatch } from './disk.ts';

/** Smaller files are copied by the system in one go. */
const SMALL = 16 * 1024 * 1024;
const PIECE = 4 * 1024 * 1024;
const { COPYFILE_EXCL, COPYFILE_FICLONE, COPYFILE_FICLONE_FORCE } = constants;

const namesIn = async (folder: string): Promise<string[]> =>
  (await readdir(onDisk(folder), 'buffer')).map((name) => fromBytes(name));

export async function weighLocal(path: string): Promise<number> {
  const item = await lstat(onDisk(path)).catch(() => null);
  if (!item?.isDirectory()) return item?.isFile() ? item.size : 0;
  let size = 0;
  for (const name of await namesIn(path).catch(() => [])) size += await weighLocal(join(path, name));
  return size;
}

/** Pipes, sockets and devices hold nothing that could be copied, and are left out. */
export async function copyLocal(path: string, goal: string, watch: CopyWatch): Promise<void> {
  if (!(await lstat(onDisk(path))).isSymbolicLink()) return copyItem(path, goal, watch);
  // from its new place a relative link would lead elsewhere; the way to it may itself go through links
  const folder = fromBytes(await realpath(onDisk(dirname(path)), 'buffer'));
  await symlink(onDisk(resolve(folder, fromBytes(await readlink(onDisk(path), 'buffer')))), onDisk(goal));
}

async function copyItem(path: string, goal: string, watch: CopyWatch): Promise<void> {
  watch.signal.throwIfAborted();
  const item = await lstat(onDisk(path));
  const to = onDisk(goal);
  if (item.isSymbolicLink()) return symlink(await readlink(onDisk(path), 'buffer'), to);
  if (item.isFile()) await copyBytes(path, goal, item, watch);
  else if (item.isDirectory()) {
    await mkdir(to, 0o700);
    for (const name of await namesIn(path)) await copyItem(join(path, name), join(goal, name), watch);
  } else return;
  await chmod(to, item.mode & 0o777);
  await utimes(to, item.atime, item.mtime);
}

async function copyBytes(path: string, goal: string, { size }: Stats, watch: CopyWatch): Promise<void> {
  const [from, to] = [onDisk(path), onDisk(goal)];
  const isCopied = await copyFile(
    from,
    to,
    COPYFILE_EXCL | (size < SMALL ? COPYFILE_FICLONE : COPYFILE_FICLONE_FORCE),
  ).then(
    () => true,
    (error: unknown) => {
      if (size < SMALL) throw error;
      return false; // the drive cannot share the bytes of two files
    },
  );
  if (isCopied) return watch.copied(size);
  const source = await open(from);
  try {
    const copy = await open(to, 'w');
    try {
      await inPieces(source, copy, watch);
    } finally {
      await copy.close();
    }
  } finally {
    await source.close();
  }
}

async function inPieces(source: FileHandle, copy: FileHandle, watch: CopyWatch): Promise<void> {
  const piece = Buffer.allocUnsafe(PIECE);
  for (;;) {
    watch.signal.throwIfAborted();
    const { bytesRead } = await source.read(piece, 0, PIECE, null);
    if (bytesRead === 0) return;
    for (let at = 0; at < bytesRead;) at += (await copy.write(piece, at, bytesRead - at)).bytesWritten;
    watch.copied(bytesRead);
  }
}
