import { FilePath } from '../../../shared/file-paths.ts';
import { parseFilesList } from '../../../shared/files.ts';
import { sameTarget } from '../../../shared/target.ts';
import { t } from '../../base/i18n.ts';
import { whenWhole } from '../../ui/half-typed.ts';
import { typeAhead } from '../../ui/type-ahead.ts';
import type { FileTreeCard } from '../card.ts';
import type { TreeItem } from '../tree-item.ts';
import { showOnlyChanged } from '../view-menu.ts';
import { operate } from './operation.ts';
import { beginRename } from './rename.ts';

/** After so long nobody waits for the row: git may ignore the file while only changes show. */
const PATIENCE_MS = 5000;

/** Makes a file or a folder with a free name. The person can write another one at once, though its row comes a little later. */
export async function makeItem(card: FileTreeCard, folder: string, op: 'mkdir' | 'touch'): Promise<void> {
  const { root, target } = card.spec;
  const isFolder = op === 'mkdir';
  if (card.model.isFiltering) card.filter.end();
  if (isFolder && card.model.onlyChanged) showOnlyChanged(card, false); // an empty folder is no change
  const typed = typeAhead(card.column);
  const taken = new Set((card.model.children.get(folder) ?? []).map(({ entry }) => entry.name));
  if (folder !== root) card.folds.expand(folder);
  for (const name of await namesIn(card, folder)) taken.add(name);
  if (card.disposed || card.spec.root !== root || !sameTarget(card.spec.target, target)) return void typed();
  const wanted = isFolder ? t('nova pasta') : `${t('sem título')}.txt`;
  const name = FilePath.freeName(wanted, isFolder, taken);
  const path = FilePath.join(folder, name);
  const arrived = (item: TreeItem): void => {
    const text = typed();
    if (!typed.left) beginRename(card, item, text); // else the person has gone on
  };
  const giveUp = (): void => {
    card.arrivals.forget(path);
    typed();
  };
  card.arrivals.expect(path, (item) => whenWhole(() => arrived(item)));
  if (await operate(card, { op, folder, name }, [folder])) setTimeout(giveUp, PATIENCE_MS);
  else giveUp();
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
