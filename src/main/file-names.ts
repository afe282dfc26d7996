// Names that come from a page or the engine become file names only through these two.

const FORBIDDEN = /[\\/:*?"<>|\x00-\x1f]/g;

/** File systems take 255 bytes, and some of those are needed for a number behind the name. */
const MAX_BYTES = 240;

function cut(name: string, characters: number): string {
  let short = name.slice(0, characters);
  while (Buffer.byteLength(short) > MAX_BYTES) short = short.slice(0, -1);
  return short;
}

/** The name under which a pasted file is kept. */
export function pastedName(name: string): string {
  return cut(name.replace(FORBIDDEN, '_'), 120) || 'arquivo';
}

/** The name that a card shows, fit for a file: Windows drops dots and blanks at the end. */
export function cleanFileName(name: string): string {
  const clean = name
    .replace(FORBIDDEN, '_')
    .trim()
    .replace(/[. ]+$/, '');
  return cut(clean || 'arquivo', 200);
}
