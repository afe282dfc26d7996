// What a person can do with the files of a tree, and with its repository.

import type { FileRef } from '../../shared/files.ts';
import { report } from '../../shared/report.ts';
import type { TreeActions } from './actions.ts';
import type { FileTreeCard } from './card.ts';
import { contextMenu } from './context-menu.ts';
import { gitMenu } from './git-menu.ts';
import { GitRunner } from './git-runner.ts';
import { lookFiles } from './look-files.ts';
import { copyInto, copyItems, duplicate, paste } from './operations/copy-items.ts';
import { deleteItems } from './operations/delete-items.ts';
import { copyPaths } from './operations/path-actions.ts';
import { beginRename } from './operations/rename.ts';
import { dropRefs } from './refs.ts';

/**
 * All actions are bound to this one card and share one GitRunner, so the menus, runGit and
 * concludeMerge work through the same instance.
 */
export function treeActions(card: FileTreeCard): TreeActions {
  const git = new GitRunner(card);
  // Callers get nothing to await: a rejection ends up in report. An exception thrown before there
  // is a promise still reaches the caller.
  const tell = (work: Promise<unknown>) => void work.catch(report);
  const look = async (refs: readonly FileRef[]) => {
    const files = await lookFiles(card, refs);
    // When lookFiles leaves nothing to show, quick look is not opened.
    if (files.length > 0) card.host.quickLook(files);
  };
  // dropRefs is called before anything is awaited, because a DataTransfer can be read only while
  // its event is being handled. An await ahead of it would lose the dropped data.
  const drop = async (data: DataTransfer, folder: string) => copyInto(card, await dropRefs(data), folder);
  return {
    openFile: ({ entry }, diff) => tell(card.filePane.open(entry.path, diff)),
    expectFile: ({ entry }) => card.filePane.reading.expect(entry),
    quickLook: (refs) => tell(look(refs)),
    rename: (item) => beginRename(card, item),
    copy: (refs) => tell(copyItems(card, refs)),
    copyPaths: (refs) => tell(copyPaths(card, refs)),
    paste: (folder) => tell(paste(card, folder)),
    duplicate: (refs) => tell(duplicate(card, refs)),
    remove: (refs) => tell(deleteItems(card, refs)),
    drop: (data, folder) => tell(drop(data, folder)),
    contextMenu: (clicked, at) => tell(contextMenu(card, git, clicked, at)),
    gitMenu: (anchor) => gitMenu(card, git, anchor),
    runGit: (action) => tell(git.run(action)),
    concludeMerge: () => git.concludeMerge(),
  };
}
