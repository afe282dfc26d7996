// Complete drawings of forms and sheets, put in as they are.

import { drawing } from './drawing.ts';
import { lucide } from './lucide.ts';

/**
 * Bodies here are drawn on 16 units, not on the 24 that `drawing` takes by default. One from
 * lucide has to pass 24 as its grid or be scaled down.
 */
const drawn = (size: number, stroke: number, body: string, grid = 16) => drawing(body, size, { stroke, grid });

/**
 * Shared by `warning` and `alert`, which differ in size and stroke.
 */
const TRIANGLE =
  '<path d="M7.1 2.6 1.7 12a1.05 1.05 0 0 0 .9 1.6h10.8a1.05 1.05 0 0 0 .9-1.6L8.9 2.6a1.05 1.05 0 0 0-1.8 0ZM8 6.3v3.1M8 11.5h.01"/>';

/**
 * Finished markup, made once on loading, so size and stroke are fixed for each entry. `claude`
 * fits a body of 24 units into 16 by scaling it to two thirds; its stroke of 2.1 shrinks along to
 * 1.4, like its neighbours'. `cursor` and `antigravity` keep the grid of 24 instead: a stroke of 2
 * at size 18 is 1.5 pixels, close to the 1.575 that 1.4 gives on 16 units.
 */
export const ICONS = {
  terminal: drawn(
    18,
    1.4,
    '<rect x="1.8" y="2.5" width="12.4" height="11" rx="2.3"/><path d="m4.7 6 2 2-2 2M8.4 10.2h2.9"/>',
  ),
  server: drawn(
    18,
    1.4,
    '<rect x="1.8" y="2.2" width="12.4" height="5" rx="1.5"/><rect x="1.8" y="8.8" width="12.4" height="5" rx="1.5"/><path d="M4.5 4.7h.01M4.5 11.3h.01"/>',
  ),
  computer: drawn(18, 1.4, '<rect x="2" y="2.6" width="12" height="8.2" rx="1.6"/><path d="M5.3 13.5h5.4"/>'),
  warning: drawn(18, 1.4, TRIANGLE),
  claude: drawn(18, 1.4, `<g transform="scale(.66667)" stroke-width="2.1">${lucide.badge}</g>`),
  codex: drawn(
    18,
    1.4,
    '<path d="M6 2.5c-1.7 0-2.5.8-2.5 2.3S3.2 7.4 1.9 8c1.3.6 1.6 1.7 1.6 3.2s.8 2.3 2.5 2.3M10 2.5c1.7 0 2.5.8 2.5 2.3s.3 2.6 1.6 3.2c-1.3.6-1.6 1.7-1.6 3.2s-.8 2.3-2.5 2.3M8 5.5v5"/>',
  ),
  cursor: drawn(18, 2, lucide['mouse-pointer-2'], 24),
  antigravity: drawn(18, 2, lucide['circle-arrow-up'], 24),
  shield: drawn(
    13,
    1.5,
    '<path d="m8 1.7 5.2 1.9v4c0 3.3-2.2 5.5-5.2 6.8-3-1.3-5.2-3.5-5.2-6.8v-4ZM5.7 7.9l1.7 1.7 3-3.3"/>',
  ),
  check: drawn(14, 1.6, '<circle cx="8" cy="8" r="6.3"/><path d="m5.4 8.2 1.9 1.9 3.4-3.8"/>'),
  alert: drawn(14, 1.6, TRIANGLE),
  folder: drawn(
    15,
    1.4,
    '<path d="M14.2 12V6.2a1.5 1.5 0 0 0-1.5-1.5H8.2L6.7 2.9a1.1 1.1 0 0 0-.9-.4H3.3a1.5 1.5 0 0 0-1.5 1.5v8a1.5 1.5 0 0 0 1.5 1.5h9.4a1.5 1.5 0 0 0 1.5-1.5Z"/>',
  ),
  plug: drawn(
    14,
    1.5,
    '<path d="M6.5 4H5.7A2.7 2.7 0 0 0 3 6.7v2.6A2.7 2.7 0 0 0 5.7 12h.8ZM3 8H.8M9.5 4h.8A2.7 2.7 0 0 1 13 6.7v2.6a2.7 2.7 0 0 1-2.7 2.7h-.8ZM13 8h2.2"/>',
  ),
} as const;
