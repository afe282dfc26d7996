// What runs on a server for the files there. Every script finds its arguments in "$@"; paths are absolute. They keep to what
// each Unix has, down to the smallest ones; only lists are made faster where `find` can print them.

import { STAGE } from './stage.ts';

/** More do not fit into an answer: of a folder with so many only that is told. */
const MOST_ITEMS = 90_000;

/**
 * $1: file whose version is wanted; $2: folder whose repository is wanted; then folders. Prints fields that end in a zero
 * byte: the version, a word for each folder, and the items of those that open. The repository comes last. However many
 * folders there are, one program finds their items where it can print them.
 */
export const listScript = (repository: string, most = MOST_ITEMS): string => `
file=$1 root=$2
shift 2
if test -n "$file"; then
  if test -f "$file"; then cksum <"$file"; elif ! test -e "$file"; then printf missing; fi
fi
printf '\\0'
for folder do
  shift
  if test -d "$folder/." && test -r "$folder/."; then printf 'open\\0'; set -- "$@" "$folder/."
  elif ! test -e "$folder"; then printf 'missing\\0'
  elif ! test -d "$folder"; then printf 'file\\0'
  else printf 'denied\\0'
  fi
done
if test $# -eq 0; then printf 'none\\0'
elif find / -maxdepth 0 -printf '' 2>/dev/null; then
  printf 'printed\\0'
  if test "$(find "$@" -maxdepth 1 -printf x 2>/dev/null | head -c ${most} | wc -c)" -ge ${most}; then
    for folder do
      shift
      if test "$(ls -f -- "$folder" | head -n ${most} | wc -l)" -lt ${most}; then set -- "$@" "$folder"
      else printf '\\0%s\\0many\\0' "$folder"
      fi
    done
  fi
  test $# -gt 0 && find "$@" -maxdepth 1 '(' -name . -printf '\\0%H\\0' -o -printf '%y%Y %s %T@ %f\\0' ')' 2>/dev/null
  printf '\\0\\0'
else
  printf 'plain\\0'
  if stat -c %f / >/dev/null 2>&1; then o=-c f='%f %s %Y %n'; else o=-f f='%Xp %z %m %N'; fi
  for folder do
    cd -- "$folder" 2>/dev/null && find . ! -name . -prune -exec stat "$o" "$f" {} + 2>/dev/null
    printf '\\0'
    cd -- "$folder" 2>/dev/null && find -L . ! -name . -prune -type d -print 2>/dev/null
    printf '\\0'
  done
fi
test -n "$root" && cd -- "$root" 2>/dev/null || exit 0
${repository}
`;

/** $1: file; $2: the most bytes that are wanted. Prints its facts and a zero byte, then the file. */
export const READ = `
if ! test -e "$1"; then printf 'missing\\0'; exit 0; fi
if test -d "$1"; then printf 'folder\\0'; exit 0; fi
if ! test -f "$1"; then printf 'other\\0'; exit 0; fi
test -r "$1" || { echo 'Permission denied' >&2; exit 1; }
size=$(($(wc -c <"$1")))
test -w "$1" && writable=1 || writable=0
printf 'file %d %d\\0' "$size" "$writable"
test -h "$1" && readlink -- "$1"
printf '\\0'
test "$size" -gt "$2" || exec cat <"$1"
`;

/** Moves $1 to $2, but never over another item or into a folder that stands there. */
const PLACE = `
exact=
mv --help 2>&1 | grep -q -e ' -T' && exact=-T
is_taken() {
  test -e "$2" || test -h "$2" || return 1
  test "$(printf %s "$1" | tr A-Z a-z)" = "$(printf %s "$2" | tr A-Z a-z)" && test "$1" != "$2" && test "$1" -ef "$2" && return 1
  return 0
}
place() {
  if is_taken "$1" "$2"; then echo 'File exists' >&2; return 1; fi
  if test -d "$1" && ! test -h "$1"; then mv $exact -- "$1" "$2"; return; fi
  if ln $exact -- "$1" "$2" 2>/dev/null; then rm -f -- "$1"; return; fi
  if is_taken "$1" "$2"; then echo 'File exists' >&2; return 1; fi
  mv $exact -- "$1" "$2"
}
`;

/** $1: file; $2: its version, "new" or "any"; $3: the number of bytes; $4: a free hidden name. The bytes come behind. */
export const WRITE = `${PLACE}
file=$1 base=$2 size=$3
links=0
while test -h "$file"; do
  links=$((links + 1))
  test "$links" -le 40 || { echo 'Too many links' >&2; exit 1; }
  goal=$(readlink -- "$file" && printf x)
  goal=\${goal%?x}
  case $goal in /*) file=$goal ;; *) file=\${file%/*}/$goal ;; esac
done
beside=\${file%/*}/$4
is_beside=1
is_new=1
umask_now=$(umask)
if test -e "$file"; then
  is_new=
  test -f "$file" || { echo 'not a plain file' >&2; exit 1; }
  test -w "$file" || { echo 'Permission denied' >&2; exit 1; }
  names=$(ls -ldn -- "$file" | { read -r _ count _; echo "$count"; })
  test "$names" = 1 && { test -O "$file" || test "$(id -u)" = 0; } && cp -p -- "$file" "$beside" 2>/dev/null || is_beside=
fi
if test -z "$is_beside"; then
  rm -f -- "$beside" 2>/dev/null
  umask 077
  beside=$(mktemp) || exit 1
fi
trap 'rm -f -- "$beside"' EXIT
cat >"$beside" || exit 1
umask "$umask_now"
test "$(($(wc -c <"$beside")))" -eq "$size" || { echo 'the connection was lost' >&2; exit 1; }
if test "$base" != any; then
  now=new
  test -z "$is_new" && now=$(cksum <"$file" | { read -r sum bytes _; echo "$bytes:$sum"; })
  if test "$now" != "$base"; then
    printf 'stale %s' "$now"
    exit 0
  fi
fi
if test -n "$is_new" && test "$base" != any; then place "$beside" "$file" || exit 1
elif test -n "$is_beside"; then mv -f -- "$beside" "$file" || exit 1
else
  old=$(mktemp) && cat <"$file" >"$old" || exit 1
  if ! cat <"$beside" >"$file"; then
    cat <"$old" >"$file" && rm -f -- "$old"
    exit 1
  fi
  rm -f -- "$old"
fi
printf written
`;

export const MAKE_FOLDER = 'mkdir -- "$1"';

export const MAKE_FILE = `
if test -e "$1" || test -h "$1"; then echo 'File exists' >&2; exit 1; fi
set -C
: >"$1"
`;

export const DELETE = 'rm -rf -- "$@"';

export const DELETE_FILES = 'rm -f -- "$@"';

export const EXISTS = 'if test -e "$1" || test -h "$1"; then printf yes; fi';

/** $1: item; $2: goal; $3: a free hidden name. To another drive it goes as a copy; the original goes last. */
export const MOVE = `${PLACE}
drive() { stat -c %d -- "$1" 2>/dev/null || stat -f %d "$1"; }
if is_taken "$1" "$2"; then echo 'File exists' >&2; exit 1; fi
if test "$(drive "$1")" = "$(drive "\${2%/*}/")"; then place "$1" "$2"; exit; fi
stage=\${2%/*}/$3
cp -RPp -- "$1" "$stage" && place "$stage" "$2" && exec rm -rf -- "$1"
rm -rf -- "$stage"
exit 1
`;

export const SIZES = `
if find / -maxdepth 0 -printf '' 2>/dev/null; then find "$@" -maxdepth 0 -printf '%s %p\\0' 2>/dev/null
else for path do test -f "$path" && printf '%d %s\\0' "$(($(wc -c <"$path")))" "$path"; done
fi
exit 0
`;

/** Prints the paths free of links, but for their last parts. */
export const REAL = `
for path do
  if test -d "$path" && ! test -h "$path"; then (cd -P -- "$path" && pwd -P) || exit 1
  elif test -e "$path" || test -h "$path"; then
    folder=$(cd -P -- "\${path%/*}/" && pwd -P && printf x) || exit 1
    folder=\${folder%?x}
    printf '%s/%s\\n' "\${folder%/}" "\${path##*/}"
  else echo 'No such file or directory' >&2; exit 1
  fi
  printf '\\0'
done
`;

export const SOURCE = `
if test -d "$1"; then printf folder
elif test -f "$1"; then printf file
elif test -e "$1"; then echo 'not a plain file' >&2; exit 1
else echo 'No such file or directory' >&2; exit 1
fi
`;

export const WEIGH = `du -sk -- "$1" 2>/dev/null | { read -r size _; printf %s "$size"; }`;

export const MAKE_STAGE = 'umask 077; mkdir -- "$1"';

/** Nothing leaves a folder that may not be written to. */
const REMOVE = `
remove() { rm -rf -- "$1" 2>/dev/null || { chmod -R u+rwx -- "$1"; rm -rf -- "$1"; }; }
`;

export const UNSTAGE = `${REMOVE}
remove "$1"
`;

/**
 * $1: the finished copy; $2: goal; $3: "replace" or "new"; $4: a free hidden name. A folder that may not be written to gets
 * its rights back when it is in its place.
 */
export const PLACE_COPY = `${PLACE}${REMOVE}
place_copy() {
  if test -h "$1" || ! test -d "$1" || test -w "$1"; then place "$1" "$2"; return; fi
  chmod u+w -- "$1" && place "$1" "$2" && chmod u-w -- "$2"
}
if test "$3" = new || ! { test -e "$2" || test -h "$2"; }; then place_copy "$1" "$2"; exit; fi
aside=\${2%/*}/$4
mv $exact -- "$2" "$aside" || exit 1
if place_copy "$1" "$2"; then remove "$aside"; exit 0; fi
mv $exact -- "$aside" "$2" || echo "left in $aside" >&2
exit 1
`;

/** $1: item; $2: the copy, in its folder. From its new place a relative link would lead elsewhere. */
export const COPY = `
if test -h "$1"; then
  goal=$(readlink -- "$1" && printf x)
  goal=\${goal%?x}
  case $goal in /*) ;; *) goal=\${1%/*}/$goal ;; esac
  exec ln -s -- "$goal" "$2"
fi
exec cp -RPp -- "$1" "$2"
`;

/** What is half there goes when the connection does: then the archive has no end. */
export const FILL = `
"$@" && exit 0
eval "folder=\\\${$#}"
rm -rf -- "$folder"
case $folder in */${STAGE}*/*) rmdir -- "\${folder%/*}" ;; esac
exit 1
`;

export const DROPS = 'umask 077; mkdir -p -- "$1"';
