// Writes a file of this computer whole or not at all.
import { randomBytes } from 'node:crypto';
import { constants, type Stats } from 'node:fs';
import { access, link, lstat, open, readlink, rename, rm, stat, type FileHandle } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import type { FileVersion, FileWritten, VersionNow } from '../../shared/files.ts';
import { say } from '../../shared/said.ts';
import { EngineError, told } from '../method.ts';
import { fromBytes, onDisk } from '../path-bytes.ts';
import type { Programs } from '../programs.ts';
import type { Base } from './disk.ts';
import { about, codeOf, isMissing, taken } from './problems.ts';
import { STAGE } from './stage.ts';
import { versionOf, VersionSum } from './version.ts';

/**
 * A chain of 39 links still resolves, as the 40th read finds its end; with 40 links, or links that
 * lead in a circle, the loop runs out and the error follows.
 */
const MOST_LINKS = 40;
const PIECE = 1024 * 1024;

/** Where a chain of links ends, whether anything is there or not. */
export async function behindLinks(path: string): Promise<string> {
  let end = path;
  for (let links = 0; links < MOST_LINKS; links++) {
    // A file that is no link and a path with nothing there both fail here, and both are the end of
    // the chain.
    const goal = await readlink(onDisk(end), 'buffer').catch(() => null);
    if (!goal) return end;
    // A relative goal counts from the folder of its link: ../c in /a/b/link leads to /a/c.
    end = resolve(dirname(end), fromBytes(goal));
  }
  throw told('failed', 'Os links de %@ não levam a nada.', path);
}

/** Of a file of any size. */
export async function localVersion(path: string): Promise<VersionNow | null> {
  try {
    if (!(await stat(onDisk(path))).isFile()) return null; // a pipe would never end
    const file = await open(onDisk(path));
    try {
      const sum = new VersionSum();
      // One buffer serves every read, so memory stays the same for any size. It starts with
      // leftover memory and a read may fill only part of it: only the first bytesRead bytes count.
      const piece = Buffer.allocUnsafe(PIECE);
      let size = 0;
      for (let read = await file.read(piece); read.bytesRead > 0; read = await file.read(piece)) {
        sum.add(piece.subarray(0, read.bytesRead));
        size += read.bytesRead;
      }
      return { version: sum.version, size };
    } finally {
      await file.close();
    }
  } catch (error) {
    return isMissing(error) ? { missing: true } : null;
  }
}

export const stale = (current: VersionNow): EngineError =>
  new EngineError('stale', say('O arquivo mudou no disco desde que foi lido.'), current);

/**
 * Throws unless the disk still holds what the caller started from. A missing file counts as 'new';
 * one that cannot be read has no version to send along, so it fails without stale.
 */
async function checkBase(path: string, base: Base): Promise<void> {
  if (base === 'any') return;
  const now = await localVersion(path);
  const version: FileVersion | 'new' | null = now && ('missing' in now ? 'new' : now.version);
  if (version !== base) throw now ? stale(now) : told('failed', 'Não consegui ler %@.', path);
}

export function writeLocal(path: string, bytes: Buffer, base: Base, programs: Programs): Promise<FileWritten> {
  return about(path, async () => {
    const goal = await behindLinks(path);
    const before = await stat(onDisk(goal)).catch((error: unknown) => {
      if (codeOf(error) === 'ENOENT') return null;
      throw error;
    });
    if (before && !before.isFile()) throw told('failed', '%@ não é um arquivo comum.', path);
    if (before) await access(onDisk(goal), constants.W_OK); // a swap would not ask
    await checkBase(goal, base);
    // A swap gives the name a new file. With a second hard link, the other name would keep the old
    // content, so such a file is written in place. A file that does not exist yet counts as having
    // one name.
    const isBeside = (before?.nlink ?? 1) === 1 && (await writeBeside({ goal, before, base, programs }, bytes));
    if (!isBeside) await writeInPlace(goal, bytes);
    const { mtimeMs } = await stat(onDisk(goal));
    return { version: versionOf(bytes), size: bytes.length, modified: mtimeMs };
  });
}

async function fill(file: FileHandle, bytes: Buffer): Promise<void> {
  await file.writeFile(bytes);
  // The content must reach the disk before the rename, or a power cut could leave the name on an
  // unfinished file.
  await file.sync();
}

interface Written {
  readonly goal: string;
  readonly before: Stats | null;
  readonly base: Base;
  readonly programs: Programs;
}

/** Answers false when the new file could not have the old one's owner, or there may be no new file in this folder. */
async function writeBeside({ goal, before, base, programs }: Written, bytes: Buffer): Promise<boolean> {
  // In the goal's own folder, so that the rename stays within one drive.
  const name = join(dirname(goal), `${STAGE}${randomBytes(6).toString('hex')}`);
  const beside = onDisk(name);
  let file: FileHandle;
  try {
    // Contents of an existing file stay closed to others until its own rights are copied; a new
    // file gets the usual rights, less the umask.
    file = await open(beside, 'wx', before ? 0o600 : 0o666);
  } catch (error) {
    if (before && ['EACCES', 'EPERM'].includes(codeOf(error))) return false;
    throw error;
  }
  try {
    try {
      if (before && !(await takeOver(file, before))) return false;
      // rights of single people, which only this program can copy: without them the group would get the widest of them
      if (before) await programs.run(['cp', '--attributes-only', '--preserve=mode', '--', goal, name]).catch(() => {});
      await fill(file, bytes);
    } finally {
      await file.close();
    }
    // Writing took time since checkBase, so the time and size from before it are compared once
    // more, right ahead of the swap.
    if (before && base !== 'any') {
      const now = await lstat(onDisk(goal)).catch(() => null);
      if (now?.mtimeMs !== before.mtimeMs || now.size !== before.size) throw stale((await localVersion(goal))!);
    }
    if (before || base === 'any') await rename(beside, onDisk(goal));
    else await renameNewFile(beside, onDisk(goal));
    return true;
  } finally {
    // After a rename nothing is left under this name, which force allows; after a link this takes
    // away the second name.
    await rm(beside, { force: true });
  }
}

async function renameNewFile(beside: string | Buffer, goal: string | Buffer): Promise<void> {
  // Unlike a rename, a link fails when the goal exists, so a file made there meanwhile is not
  // overwritten.
  await link(beside, goal).catch((error: unknown) => {
    if (codeOf(error) === 'EEXIST') throw taken();
    return rename(beside, goal); // this drive knows no second names
  });
}

async function takeOver(file: FileHandle, { uid, gid, mode }: Stats): Promise<boolean> {
  const own = await file.stat();
  if (own.uid !== uid || own.gid !== gid) {
    const changed = await file.chown(uid, gid).then(
      () => true,
      () => false,
    );
    if (!changed) return false;
  }
  // Comes after chown, which may clear the setuid and setgid bits. The mask drops the file type:
  // 0o100644 becomes 0o644.
  await file.chmod(mode & 0o7777);
  return true;
}

/** For files that are known by several names or belong to others. What was there comes back when it fails. */
async function writeInPlace(goal: string, bytes: Buffer): Promise<void> {
  // Opens without emptying the file, so the old content can be read first and kept for putting
  // back.
  const file = await open(onDisk(goal), 'r+');
  try {
    const old = await file.readFile();
    const put = async (content: Buffer): Promise<void> => {
      // A write may take fewer bytes than asked, so the loop goes on from where it stopped.
      for (let at = 0; at < content.length;)
        at += (await file.write(content, at, content.length - at, at)).bytesWritten;
      // Ten bytes written over 25 would otherwise leave 15 old ones at the end.
      await file.truncate(content.length);
      await file.sync();
    };
    await put(bytes).catch(async (error: unknown) => {
      await put(old);
      throw error;
    });
  } finally {
    await file.close();
  }
}
