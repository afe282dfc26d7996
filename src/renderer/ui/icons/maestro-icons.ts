// Icons of agents that direct others, and of what they ask for.

import { drawing, type IconOptions, iconTable } from './drawing.ts';
import { lucide } from './lucide.ts';

const PATHS4 = iconTable({
  wand: `<g transform="matrix(-1 0 0 1 24 0)">${lucide['wand-sparkles']}</g>`,
  idCard: lucide['id-card'],
  bubbles: lucide['messages-square'],
  shieldCheck: lucide['shield-check'],
  shieldAlert: lucide['shield-alert'],
});

export function maestroIcon(name: string, size: number, options: IconOptions = {}): string {
  return drawing(PATHS4.get(name) ?? '', size, { ...options, rotate: 0 });
}
