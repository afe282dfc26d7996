// Icons of the note's formatting bar and of the bar of the selected card.

import { drawing, type IconOptions, iconTable } from './drawing.ts';
import { lucide } from './lucide.ts';
import { icon } from './main-icons.ts';

/**
 * Shared base for 'chat', which lays two short text lines over the bubbles.
 */
const TWO_BUBBLES = lucide['messages-square'];

/**
 * moreIcon looks here before the main set, so a key added here hides a main icon of the same name.
 */
const PATHS2 = iconTable({
  bold: lucide.bold,
  italic: lucide.italic,
  strike: lucide.strikethrough,
  terminalPlus:
    '<path d="M21 9.5V6a2.5 2.5 0 0 0-2.5-2.5h-13A2.5 2.5 0 0 0 3 6v10a2.5 2.5 0 0 0 2.5 2.5h5M7 8l2.5 2.5L7 13"/><circle cx="17.5" cy="17" r="4.5"/><path d="M17.5 15v4M15.5 17h4"/>',
  code: lucide['code-xml'],
  hash: lucide.hash,
  checklist: lucide['list-checks'],
  bullets: lucide.list,
  braces: lucide.braces,
  copy: lucide.copy,
  markdown: lucide['square-m'],
  hand: lucide.hand,
  duplicate: lucide['copy-plus'],
  reload: lucide['rotate-cw'],
  info: lucide.info,
  chat: `${TWO_BUBBLES}<path d="M5.5 5.5h7M5.5 8.5h4"/>`,
});

export function moreIcon(name: string, size: number, options: IconOptions = {}): string {
  // A miss hands the name and untouched options to icon(). A hit forces rotate to 0, because it is
  // spread last, so a caller's rotation takes effect just for names from the main set.
  const body = PATHS2.get(name);
  return body ? drawing(body, size, { ...options, rotate: 0 }) : icon(name, size, options);
}
