// The main set: tools, menus, sidebar, workspaces, terminals.

import { drawing, type IconOptions, iconTable } from './drawing.ts';
import { lucide } from './lucide.ts';

/**
 * One large star centred on 12,12, then two small plus signs: the arms at 20,4 are 2 units long
 * and those at 4,20 are 1.5. No part sets a fill or stroke, so the colours come from the element
 * that wraps it.
 */
export const SPARKLES =
  '<path d="M11 2.8a1 1 0 0 1 2 0l1 5.6a2 2 0 0 0 1.6 1.6l5.6 1a1 1 0 0 1 0 2l-5.6 1a2 2 0 0 0-1.6 1.6l-1 5.6a1 1 0 0 1-2 0l-1-5.6A2 2 0 0 0 8.4 14l-5.6-1a1 1 0 0 1 0-2l5.6-1A2 2 0 0 0 10 8.4Z"/><path d="M20 2v4M22 4h-4M4 18.5v3M5.5 20h-3"/>';

/**
 * Maps the names that icon() accepts to SVG markup. Names are the app's own and can differ from
 * lucide's: 'branch' draws lucide's split, while 'split' draws columns-3. Solid parts set fill and
 * stroke themselves to override what they would inherit. For folderFill, replace() changes just
 * the first '<path' in the folder markup, so a later path would stay an outline. moreIcon, hicon
 * and setupIcon fall back to this table, so renaming a key here also affects names passed to them.
 */
const PATHS = iconTable({
  pointer:
    '<path fill="currentColor" stroke="none" d="M13.1 3.3 19.4 19a1.15 1.15 0 0 1-1.6 1.5L12 17.7l-5.8 2.8A1.15 1.15 0 0 1 4.6 19l6.3-15.7a1.2 1.2 0 0 1 2.2 0Z"/>',
  terminal: lucide['square-terminal'],
  scroll: lucide['scroll-text'],
  rename: lucide['square-pen'],
  branch: lucide.split,
  focus:
    '<rect x="3" y="4" width="18" height="16" rx="3"/><rect x="7.5" y="8.25" width="9" height="7.5" rx="1.5" fill="currentColor" stroke="none"/>',
  grid: lucide['layout-grid'],
  trash: lucide['trash-2'],
  squareDashed: lucide['square-dashed'],
  group:
    '<path d="M4 8V6.5A2.5 2.5 0 0 1 6.5 4H8M12 4h1.5A2.5 2.5 0 0 1 16 6.5M4 12v1.5A2.5 2.5 0 0 0 6.5 16"/><rect x="9" y="9" width="11.5" height="11.5" rx="2.8" fill="currentColor" stroke="none"/>',
  ungroup:
    '<path d="M15 9V5.5A2.5 2.5 0 0 0 12.5 3h-7A2.5 2.5 0 0 0 3 5.5v7A2.5 2.5 0 0 0 5.5 15H9M15 9h3.5a2.5 2.5 0 0 1 2.5 2.5v7a2.5 2.5 0 0 1-2.5 2.5h-7A2.5 2.5 0 0 1 9 18.5V15"/><path stroke-linecap="butt" stroke-dasharray="1.6 1.7" d="M9 15V9h6v6Z"/>',
  binder:
    '<rect x="4.5" y="3" width="16" height="18" rx="2.5"/><path d="M8.5 3v18M2.5 7.5h4M2.5 12h4M2.5 16.5h4M12 8h5M12 12h3.5"/>',
  split: lucide['columns-3'],
  moveTo: lucide['square-arrow-right'],
  expand: lucide['maximize-2'],
  minus: lucide.minus,
  plus: lucide.plus,
  check: lucide.check,
  search: lucide.search,
  sidebar:
    '<rect x="3" y="4" width="18" height="16" rx="3"/><path d="M10 4v16"/><path stroke-width="1.4" d="M5.7 8h1.8M5.7 11h1.8M5.7 14h1.8"/>',
  chevronDown: lucide['chevron-down'],
  chevronRight: lucide['chevron-right'],
  gear: lucide.settings,
  moon: lucide.moon,
  sleep: '<path d="M18.4 14.2A7.5 7.5 0 1 1 9.8 5.6a6.3 6.3 0 0 0 8.6 8.6ZM15.5 3H21l-5.5 5.5H21"/>',
  sun: lucide.sun,
  contrast: '<circle cx="12" cy="12" r="9"/><path fill="currentColor" stroke="none" d="M12 3a9 9 0 0 0 0 18Z"/>',
  globe: lucide.globe,
  folder: lucide.folder,
  folderFill: lucide.folder.replace('<path', '<path fill="currentColor" stroke="none"'),
  bell: lucide.bell,
  folderPlus: lucide['folder-plus'],
  download: lucide.download,
  laptop: lucide.laptop,
  server: lucide.server,
  seal: lucide.badge,
  brain: lucide.brain,
  mousePointer2: lucide['mouse-pointer-2'],
  circleArrowUp: lucide['circle-arrow-up'],
  sparkles: SPARKLES,
  ladybug: lucide.bug,
  package: lucide.package,
  docSearch: lucide['file-search'],
  wand: lucide['wand-sparkles'],
  building: lucide['building-2'],
  landmark: lucide.landmark,
  briefcase: lucide.briefcase,
  person: lucide.user,
  house: lucide.house,
  chart: lucide['chart-column'],
  cart: lucide['shopping-cart'],
  leaf: lucide.leaf,
  bolt: lucide.zap,
  cloud: lucide.cloud,
  cpu: lucide.cpu,
  flask: lucide['flask-conical'],
  phone: lucide.smartphone,
  graduation: lucide['graduation-cap'],
  hammer: lucide.hammer,
  medical: lucide['briefcase-medical'],
  creditcard: lucide['credit-card'],
  book: lucide.book,
  users: lucide.users,
  gift: lucide.gift,
  star: lucide.star,
  app: '<rect x="3" y="4" width="18" height="16" rx="3"/><path d="M3 9h18"/><circle cx="17.75" cy="6.5" r="1" fill="currentColor" stroke="none"/>',
});

/** A name that the set lacks draws the dashed square. */
export function icon(name: string, size: number, options?: IconOptions): string {
  // The non-null assertion relies on PATHS keeping its 'squareDashed' entry; without it, an
  // unknown name would pass undefined to drawing. Options go through unchanged, including any
  // rotate, which the other icon functions override for their own drawings.
  return drawing(PATHS.get(name) ?? PATHS.get('squareDashed')!, size, options);
}

// Workspaces and terminals store a symbol's name; these maps tell which icon it is drawn with.

const WORKSPACE_SYMBOLS = new Map([
  ['building.2', 'building'],
  ['building.columns', 'landmark'],
  ['briefcase', 'briefcase'],
  ['person', 'person'],
  ['house', 'house'],
  ['hammer', 'hammer'],
  ['chart.bar', 'chart'],
  ['cart', 'cart'],
  ['cross.case', 'medical'],
  ['graduationcap', 'graduation'],
  ['leaf', 'leaf'],
  ['bolt', 'bolt'],
  ['cpu', 'cpu'],
  ['cloud', 'cloud'],
  ['server.rack', 'server'],
  ['flask', 'flask'],
  ['iphone', 'phone'],
  ['globe', 'globe'],
  ['apple.terminal', 'terminal'],
  ['terminal', 'terminal'],
  ['app.badge', 'app'],
  ['square.grid.2x2', 'grid'],
  ['creditcard', 'creditcard'],
  ['book', 'book'],
  ['star', 'star'],
]);

/**
 * Returns a name for icon(), not markup, so a stored symbol takes two lookups: 'chart.bar' gives
 * 'chart' here, and PATHS turns 'chart' into lucide's chart-column. Each value in the map must
 * therefore be a key of PATHS, or the dashed square appears.
 */
export function workspaceIcon(symbol?: string | null): string {
  // Null, undefined and unknown symbols all miss the map and end at 'building', the same result as
  // 'building.2'.
  return WORKSPACE_SYMBOLS.get(symbol ?? '') ?? 'building';
}

/** The symbols offered for a terminal card, in this order. */
export const TERMINAL_ICONS: readonly string[] = [
  'seal',
  'brain',
  'apple.terminal',
  'sparkles',
  'hammer',
  'ladybug',
  'server.rack',
  'globe',
  'shippingbox',
  'cpu',
  'doc.text.magnifyingglass',
  'wand.and.stars',
];

/**
 * Covers every symbol in TERMINAL_ICONS, and a new one offered there needs an entry here too. It
 * also accepts 'terminal', 'cursorarrow.rays' and 'arrow.up.circle', which are not offered but
 * still get a drawing when a card has them stored.
 */
const TERMINAL_SYMBOLS = new Map([
  ['seal', 'seal'],
  ['brain', 'brain'],
  ['apple.terminal', 'terminal'],
  ['terminal', 'terminal'],
  ['sparkles', 'sparkles'],
  ['hammer', 'hammer'],
  ['ladybug', 'ladybug'],
  ['server.rack', 'server'],
  ['globe', 'globe'],
  ['shippingbox', 'package'],
  ['cpu', 'cpu'],
  ['doc.text.magnifyingglass', 'docSearch'],
  ['wand.and.stars', 'wand'],
  ['cursorarrow.rays', 'mousePointer2'],
  ['arrow.up.circle', 'circleArrowUp'],
]);

/** Nothing for a symbol without a drawing: each caller has its own fallback. */
export function terminalIcon(symbol?: string | null): string | undefined {
  // Unlike workspaceIcon, this passes the miss on as undefined, so a caller must settle on a name
  // before calling icon(), which takes a string.
  return TERMINAL_SYMBOLS.get(symbol ?? '');
}

/** The activity line of the bell. */
export function pulse(size = 16): string {
  // The path is drawn on 16 units, not the 24 of the main set: x runs from 1.5 to 14.5 around a
  // midline at y 8. The grid option has to match those coordinates.
  return drawing('<path d="M1.5 8h2.7L6.4 2.7l3.2 10.6L11.8 8h2.7"/>', size, { stroke: 1.4, grid: 16 });
}
