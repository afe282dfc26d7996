// Files of a tree as files of this computer. What lies on a server is copied here first, for as long as it is looked at.

import { FilePath } from '../../shared/file-paths.ts';
import { parseFilesList, type FileRef } from '../../shared/files.ts';
import { report } from '../../shared/report.ts';
import { LOCAL } from '../../shared/target.ts';
import type { LocalFile } from '../quicklook/look-item.ts';
import { whenFree } from '../ui/sheet.ts';
import type { FileTreeCard } from './card.ts';
import { ask } from './operations/operation.ts';
import { wholePaths } from './refs.ts';

const isDev = new URLSearchParams(location.search).get('variant') === 'dev';
const FOLDERS = ['.cache', isDev ? 'kestrun-desktop-dev' : 'kestrun-desktop', 'previews'];

/** An application may still show a copy that was opened in it. */
const KEPT_MS = 24 * 60 * 60_000;
let cleaned = false;

/** Files that cannot be brought here are left out; the copy says why. */
export async function lookFiles(card: FileTreeCard, refs: readonly FileRef[]): Promise<LocalFile[]> {
  const { host } = card;
  const wishedAt = performance.now();
  const files: LocalFile[] = [];
  let previews: string | null = null;
  for (const ref of refs) {
    if (ref.isFolder) continue;
    const name = FilePath.name(ref.path);
    if (ref.target.kind === 'local') {
      const [path = ref.path] = await wholePaths(host, LOCAL, [ref.path]);
      files.push({ name, path });
      continue;
    }
    previews ??= await previewsFolder(card);
    if (previews === null) continue;
    const copy = `${randomName()}-${name}`;
    const path = FilePath.join(previews, copy);
    const remove = () => void ask(card, { op: 'delete', paths: [path] }, LOCAL).catch(report);
    if (await host.copy(ref, LOCAL, previews, copy, true)) files.push({ name, path, remove });
  }
  await whenFree(wishedAt); // to be looked at, they take the keyboard
  return files;
}

const randomName = (): string => Array.from({ length: 8 }, () => Math.floor(Math.random() * 36).toString(36)).join('');

async function previewsFolder(card: FileTreeCard): Promise<string | null> {
  const [home = '~'] = await wholePaths(card.host, LOCAL, ['~']);
  if (home === '~') return null;
  let folder = home;
  for (const name of FOLDERS) {
    await ask(card, { op: 'mkdir', folder, name }, LOCAL); // it may be there
    folder = FilePath.join(folder, name);
  }
  if (!cleaned) await removeOld(card, folder);
  cleaned = true;
  return folder;
}

/** Copies that were opened elsewhere, where somebody may have written in them, or that a window left behind. */
async function removeOld(card: FileTreeCard, folder: string): Promise<void> {
  const reply = await card.host.request('files.list', { target: LOCAL, paths: [folder] });
  if ('err' in reply) return;
  const entries = parseFilesList(reply.ok).folders[folder]?.entries ?? [];
  const old = entries.filter(({ modified }) => (modified ?? 0) < Date.now() - KEPT_MS);
  if (old.length > 0) await ask(card, { op: 'trash', paths: old.map(({ path }) => path) }, LOCAL);
}
