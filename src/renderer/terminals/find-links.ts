// Finds the web addresses and file paths in a line of terminal text, and turns a found path into one of this computer.

export interface FoundLink {
  /** In UTF-16 units of the line; `end` is behind the last one. */
  readonly start: number;
  readonly end: number;
  readonly text: string;
  readonly kind: 'url' | 'path';
}

const ADDRESS = /\bhttps?:\/\/[^\s<>"'`]+/gi;
const SHORTEST_ADDRESS = 'https://'.length;

const PATH = new RegExp(
  [
    /(?<!\w)[A-Za-z]:[\\/][^\s<>"'`|*?]+/, // a drive; the end of an address such as file:// is none
    /(?<![\w.~:/])\/[\w.@+~-]+(?:\/[\w.@+~-]+)*/,
    /~[\\/][^\s<>"'`]+/,
    /\.{1,2}[\\/][^\s<>"'`]+/,
    /(?<![\w.\\/])[\w.@+-]+(?:[\\/][\w.@+-]+)+\.\w+(?::\d+(?::\d+)?)?/,
    /(?<![\w.\\/])[\w@+-]+\.[A-Za-z]\w{0,7}:\d+(?::\d+)?/, // without a line number any word.word would do
  ]
    .map(({ source }) => source)
    .join('|'),
  'g',
);

const TRAILING_PUNCTUATION = /[.,;:!?'")\]}>]+$/;

export function findLinks(line: string): FoundLink[] {
  const links: FoundLink[] = [];
  const found = (match: RegExpExecArray, kind: FoundLink['kind']): FoundLink => {
    const text = match[0].replace(TRAILING_PUNCTUATION, '');
    return { start: match.index, end: match.index + text.length, text, kind };
  };
  for (const match of line.matchAll(ADDRESS)) {
    const link = found(match, 'url');
    if (link.text.length > SHORTEST_ADDRESS) links.push(link);
  }
  const addresses = [...links];
  for (const match of line.matchAll(PATH)) {
    const link = found(match, 'path');
    const taken = addresses.some(({ start, end }) => link.start < end && start < link.end);
    if (link.text.length >= 2 && !taken && !/^[\\/]+$/.test(link.text)) links.push(link);
  }
  return links.sort((a, b) => a.start - b.start);
}

/** The path that a link's text names, seen from the terminal's folder. */
export function linkPath(text: string, folder: string | null | undefined, windows: boolean): string | undefined {
  const path = text.replace(/:\d+(?::\d+)?$/, '');
  if (/^(?:[A-Za-z]:[\\/]|\/|~[\\/])/.test(path)) return path;
  if (!folder) return undefined;
  const separator = windows ? '\\' : '/';
  const relative = path.replace(/^\.[\\/]/, '').replace(/[\\/]/g, () => separator);
  return folder.replace(/[\\/]+$/, '') + separator + relative;
}

export function fileURLPath(address: string, windows: boolean): string | undefined {
  if (!/^file:\/\//i.test(address)) return undefined;
  try {
    const path = decodeURIComponent(new URL(address).pathname);
    return windows && /^\/[A-Za-z]:/.test(path) ? path.slice(1).replaceAll('/', '\\') : path;
  } catch {
    return undefined;
  }
}
