/*
 * Lets the editing code of the viewer work on a card and its pane. Target, path and readiness are
 * getters, so each use sees the present state. While the pane has no view, the path is null, it is
 * not ready, and `call` does nothing.
 */
import type { PaneEditingHost } from '../../viewer/pane-editing.ts';
import type { ViewerPane } from '../../viewer/viewer-pane.ts';
import type { FileTreeCard } from '../card.ts';
import type { FilePane } from './file-pane.ts';

/** What an edit in the file beside a tree asks of the card. */
export function editingHost(card: FileTreeCard, pane: FilePane): PaneEditingHost {
  return {
    request: (method, params) => card.host.request(method, params),
    get target() {
      return card.spec.target;
    },
    get path() {
      return pane.view ? pane.path : null;
    },
    get ready() {
      return pane.view?.isReady === true;
    },
    call: ((fn, arg) => pane.view?.call(fn, arg)) as ViewerPane['call'],
    dirtyChanged: (dirty) => pane.dirtyChanged(dirty),
    focusChanged: () => card.poll.editingChanged(),
    saved: (folder) => card.host.refreshTrees([folder], card.spec.target),
    // True keeps the scroll position, since it is the same file.
    reload: () => pane.reading.now(true),
  };
}
