// The folders that everybody has on this computer, where they are now.
import { readFile, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, join } from 'node:path';
import type { FolderPlace } from '../../shared/files.ts';
import { movedFolder } from '../../shared/user-folders.ts';

type Environment = Readonly<Record<string, string | undefined>>;

const STANDARD = { desktop: 'Desktop', documents: 'Documents', downloads: 'Downloads' } as const;
/** How the Linux desktops call them. */
const DESKTOP_NAMES = { desktop: 'DESKTOP', documents: 'DOCUMENTS', downloads: 'DOWNLOAD' } as const;

export async function folderPlaces(env: Environment, home = homedir()): Promise<FolderPlace[]> {
  const settings = await readFile(join(env.XDG_CONFIG_HOME || join(home, '.config'), 'user-dirs.dirs'), 'utf8').catch(
    () => '',
  );
  const common = (['desktop', 'documents', 'downloads'] as const).map((kind) => ({
    kind,
    path: movedFolder(settings, DESKTOP_NAMES[kind], home) ?? join(home, STANDARD[kind]),
  }));
  const cloud = process.platform === 'win32' && env.OneDrive ? [{ kind: 'onedrive', path: env.OneDrive }] : [];
  const places = await Promise.all(
    [{ kind: 'home', path: home }, ...common, ...cloud].map(async ({ kind, path }) => {
      const isThere = await stat(path).then(
        (found) => found.isDirectory(),
        () => false,
      );
      // a desktop that a person does without is set to the home folder
      return isThere && (kind === 'home' || path !== home) ? [{ kind, name: basename(path), path }] : [];
    }),
  );
  return places.flat();
}
