// How git is asked when somebody only looks. A repository may come from anywhere, and several of its settings are commands:
// the person has ordered none of them, so no reading call may run what a repository names.
import type { Output } from '../child-output.ts';
import type { Programs, RunOptions } from '../programs.ts';

/** Hidden in a project's files, a bare repository would be taken for the one around them. */
const SETTINGS = [
  ...['core.fsmonitor=false', 'core.hooksPath=/dev/null', 'safe.bareRepository=explicit'],
  ...['log.showSignature=false', 'submodule.recurse=false'],
];

/**
 * For scripts, in the repository's folder: puts what git needs before the arguments `$@`.
 *
 * Filters change files on their way into git, also to compare them. Those of the person's own settings stay; where the
 * repository has others, the person's value counts or none. No option can take back a name that holds an equals sign.
 * Missing objects are not fetched (the list of allowed ways is empty), and nothing writes the index: whoever watches it
 * would read again, without end.
 */
export const READING = `
GIT_OPTIONAL_LOCKS=0 GIT_ALLOW_PROTOCOL= GIT_NO_LAZY_FETCH=1 MSYS_NO_PATHCONV=1
export GIT_OPTIONAL_LOCKS GIT_ALLOW_PROTOCOL GIT_NO_LAZY_FETCH MSYS_NO_PATHCONV
persons() { GIT_DIR=/dev/null git config "$@" </dev/null; }
filters=$(git config --get-regexp '^filter[.]' </dev/null)
if test -n "$filters" && test "$filters" != "$(persons --get-regexp '^filter[.]')"; then
  while IFS= read -r name; do
    case $name in *=*) exit 1 ;; esac
    set -- -c "$name=$(persons --get "$name")" "$@"
  done <<NAMES
$(git config --name-only --get-regexp '^filter[.]' </dev/null)
NAMES
fi
set -- ${SETTINGS.map((setting) => `-c ${setting}`).join(' ')} "$@"
`;

const READ = `cd -- "$1" || exit\nshift\n${READING}\nexec git "$@"`;

/** git in a folder of this computer or of a server. */
export function readGit(
  programs: Programs,
  folder: string,
  args: readonly string[],
  options: RunOptions = {},
): Promise<Output> {
  return programs.run(['sh', '-c', READ, 'sh', folder, ...args], options);
}
