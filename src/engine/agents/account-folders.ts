// The folders of agents' accounts on their machines.
import { posix } from 'node:path';
import type { AccountAgent } from '../../shared/agent-accounts.ts';
import { fullPath } from '../full-path.ts';
import { told } from '../method.ts';
import type { Place } from '../terminals/places.ts';
import { madeHere } from './local-files.ts';

type There = Pick<Place, 'machine' | 'home'>;

/** The main account's, in the home folder. */
export const STANDARD_FOLDER: Readonly<Record<AccountAgent, string>> = { claude: '.claude', codex: '.codex' };

/** What an agent is told another folder by. */
export const FOLDER_VARIABLE: Readonly<Record<AccountAgent, string>> = {
  claude: 'CLAUDE_CONFIG_DIR',
  codex: 'CODEX_HOME',
};

/** Prints a sign for what the folder is, and then its own path, free of links. */
const MAKE = `
if test -e "$1" && ! test -d "$1"; then echo file; exit 0; fi
if test -d "$1" && test -n "$(ls -A -- "$1")"; then echo full; exit 0; fi
mkdir -p -- "$1" && chmod 700 -- "$1" && cd -- "$1" && echo made && pwd -P
`;

/** As the desktops agree on it: the folder, or a file, goes to the home's trash, with a note of where it was and when. */
const TRASH = `
folder=$1 written=$2 name=\${1##*/}
test -e "$folder" || exit 0
if test -d "$HOME/.Trash"; then
  exec mv -- "$folder" "$HOME/.Trash/$name $(date +%H.%M.%S)"
fi
trash=\${XDG_DATA_HOME:-$HOME/.local/share}/Trash
mkdir -p -m 700 -- "$trash/files" "$trash/info" || exit 1
set -C
turn=0 free=$name
until printf '[Trash Info]\\nPath=%s\\nDeletionDate=%s\\n' "$written" "$(date +%Y-%m-%dT%H:%M:%S)" >"$trash/info/$free.trashinfo"; do
  turn=$((turn + 1)) free=$name.$turn
  test "$turn" -lt 100 || exit 1
done 2>/dev/null
mv -- "$folder" "$trash/files/$free" || { rm -f -- "$trash/info/$free.trashinfo"; exit 1; }
`;

/** The agents' standard folders, the home folder, and whatever holds it. */
export function isPersonal(folder: string, home: string): boolean {
  if (folder.includes('\\') && home.includes('\\')) {
    return isPersonal(folder.toLowerCase().replaceAll('\\', '/'), home.toLowerCase().replaceAll('\\', '/'));
  }
  const standard = Object.values(STANDARD_FOLDER).map((name) => posix.join(home, name));
  return standard.includes(folder) || `${home}/`.startsWith(folder === '/' ? '/' : `${folder}/`);
}

/** Makes an empty folder for a new account, and answers its path. */
export async function makeFolder(there: There, typed: string): Promise<string> {
  const folder = fullPath(typed, there.home);
  if (isPersonal(folder, there.home)) throw told('refused', 'Escolha outra pasta: %@ já tem outro uso.', typed);
  const { stdout, stderr } = there.machine.isWindows
    ? { stdout: await madeHere(folder), stderr: '' }
    : await there.machine.run(['sh', '-c', MAKE, 'sh', folder]);
  const [outcome, ...path] = stdout.replace(/\n$/, '').split('\n');
  if (outcome === 'made') return path.join('\n');
  if (outcome === 'full') throw told('refused', 'A pasta %@ já existe e não está vazia: importe-a.', typed);
  if (outcome === 'file') throw told('refused', '%@ é um arquivo, não uma pasta.', typed);
  throw told('failed', 'Não deu para criar a pasta %@: %@', typed, stderr.trim());
}

export async function trashFolder(there: There, folder: string): Promise<void> {
  if (isPersonal(folder, there.home)) throw told('refused', 'A pasta %@ não pode ir para a lixeira.', folder);
  const problem = await toTrash(there, folder);
  if (problem !== null) throw told('failed', 'A pasta não foi para a lixeira: %@', problem);
}

/** Answers what went wrong, if anything did. */
export async function toTrash({ machine }: Pick<There, 'machine'>, path: string): Promise<string | null> {
  if (machine.trash) return (await machine.trash(path)) ? null : path;
  const written = path.split('/').map(encodeURIComponent).join('/');
  const { code, stderr } = await machine.run(['sh', '-c', TRASH, 'sh', path, written]);
  return code === 0 ? null : stderr.trim();
}
