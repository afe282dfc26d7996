// The files in which coding agents keep their accounts and conversations, on this computer and on servers alike. Those of
// conversations may be large: the machine looks through their beginnings and ends and hands over the lines that matter.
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

/** With what belongs to the conversation beside its file. */
const CARRY = `
from=\${1%.jsonl} folder=$2/projects/$(basename -- "$(dirname -- "$1")")
mkdir -p -- "$folder" && cp -p -- "$1" "$folder/" || exit 1
if test -d "$from"; then cp -Rp -- "$from" "$folder/"; fi
`;

/** $1: the file; $2: how many bytes come. Half a conversation would pass for the whole one from then on. */
const PUT_BACK = `
umask 077
test -e "$1" && exit 0
mkdir -p -- "\${1%/*}" && cat >"$1.new" && test "$(($(wc -c <"$1.new")))" -eq "$2" && exec mv -- "$1.new" "$1"
rm -f -- "$1.new"
exit 1
`;

const ACCOUNTS = `
cd || exit 0
for folder in .claude-* .codex-*; do test -d "$folder" && printf '%s\\n' "$PWD/$folder"; done
exit 0
`;

/** The file is only asked whether it has such a login. */
const LOGGED_IN = `
test -s "$1/.credentials.json" || grep -q '"refresh_token"' "$1/auth.json" 2>/dev/null
`;

export interface MachineFiles {
  /** The folder's own path, free of links; null when there is none. `~` stands for the home folder. */
  realPath(folder: string): Promise<string | null>;
  /** Newest first. `name` is a pattern of the shell. */
  find(folder: string, depth: number, name: string): Promise<FileFacts[]>;
  /** The wanted lines by file, in their order. */
  lines(paths: readonly string[], cut: Cut): Promise<Map<string, string[]>>;
  /** A file's first bytes, or all of it; null when it cannot be read. */
  read(path: string, most?: number): Promise<string | null>;
  /** Copies a conversation into another account of Claude Code. Answers whether it is there. */
  carry(path: string, account: string): Promise<boolean>;
  /** Writes a conversation's file where there is none. */
  putBack(path: string, whole: Uint8Array): Promise<void>;
  /** What lies beside the standard folders of accounts, by names like theirs. */
  accounts(): Promise<string[]>;
  /** Whether somebody has logged in to the account in this folder. */
  isLoggedIn(folder: string): Promise<boolean>;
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

  async read(path: string, most?: number): Promise<string | null> {
    const argv = most === undefined ? ['cat', '--', path] : ['head', '-c', String(most), '--', path];
    const { code, stdout } = await this.machine.run(argv);
    return code === 0 ? stdout : null;
  }

  async carry(path: string, account: string): Promise<boolean> {
    return (await this.machine.run(['sh', '-c', CARRY, 'sh', path, account])).code === 0;
  }

  async putBack(path: string, whole: Uint8Array): Promise<void> {
    const argv = ['sh', '-c', PUT_BACK, 'sh', path, String(whole.length)];
    const { code, stderr } = await this.machine.run(argv, whole);
    if (code !== 0) throw new Error(`${path} was not put back: ${stderr}`);
  }

  async accounts(): Promise<string[]> {
    return (await this.shell(ACCOUNTS)).split('\n').filter(Boolean);
  }

  async isLoggedIn(folder: string): Promise<boolean> {
    return (await this.machine.run(['sh', '-c', LOGGED_IN, 'sh', folder])).code === 0;
  }

  private async shell(script: string, ...args: string[]): Promise<string> {
    return (await this.machine.run(['sh', '-c', script, 'sh', ...args])).stdout;
  }
}
