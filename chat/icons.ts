// The page's line drawings, 16 units across, in the colour of the text around them.
import { SPARK } from '../src/shared/voice/spark.ts';

/**
 * `size` is the drawn width and height, while the view box stays 16 by 16, so paths keep their
 * coordinates at any size. At size 12 a unit is 0.75 pixels, and the 1.35 stroke comes out at
 * about 1. Stroke and fill are inherited from the `svg`, and a shape may override them, as `stop`
 * does. An empty `className` leaves the attribute out. Screen readers skip the drawing, so a
 * meaning must be put on the element around it, as `faultMark` does.
 */
const draw = (size: number, body: string, className = ''): string =>
  `<svg${className && ` class="${className}"`} viewBox="0 0 16 16" width="${size}" height="${size}" fill="none" ` +
  `stroke="currentColor" stroke-width="1.35" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${body}</svg>`;

/**
 * The strings are built once, when the module loads. `icon` in `element.ts` parses each at its
 * first use and then clones the result, so a drawing is fixed from then on. The bodies go in as
 * markup, unescaped, and so have to be well formed. Only the two chevrons carry the class `turns`,
 * which lets a style tell them from the rest.
 */
export const ICONS = {
  copy: draw(
    14,
    '<rect x="5.5" y="5.5" width="8" height="8" rx="1.8"/><path d="M10.5 3.3A1.6 1.6 0 0 0 9 2.5H4.1a1.6 1.6 0 0 0-1.6 1.6V9a1.6 1.6 0 0 0 .8 1.5"/>',
  ),
  check: draw(12, '<path d="m3 8.6 3.3 3.2L13 4.5" stroke-width="1.7"/>'),
  chev: draw(12, '<path d="m6 3.8 4.2 4.2L6 12.2" stroke-width="1.5"/>', 'turns'),
  chevDown: draw(12, '<path d="m3.8 6 4.2 4.2L12.2 6" stroke-width="1.5"/>', 'turns'),
  think: draw(14, '<path d="M6.2 13.9h3.6M6.1 11.6c0-1-.5-1.6-1.1-2.3a4.3 4.3 0 1 1 6 0c-.6.7-1.1 1.3-1.1 2.3Z"/>'),
  terminal: draw(
    14,
    '<rect x="1.8" y="2.6" width="12.4" height="10.8" rx="2.2"/><path d="m4.8 6 2.1 2-2.1 2M8.6 10.2h2.6"/>',
  ),
  file: draw(
    14,
    '<path d="M9.2 1.9H4.7a1.6 1.6 0 0 0-1.6 1.6v9a1.6 1.6 0 0 0 1.6 1.6h6.6a1.6 1.6 0 0 0 1.6-1.6V5.6Z"/><path d="M9.1 2v3.7h3.7M5.8 8.6h4.4M5.8 11.1h3"/>',
  ),
  edit: draw(
    14,
    '<path d="M10.9 2.5a1.55 1.55 0 0 1 2.2 0l.4.4a1.55 1.55 0 0 1 0 2.2L6 12.6l-3.5.9.9-3.5ZM9.6 3.9l2.5 2.5"/>',
  ),
  search: draw(14, '<circle cx="7" cy="7" r="4.7"/><path d="m10.5 10.5 3.3 3.3"/>'),
  globe: draw(
    14,
    '<circle cx="8" cy="8" r="6.1"/><path d="M1.9 8h12.2M8 1.9c3.3 3.4 3.3 8.8 0 12.2-3.3-3.4-3.3-8.8 0-12.2Z"/>',
  ),
  list: draw(14, '<path d="m2.2 4.2 1 1 1.9-2M2.2 11l1 1 1.9-2M7.8 4.4h6M7.8 11.3h6"/>'),
  agents: draw(
    14,
    '<rect x="2.6" y="5.2" width="10.8" height="8" rx="2.4"/><path d="M8 5.2V2.6M6 8.6v1.2M10 8.6v1.2M1 8.6v1.6M15 8.6v1.6"/>',
  ),
  question: draw(
    14,
    '<circle cx="8" cy="8" r="6.1"/><path d="M6.2 6.3a1.85 1.85 0 0 1 3.6.6c0 1.2-1.8 1.5-1.8 2.4M8 11.3v.1"/>',
  ),
  plan: draw(14, '<path d="m1.9 4.1 3.9-1.7 4.4 1.7 3.9-1.7v9.5l-3.9 1.7-4.4-1.7-3.9 1.7ZM5.8 2.5v9.3M10.2 4.2v9.3"/>'),
  tool: draw(
    14,
    '<path d="M9.9 4.3a.7.7 0 0 0 0 1l.8.8a.7.7 0 0 0 1 0l2-2a4 4 0 0 1-5.3 4.9l-4.5 4.5a1.4 1.4 0 0 1-2-2L6.4 7a4 4 0 0 1 4.9-5.3Z"/>',
  ),
  info: draw(13, '<circle cx="8" cy="8" r="6.1"/><path d="M8 7.4v3.7M8 5v.1"/>'),
  warning: draw(
    13,
    '<path d="M6.9 2.6 1.6 11.8a1.25 1.25 0 0 0 1.1 1.9h10.6a1.25 1.25 0 0 0 1.1-1.9L9.1 2.6a1.25 1.25 0 0 0-2.2 0ZM8 6.3v3M8 11.5v.1"/>',
  ),
  cross: draw(12, '<path d="m4 4 8 8M12 4l-8 8" stroke-width="1.6"/>'),
  background: draw(14, '<path d="M8 1.9 1.8 5 8 8.1 14.2 5ZM1.8 8.1 8 11.2l6.2-3.1M1.8 11.1 8 14.2l6.2-3.1"/>'),
  arrowUp: draw(16, '<path d="M8 13V3.4M3.8 7.5 8 3.3l4.2 4.2" stroke-width="1.6"/>'),
  arrowDown: draw(16, '<path d="M8 3v9.6M3.8 8.5 8 12.7l4.2-4.2" stroke-width="1.5"/>'),
  stop: draw(16, '<rect x="4" y="4" width="8" height="8" rx="1.8" fill="currentColor" stroke="none"/>'),
  clip: draw(
    15,
    '<path d="m13.6 7.4-5.5 5.5a3.6 3.6 0 0 1-5.1-5.1l5.8-5.8a2.4 2.4 0 0 1 3.4 3.4l-5.8 5.8a1.2 1.2 0 0 1-1.7-1.7l5.3-5.3"/>',
  ),
  spark: draw(13, SPARK),
  undo: draw(13, '<path d="M5.8 2.9 2.6 6.1l3.2 3.2M3 6.1h6.2a3.9 3.9 0 0 1 0 7.8H6.4" stroke-width="1.5"/>'),
  microphone: draw(
    15,
    '<rect x="5.8" y="1.7" width="4.4" height="7.6" rx="2.2"/><path d="M3.2 7.6a4.8 4.8 0 0 0 9.6 0M8 12.4v2"/>',
  ),
} as const;

/**
 * Taken from the keys above, so a drawing added there is a valid name at once, and taking one out
 * makes the type checker point to its uses.
 */
export type IconName = keyof typeof ICONS;
