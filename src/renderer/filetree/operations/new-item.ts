import { FilePath } from '../../../shared/file-paths.ts';
import { parseFilesList } from '../../../shared/files.ts';
import { sameTarget } from '../../../shared/target.ts';
import { t } from '../../base/i18n.ts';
import type { FileTreeCard } from '../card.ts';
import { operate } from './operation.ts';
import { beginRename } from './rename.ts';

/** Makes a file or a folder with a free name, which the person can change as soon as its row shows. */
export async function makeItem(card: FileTreeCard, folder: string, op: 'mkdir' | 'touch'): Promise<void> {
  const { root, target } = card.spec;
  const taken = new Set((card.model.children.get(folder) ?? []).map(({ entry }) => entry.name));
  if (folder !== root) card.folds.expand(folder);
  for (const name of await namesIn(card, folder)) taken.add(name);
  if (card.disposed || card.spec.root !== root || !sameTarget(card.spec.target, target)) return;
  const isFolder = op === 'mkdir';
  const wanted = isFolder ? t('nova pasta') : `${t('sem título')}.txt`;
  const name = FilePath.freeName(wanted, isFolder, taken);
  const path = FilePath.join(folder, name);
  card.arrivals.expect(path, (item) => beginRename(card, item));
  if (!(await operate(card, { op, folder, name }, [folder]))) card.arrivals.forget(path);
}

/** As the disk has them: the tree may never have listed the folder. */
async function namesIn({ host, spec }: FileTreeCard, folder: string): Promise<readonly string[]> {
  const reply = await host.request('files.list', { target: spec.target, paths: [folder] });
  if ('err' in reply) return [];
  try {
    return parseFilesList(reply.ok).folders[folder]?.entries.map(({ name }) => name) ?? [];
  } catch {
    return []; // the engine refuses a name that is taken
  }
}
