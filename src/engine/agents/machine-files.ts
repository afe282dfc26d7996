// Reads the files in which coding agents keep their conversations, on this computer and on servers alike. They may be large
// and are never read whole: the machine looks through their beginnings and ends and hands over the lines that matter.
import type { Machine } from '../terminals/machine.ts';

export interface FileFacts {
  readonly path: string;
  readonly size: number;
  /** Milliseconds since 1970, to the second. */
  readonly changed: number;
}

/** Which lines are wanted of a file. */
export interface Cut {
  readonly from: 'start' | 'end';
  readonly bytes: number;
  /** An extended regular expression. */
  readonly lines: string;
  /** Only what matches, not its whole line. */
  readonly match?: true;
  /** A line may hold a whole pasted file: it is cut after so many bytes. */
  readonly longest?: number;
}

export const LONGEST_LINE = 3000;

/** A command line has a limit, and a long answer would hold up the others on a connection. */
const FILES_AT_ONCE = 150;

const FACTS = `
folder=$1 depth=$2
shift 2
if stat -c %Y / >/dev/null 2>&1; then set -- "$1" -c '%Y %s %n'; else set -- "$1" -f '%m %z %N'; fi
find "$folder" -maxdepth "$depth" -type f -name "$1" -exec stat "$2" "$3" {} + 2>/dev/null
exit 0
`;

/** With more than one file, head and tail write each one's name before it. */
const LINES = `
export LC_ALL=C
program=$1 bytes=$2 grep=$3 lines=$4 longest=$5
shift 5
"$program" -c "$bytes" "$@" /dev/null 2>/dev/null | grep "$grep" "^==> .*|$lines" | cut -c "1-$longest"
exit 0
`;

const REAL = `
case $1 in
  '~') cd ;;
  '~/'*) cd && cd -- "\${1#??}" ;;
  *) cd -- "$1" ;;
esac 2>/dev/null && pwd -P
exit 0
`;

export interface MachineFiles {
  /** The folder's own path, free of links; null when there is none. `~` stands for the home folder. */
  realPath(folder: string): Promise<string | null>;
  /** Newest first. `name` is a pattern of the shell. */
  find(folder: string, depth: number, name: string): Promise<FileFacts[]>;
  /** The wanted lines by file, in their order. */
  lines(paths: readonly string[], cut: Cut): Promise<Map<string, string[]>>;
}

export class ScriptedFiles implements MachineFiles {
  private readonly machine: Machine;

  constructor(machine: Machine) {
    this.machine = machine;
  }

  async realPath(folder: string): Promise<string | null> {
    return (await this.shell(REAL, folder)).replace(/\n$/, '') || null;
  }

  async find(folder: string, depth: number, name: string): Promise<FileFacts[]> {
    const found = (await this.shell(FACTS, folder, String(depth), name)).split('\n').flatMap((line): FileFacts[] => {
      const [, changed, size, path] = /^(\d+) (\d+) (.+)$/.exec(line) ?? [];
      return path ? [{ path, size: Number(size), changed: Number(changed) * 1000 }] : [];
    });
    return found.toSorted((one, other) => other.changed - one.changed);
  }

  async lines(paths: readonly string[], cut: Cut): Promise<Map<string, string[]>> {
    const found = new Map<string, string[]>(paths.map((path) => [path, []]));
    const options = [cut.from === 'start' ? 'head' : 'tail', String(cut.bytes), cut.match ? '-oE' : '-E', cut.lines];
    const longest = String(cut.longest ?? LONGEST_LINE);
    for (let at = 0; at < paths.length; at += FILES_AT_ONCE) {
      const printed = await this.shell(LINES, ...options, longest, ...paths.slice(at, at + FILES_AT_ONCE));
      let current: string[] = [];
      for (const line of printed.split('\n')) {
        const [, path] = /^==> (.+) <==$/.exec(line) ?? [];
        if (path !== undefined) current = found.get(path) ?? [];
        else if (line) current.push(line);
      }
    }
    return found;
  }

  private async shell(script: string, ...args: string[]): Promise<string> {
    return (await this.machine.run(['sh', '-c', script, 'sh', ...args])).stdout;
  }
}
