// Paths of any machine, in the form in which it writes them: under the home folder ("~/a"), from the top ("/a") or with a
// drive ("C:\a", "C:/a"). They are taken apart and joined, never tidied.

const DRIVE = /^[A-Za-z]:[/\\]?$/;
const SEPARATOR = /[/\\]/;
const LIKELY_HOME = /^(?:\/home|\/Users|[A-Za-z]:\/Users)\/[^/]+(?=\/|$)/;

const withoutLastSeparator = (path: string): string =>
  path.length > 1 && SEPARATOR.test(path.at(-1)!) ? path.slice(0, -1) : path;

function tidied(path: string, isWindows: boolean): string {
  let tidy = isWindows ? path.replaceAll('\\', '/').toLowerCase() : path;
  const shortest = isWindows && /^[a-z]:\//.test(tidy) ? 3 : 1;
  while (tidy.length > shortest && tidy.endsWith('/')) tidy = tidy.slice(0, -1);
  return tidy;
}

/** `name`, `name 2`, `name 3` … up to the first that is free. */
function numbered(isFree: (name: string) => boolean, stem: string, extension = ''): string {
  let name = stem + extension;
  for (let number = 2; !isFree(name); number++) name = `${stem} ${number}${extension}`;
  return name;
}

export const FilePath = {
  /** The top of a machine: "/" or a drive. */
  isTop: (path: string): boolean => path === '/' || DRIVE.test(path),

  /** A folder as it was typed, without the separators that people put at its end. */
  folder(path: string): string {
    const isWindows = /^[A-Za-z]:/.test(path); // elsewhere a name may end in a backslash
    let folder = path;
    while (!FilePath.isTop(folder) && (folder.endsWith('/') || (isWindows && folder.endsWith('\\')))) {
      folder = folder.slice(0, -1);
    }
    return folder;
  },

  name(path: string): string {
    if (DRIVE.test(path)) return path;
    const short = withoutLastSeparator(path);
    return (
      short
        .split(SEPARATOR)
        .filter((part) => part !== '')
        .at(-1) ?? short
    );
  },

  parent(path: string): string {
    if (DRIVE.test(path)) return path;
    const short = withoutLastSeparator(path);
    const end = Math.max(short.lastIndexOf('/'), short.lastIndexOf('\\'));
    if (end < 0) return short.startsWith('~') ? '~' : '.';
    const folder = short.slice(0, end);
    if (folder === '') return '/';
    return DRIVE.test(folder) ? short.slice(0, end + 1) : folder;
  },

  join(folder: string, name: string): string {
    if (/[/\\]$/.test(folder)) return folder + name;
    return folder + (folder.includes('\\') && !folder.includes('/') ? '\\' : '/') + name;
  },

  /** Whether both name the same folder. The machine decides, not the path: on Linux `a\b` is one name. */
  same: (one: string, other: string, isWindows: boolean): boolean =>
    tidied(one, isWindows) === tidied(other, isWindows),

  /** For people: "~" stands for the home folder at its start. Without the machine's own, what looks like one counts. */
  fromHome(path: string, homes?: readonly string[]): string {
    const home = homes
      ? homes.find((folder) => path === folder || path.startsWith(`${folder}/`))
      : LIKELY_HOME.exec(path)?.[0];
    return home === undefined ? path : `~${path.slice(home.length)}`;
  },

  freeFolderName(base: string, present: Iterable<string>, ignoresCase: boolean): string {
    const compared = (name: string): string => (ignoresCase ? name.toLowerCase() : name);
    const taken = new Set([...present].map(compared));
    return numbered((name) => !taken.has(compared(name)), base);
  },

  /** A name for a copy or a new item; the number comes before a file's extension. */
  freeName(name: string, isFolder: boolean, taken: ReadonlySet<string>): string {
    const dot = isFolder ? -1 : name.lastIndexOf('.');
    const stem = dot > 0 ? name.slice(0, dot) : name;
    return numbered((free) => !taken.has(free), stem, name.slice(stem.length));
  },
};
