// Icons of file trees and of their git sheets.

import { drawing, type IconOptions, iconTable } from './drawing.ts';
import { lucide } from './lucide.ts';
import { SPARKLES } from './main-icons.ts';

/**
 * A filled bullet at x 5, left of the list lines, which start at x 9. It turns its own stroke off,
 * so a stroke set further out cannot widen it past radius 1.
 */
const DOT = (y: number) => `<circle cx="5" cy="${y}" r="1" fill="currentColor" stroke="none"/>`;

/**
 * The keys are what callers pass to `treeIcon`, and several differ from the lucide drawing behind
 * them: `commit` is circle-check, `fetch` is refresh-cw. Paths with a stroke-width of their own,
 * as in `list` and `branch`, keep it whatever stroke is inherited.
 */
const PATHS3 = iconTable({
  chevronLeft: lucide['chevron-left'],
  chevronRight: lucide['chevron-right'],
  chevronDown: lucide['chevron-down'],
  chevronUp: lucide['chevron-up'],
  reload: lucide['rotate-cw'],
  house: lucide.house,
  updown: lucide['chevrons-up-down'],
  list: `<path stroke-width="1.5" d="M9 6.5h11M9 12h11M9 17.5h11"/>${DOT(6.5)}${DOT(12)}${DOT(17.5)}`,
  decrease: '<path d="M4 7h16M7 12h10M10 17h4"/>',
  branch:
    '<path d="M12 21v-5c0-4-6-3.5-6-8.5M12 16c0-4 6-3.5 6-8.5"/><path fill="currentColor" stroke-width="1.2" d="m6 3.5 2.6 4H3.4ZM18 3.5l2.6 4h-5.2Z"/>',
  warning: lucide['triangle-alert'],
  search: lucide.search,
  folderPlus: lucide['folder-plus'],
  commit: lucide['circle-check'],
  pull: lucide['circle-arrow-down'],
  push: lucide['circle-arrow-up'],
  swap: lucide['arrow-left-right'],
  plusCircle: lucide['circle-plus'],
  merge: '<path d="M4.5 3.5 10.8 9.8A4 4 0 0 1 12 12.7V21M19.5 3.5 14 9M8.5 17.5 12 21l3.5-3.5"/>',
  fetch: lucide['refresh-cw'],
  stash:
    '<path d="M3 13h5l1.5 3h5l1.5-3h5v4.5a2.5 2.5 0 0 1-2.5 2.5h-13A2.5 2.5 0 0 1 3 17.5ZM12 3v7.5M9 7.7l3 3 3-3"/>',
  seal: lucide['badge-check'],
  xCircle: lucide['circle-x'],
  sparkles: SPARKLES,
  arrowRight: lucide['arrow-right'],
  xmark: lucide.x,
  copy: lucide.copy,
  terminal: lucide['square-terminal'],
  fileDown: lucide['file-down'],
  folder: lucide.folder,
  desktop: lucide.monitor,
  documents: lucide['file-text'],
  downloads: lucide.download,
  cloud: lucide.cloud,
});

/**
 * A name that the table lacks gives a drawing without shapes, not an error. The stroke of 1.8 also
 * applies when the options come without one.
 */
export function treeIcon(name: string, size: number, { stroke = 1.8 }: Pick<IconOptions, 'stroke'> = {}): string {
  return drawing(PATHS3.get(name) ?? '', size, { stroke });
}
