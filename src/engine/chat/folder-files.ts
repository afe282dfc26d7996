// Finds files of the agent's folder by what the person types. What the project's own rules leave out is left out here too.
import { fuzzyMatch } from '../../shared/fuzzy.ts';
import { filesBelow, machineFiles } from '../agents/local-files.ts';
import { READING } from '../git/reading.ts';
import type { Machine } from '../terminals/machine.ts';

const MOST_LISTED = 30_000;
const MOST_FOUND = 50;
const FRESH_MS = 15_000;
const ASCII = /^[ -~]*$/;

const LIST = `
cd -- "$1" || exit 1
most=$2
set -- -c core.quotePath=false ls-files -co --exclude-standard
{ (${READING} exec git "$@") 2>/dev/null || find . -name '.?*' -prune -o -type f -print | cut -c 3-; } | head -n "$most"
exit 0
`;

interface Listing {
  readonly folder: string;
  readonly at: number;
  readonly paths: Promise<readonly string[]>;
}

export class FolderFiles {
  private listing: Listing | null = null;

  /** Paths from the folder; folders among them end in a slash. */
  async find(machine: Machine, folder: string, query: string): Promise<string[]> {
    const paths = await this.list(machine, folder);
    const end = query.lastIndexOf('/') + 1;
    const inside = query.slice(0, end);
    // a folder's own contents first, as when walking through them
    const here = [...new Set(paths.filter((path) => path.startsWith(inside)).map((path) => childOf(path, end)))];
    const matched = best(here, query.slice(end), end);
    const rest = query === inside ? [] : best(paths, query, 0);
    return [...new Set([...matched, ...rest])].slice(0, MOST_FOUND);
  }

  private list(machine: Machine, folder: string): Promise<readonly string[]> {
    if (this.listing?.folder !== folder || Date.now() - this.listing.at > FRESH_MS) {
      const paths = listed(machine, folder);
      paths.catch(() => (this.listing = null));
      this.listing = { folder, at: Date.now(), paths };
    }
    return this.listing.paths;
  }
}

/** Before the agent has said where it works, the folder is as its card has it: `~/project`. */
async function listed(machine: Machine, shown: string): Promise<readonly string[]> {
  const folder = await machineFiles(machine).realPath(shown);
  if (folder === null) return [];
  if (machine.has?.('git') === false) return filesBelow(folder, MOST_LISTED); // with it came a shell
  const { stdout } = await machine.run(['sh', '-c', LIST, 'sh', folder, String(MOST_LISTED)]);
  return stdout.split('\n').filter(Boolean);
}

function childOf(path: string, start: number): string {
  const slash = path.indexOf('/', start);
  return slash < 0 ? path : path.slice(0, slash + 1);
}

function best(paths: readonly string[], query: string, start: number): string[] {
  if (query === '') return paths.toSorted(foldersFirst).slice(0, MOST_FOUND);
  const plain = query.toLowerCase();
  // most files are ruled out cheaply; accents need the closer look
  const close = paths.filter(
    (path) => !ASCII.test(path + plain) || holdsLetters(path.toLowerCase(), plain.replace(/\s/g, ''), start),
  );
  return close
    .flatMap((path) => {
      const match = fuzzyMatch(query, path.slice(start));
      return match ? { path, score: match.score - path.length / 100 } : [];
    })
    .toSorted((one, other) => other.score - one.score)
    .slice(0, MOST_FOUND)
    .map(({ path }) => path);
}

const foldersFirst = (one: string, other: string): number =>
  Number(other.endsWith('/')) - Number(one.endsWith('/')) || one.localeCompare(other);

function holdsLetters(text: string, letters: string, start: number): boolean {
  let at = start;
  for (const letter of letters) {
    at = text.indexOf(letter, at) + 1;
    if (at === 0) return false;
  }
  return true;
}
