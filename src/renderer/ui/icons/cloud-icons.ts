// Icons of cloud accounts and saved groups.

import { drawing, type IconOptions, iconTable } from './drawing.ts';
import { lucide } from './lucide.ts';

/**
 * For strokes on top of a filled shape: in the icon's own colour they would not be seen against
 * it.
 */
const CUT = 'stroke="var(--icon-cut, #161827)"';
/**
 * Puts the attributes in at the first space only, right behind the tag name: `<circle cx=` becomes
 * `<circle fill="currentColor" stroke="none" cx=`. So it takes a single element that has
 * attributes.
 */
const filled = (shape: string) => shape.replace(' ', ' fill="currentColor" stroke="none" ');

/**
 * In the filled icons the order counts: the cut follows the shape, or the shape would cover it.
 */
const PATHS5 = iconTable({
  bookmark: lucide.bookmark,
  cloud: lucide.cloud,
  layers: lucide.layers,
  lock: lucide.lock,
  lockOpen: lucide['lock-open'],
  pin: '<path d="M18 8.5c0 4.2-6 9-6 9s-6-4.8-6-9a6 6 0 0 1 12 0Z"/><circle cx="12" cy="8.5" r="2"/><path d="M6.5 16.5C4.3 17 3 17.7 3 18.7c0 1.6 4 2.8 9 2.8s9-1.2 9-2.8c0-1-1.3-1.7-3.5-2.2"/>',
  personCheck: lucide['user-check'],
  warning: lucide['triangle-alert'],
  warningFill: `${filled('<path d="m21.73 18-8-14a2 2 0 0 0-3.48 0l-8 14A2 2 0 0 0 4 21h16a2 2 0 0 0 1.73-3"/>')}<path ${CUT} d="M12 9v4M12 17h.01"/>`,
  eye: lucide.eye,
  pencil: lucide.pencil,
  checkCircle: `${filled('<circle cx="12" cy="12" r="10"/>')}<path ${CUT} d="m8 12.3 2.7 2.7L16 9.5"/>`,
  check: lucide.check,
  openHere:
    '<path d="M11 4h6.5A2.5 2.5 0 0 1 20 6.5v11a2.5 2.5 0 0 1-2.5 2.5h-11A2.5 2.5 0 0 1 4 17.5V11M4 4l10.5 10.5M14.5 8.5v6h-6"/>',
  ellipsis:
    '<g fill="currentColor" stroke="none"><circle cx="5" cy="12" r="1.1"/><circle cx="12" cy="12" r="1.1"/><circle cx="19" cy="12" r="1.1"/></g>',
  note: lucide['sticky-note'],
  doc: lucide.file,
  text: lucide.type,
  scribble: '<path d="M3.5 15.5C6 9 9.5 5 11.5 6.5s-5 10-1.5 11 4.5-8.5 7.5-7.5-.5 6.5 3.5 5.5"/>',
  folder: lucide.folder,
  globe: lucide.globe,
  plus: lucide.plus,
  key: lucide.key,
  user: lucide.user,
  plug: lucide.plug,
});

/**
 * An unknown name gives an empty drawing that still takes up its size. `rotate` stands last and
 * overrules the caller's, so these icons are never turned.
 */
export function cloudIcon(name: string, size: number, options: IconOptions = {}): string {
  return drawing(PATHS5.get(name) ?? '', size, { ...options, rotate: 0 });
}
