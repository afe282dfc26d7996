import type { Parts } from './parts.ts';

/** One side panel shows at a time: whoever opens one closes the others first. */
export function closeSidePanels({
  attention,
  extras,
  history,
  sidebar,
}: Parts<'attention' | 'extras' | 'history' | 'sidebar'>): void {
  attention.bell.close(false);
  history.closePanel();
  extras.now?.cloud.closePanel();
  extras.now?.savedGroups.closePanel();
  sidebar.closePanels();
}
