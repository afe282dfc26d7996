// Icons of side panels and their rows.

import { drawing, iconTable } from './drawing.ts';
import { lucide } from './lucide.ts';
import { icon } from './main-icons.ts';

/**
 * 'stack' is lucide's square-stack here but layers in setupIcon, so the same name draws
 * differently depending on the function called.
 */
const PATHS8 = iconTable({
  archive: lucide.archive,
  sessions: lucide.history,
  clock: lucide.clock,
  wand: lucide['wand-sparkles'],
  ellipsis:
    '<g fill="currentColor" stroke="none"><circle cx="5" cy="12" r="1.1"/><circle cx="12" cy="12" r="1.1"/><circle cx="19" cy="12" r="1.1"/></g>',
  arrowRight: lucide['arrow-right'],
  undo: lucide['rotate-ccw'],
  bubbles: lucide['messages-square'],
  copy: lucide.copy,
  stack: lucide['square-stack'],
  chevronDown: lucide['chevron-down'],
  close: lucide.x,
});

/**
 * Takes a bare stroke width instead of an options object, and applies it on both routes so that
 * fallback icons match the panel's own.
 */
export function hicon(name: string, size: number, stroke = 1.7): string {
  const body = PATHS8.get(name);
  return body ? drawing(body, size, { stroke }) : icon(name, size, { stroke });
}
