// What the page of the file beside a tree asks for beyond what every open file does.

import type { ViewerMessage } from '../../../shared/viewer.ts';
import type { FileTreeCard } from '../card.ts';
import { askAgents, askToResolve } from './ask-agents.ts';
import type { FilePane } from './file-pane.ts';

export async function heardFromPage(card: FileTreeCard, pane: FilePane, message: ViewerMessage): Promise<void> {
  const { page, path } = pane;
  switch (message.type) {
    case 'ready':
      pane.pageReady();
      break;
    case 'mode':
      card.change({ showsDiff: message.diff === true });
      break;
    case 'ask':
      page?.view.call('asked', await askAgents(card, path, message));
      break;
    case 'keep':
      await keep(card, pane, message.side === 'theirs' ? 'theirs' : 'ours');
      break;
    case 'resolve':
      if (typeof message.agent === 'string') await askToResolve(card, path, pane.reading.conflicts, message.agent);
  }
}

/** Git writes the file, so what is unsaved in it is settled first. */
async function keep(card: FileTreeCard, pane: FilePane, side: 'ours' | 'theirs'): Promise<void> {
  const repoPath = card.model.repoPath(pane.path);
  if (repoPath === null || (pane.isDirty && !(await pane.settle()))) return;
  card.actions.runGit({ kind: 'keep', side, path: repoPath });
}
