// Icons of the first-run screen and of sessions that started outside.

import { drawing, type IconOptions, iconTable } from './drawing.ts';
import { lucide } from './lucide.ts';
import { icon } from './main-icons.ts';
import { maestroIcon } from './maestro-icons.ts';

/** A filled star with four tips, its sides pinched inward. */
export function sparkle(x: number, y: number, r: number): string {
  // Distance of each curve's control point from the centre, along both axes. At 0.5 the sides
  // would be straight lines between the tips; 0.18 pulls them well inward.
  const near = 0.18 * r;
  // Turns an offset from the centre into a coordinate pair. Rounding hides floating-point noise
  // and the unary plus drops trailing zeros: for sparkle(16.6, 4.6, 3.1) the top tip is "16.6
  // 1.5".
  const point = (dx: number, dy: number) => `${+(x + dx).toFixed(3)} ${+(y + dy).toFixed(3)}`;
  return (
    `<path fill="currentColor" stroke="none" d="M${point(0, -r)}Q${point(near, -near)} ${point(r, 0)}` +
    `Q${point(near, near)} ${point(0, r)}Q${point(-near, near)} ${point(-r, 0)}Q${point(-near, -near)} ${point(0, -r)}Z"/>`
  );
}

/**
 * The handle turns about 14.2,14.6, its own centre, so tilting it does not shift it.
 */
export const WAND_STARS =
  '<rect x="12.9" y="6.6" width="2.6" height="16" rx="1.3" transform="rotate(-45 14.2 14.6)"/>' +
  sparkle(16.6, 4.6, 3.1) +
  sparkle(4.8, 14.2, 1.9) +
  sparkle(8.2, 18.6, 1.4);

/**
 * Consulted after setupIcon's two special names, so a 'wand' or 'wandStars' key here would have no
 * effect.
 */
const PATHS6 = iconTable({
  split2: lucide['columns-2'],
  grid4: lucide['layout-grid'],
  check: lucide.check,
  arrowRight: lucide['arrow-right'],
  downCircle: lucide['circle-arrow-down'],
  warning: lucide['triangle-alert'],
  lock: lucide.lock,
  circleDashed: lucide['circle-dashed'],
  downToLine: lucide['arrow-down-to-line'],
  upForwardApp: lucide['square-arrow-out-up-right'],
  stack: lucide.layers,
  plug: `<g transform="rotate(-90 12 12)">${lucide.plug}</g>`,
  power: lucide.power,
  reload: lucide['rotate-cw'],
  chevronUp: lucide['chevron-up'],
  key: lucide.key,
});

export function setupIcon(name: string, size: number, options: IconOptions = {}): string {
  // Must come before the fallback, since icon() also knows 'wand' but draws it without the
  // mirroring.
  if (name === 'wand') return maestroIcon(name, size, options);
  // Spread order matters: { stroke: 2, rotate: 90 } yields stroke 2 and rotate 0.
  if (name === 'wandStars') return drawing(WAND_STARS, size, { stroke: 1.4, ...options, rotate: 0 });
  const body = PATHS6.get(name);
  return body ? drawing(body, size, { ...options, rotate: 0 }) : icon(name, size, options);
}
