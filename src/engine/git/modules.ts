// Submodules with uncommitted files. Their repositories come with settings of their own, so each is asked as carefully as the one
// around them, and from its own folder: a plain `git status` there would run what they name.
import { zeroSeparated } from '../path-bytes.ts';
import type { Programs } from '../programs.ts';
import { GIT_ENVIRONMENT } from './git.ts';
import { READING } from './reading.ts';

/** A listing waits for them, so several are asked at a time. */
const MOST = 50;
const AT_ONCE = 8;

const CHANGED = `
cd -- "$1" || exit
look() (
  cd -- "$1" 2>/dev/null && test -e .git || exit
  set --
  ${READING}
  git "$@" status --porcelain --ignore-submodules=dirty </dev/null 2>/dev/null | head -c 1
)
git config --file .gitmodules --get-regexp '^submodule[.].*[.]path$' </dev/null | sed 's/^.*[.]path //' | head -n ${MOST} | {
  count=0
  while IFS= read -r path; do
    case /$path/ in //* | */../* | */./*) continue ;; esac
    test -n "$(look "$path")" && printf '%s\\0' "$path" &
    count=$((count + 1))
    test $((count % ${AT_ONCE})) -eq 0 && wait
  done
  wait
}
exit 0
`;

export async function changedModules(programs: Programs, top: string): Promise<string[]> {
  const { stdout } = await programs.run(['sh', '-c', CHANGED, 'sh', top], { env: GIT_ENVIRONMENT });
  return zeroSeparated(stdout).filter(Boolean).toSorted();
}
