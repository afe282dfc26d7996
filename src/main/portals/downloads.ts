// Files that web pages give: they arrive under a name that nobody chose, and get their own once they are whole.
import { constants, copyFileSync, linkSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join, parse } from 'node:path';
import type { Environment } from '../../shared/engine-place.ts';
import { movedFolder } from '../../shared/user-folders.ts';
import { cleanFileName } from '../file-names.ts';

export function downloadsFolder(env: Environment, home: string): string {
  if (env.KEST_DOWNLOADS_DIR) return env.KEST_DOWNLOADS_DIR;
  let settings = '';
  try {
    settings = readFileSync(join(env.XDG_CONFIG_HOME || join(home, '.config'), 'user-dirs.dirs'), 'utf8');
  } catch {
    // this desktop has none
  }
  return movedFolder(settings, 'DOWNLOAD', home) ?? join(home, 'Downloads');
}

/** Moves the file into the folder, never over another one. Answers its new path. */
export function keepDownload(arrived: string, folder: string, name: string): string {
  mkdirSync(folder, { recursive: true });
  const { name: stem, ext } = parse(cleanFileName(name));
  for (let number = 1; ; number++) {
    const path = join(folder, number === 1 ? stem + ext : `${stem} (${number})${ext}`);
    try {
      place(arrived, path);
      rmSync(arrived);
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

function place(from: string, to: string): void {
  try {
    linkSync(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') throw error;
    copyFileSync(from, to, constants.COPYFILE_EXCL); // on another disk, or one that knows no links
  }
}
