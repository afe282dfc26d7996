// Icons of the board's tools and of file cards.

import { drawing, type IconOptions, iconTable } from './drawing.ts';
import { lucide } from './lucide.ts';

/**
 * The board's own names for its drawings. `doc` has to stay, because boardIcon falls back on it.
 */
const PATHS7 = iconTable({
  paperclip: lucide.paperclip,
  textformat: lucide['case-sensitive'],
  square: lucide.square,
  diamond: lucide.diamond,
  circle: lucide.circle,
  arrowRight: lucide['arrow-right'],
  lineDiagonal: '<path d="M4.5 19.5l15-15"/>',
  photo: lucide.image,
  docRich: lucide['file-text'],
  film: lucide.film,
  doc: lucide.file,
  folder: lucide.folder,
  bold: lucide.bold,
});

/**
 * From a file card's kind to a name in the table above.
 */
const FILE_SYMBOLS = new Map([
  ['image', 'photo'],
  ['pdf', 'docRich'],
  ['video', 'film'],
  ['folder', 'folder'],
]);

export function boardIcon(name: string, size: number, options?: IconOptions): string {
  // An unknown name is drawn as a plain file.
  return drawing(PATHS7.get(name) ?? PATHS7.get('doc')!, size, options);
}

/** The icon of a file card's kind. */
export function fileSymbol(kind: string): string {
  // The answer is a name for boardIcon, not markup: `video` gives `film`, and a kind that is not
  // listed gives `doc`.
  return FILE_SYMBOLS.get(kind) ?? 'doc';
}
