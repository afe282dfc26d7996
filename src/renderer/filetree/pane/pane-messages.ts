// What the page of the file beside a tree asks for.

import { FONT_SIZES, type ViewerMessage } from '../../../shared/viewer.ts';
import { viewerFont } from '../../viewer/viewer-font.ts';
import type { FileTreeCard } from '../card.ts';
import { askAgents, askToResolve } from './ask-agents.ts';
import type { FilePane } from './file-pane.ts';

export async function heardFromPage(card: FileTreeCard, pane: FilePane, message: ViewerMessage): Promise<void> {
  const { editing, path, view } = pane;
  if (!view || editing.message(message)) return;
  switch (message.type) {
    case 'ready':
      pane.pageReady(view);
      break;
    case 'needText':
      if (message.path === path) pane.pageNeedsText();
      break;
    case 'close':
      await pane.closeByHand();
      break;
    case 'quickLook':
      card.actions.quickLook?.([{ target: card.spec.target, path, isFolder: false }]);
      break;
    case 'mode':
      card.change({ showsDiff: message.diff === true });
      break;
    case 'fontSize': {
      const { value } = message;
      if (value >= FONT_SIZES.least && value <= FONT_SIZES.most) viewerFont.size = value;
      break;
    }
    case 'ask':
      view.call('asked', await askAgents(card, path, message));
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
  card.actions.runGit?.({ kind: 'keep', side, path: repoPath });
}
