/*
 * Connects the page that shows a file to its card and pane: requests, toasts and zoom go to the
 * card's host, while edits, focus, closing and messages go to the pane. Target, path and file name
 * are read at each use, so they follow a move.
 */
import { report } from '../../../shared/report.ts';
import type { FilePageHost } from '../../viewer/file-page.ts';
import type { FileTreeCard } from '../card.ts';
import type { FilePane } from './file-pane.ts';
import { heardFromPage } from './pane-messages.ts';

/** What the page of the file beside a tree asks of the card. */
export function paneHost(card: FileTreeCard, pane: FilePane): FilePageHost {
  const { host, id } = card;
  return {
    card: id,
    request: host.request,
    toast: host.toast,
    get target() {
      return card.spec.target;
    },
    get path() {
      // An empty path means that no file is open.
      return pane.path || null;
    },
    get fileName() {
      return pane.fileName;
    },
    reload: () => pane.reload(),
    close: () => void pane.closeByHand().catch(report),
    quickLook: () => card.actions.quickLook([{ target: card.spec.target, path: pane.path, isFolder: false }]),
    touched: () => host.touched(id),
    zoom: (...wheel) => host.zoom(id, ...wheel),
    dirtyChanged: (dirty) => pane.dirtyChanged(dirty),
    focusChanged: () => pane.focusChanged(),
    saved: (folder) => host.refreshTrees([folder], card.spec.target),
    // The page does not wait for an answer, so a failure is reported here.
    heard: (message) => void heardFromPage(card, pane, message).catch(report),
  };
}
