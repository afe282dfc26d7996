/*
 * Stores the announced feature names, then brings the page's buttons, the sidebar, the history,
 * the boards and the voice part in line with them.
 */
import { has, setFeatures } from '../base/features.ts';
import { byId } from '../ui/element.ts';
import type { Parts } from './parts.ts';

/** Switches parts of the window on and off by what the engine announced. */
export function applyFeatures(
  names: readonly string[],
  {
    attention,
    canvas,
    extras,
    history,
    keys,
    sidebar,
    tools,
  }: Parts<'attention' | 'canvas' | 'extras' | 'history' | 'keys' | 'sidebar' | 'tools'>,
): void {
  // Must come first, because the `has` calls below answer from this list.
  setFeatures(names);
  document.body.classList.toggle('cables-on', has('cables'));
  byId('leader-d').hidden = !keys.handles('newNote');
  byId('leader-j').hidden = !has('attention');
  tools.offer();
  byId('tool-attach').hidden = !has('attachments');
  byId('board-tools').hidden = !has('board');
  sidebar.offer();
  history.setEnabled(has('history'));
  // Whether a card kind shows can depend on a feature, so boards already made are drawn again.
  for (const board of canvas.boards.values()) board.render();
  attention.offer();
  extras.now?.voice.refresh();
}
