// The entry by which the desktop knows this program: in its menu, as the owner of its windows, and for the number on its
// icon. A package installed for everybody brings one; for every other copy it stands in the person's own folder, and tells
// how the copy that ran last is started.
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Environment } from '../shared/engine-place.ts';

const PLACE = 'applications/kestrun.desktop';
/** By this line the program knows its own file; one that the person has written stays. */
const MARK = '# Kestrun keeps this file true.';

export interface EntryCopy {
  /** The entry of the package. */
  template: string;
  /** The program and its arguments. Null: it came with an entry for everybody. */
  command: readonly string[] | null;
  icon: string;
}

const quoted = (word: string): string =>
  `"${word
    .replace(/["`$\\]/g, '\\$&')
    .replaceAll('\\', '\\\\')
    .replaceAll('%', '%%')}"`;
const plain = (value: string): string => value.replaceAll('\\', '\\\\');

/** By this line a desktop hides the entry of a file that has gone. Some read the path as a shell would, and hide it always. */
const tried = (program: string): string => (/[\s'"\\#]/.test(program) ? '' : `TryExec=${program}\n`);

function entryText(template: string, command: readonly string[], icon: string): string {
  const [program = ''] = command;
  const own = `Exec=${command.map(quoted).join(' ')}\n${tried(program)}Icon=${plain(icon)}`;
  return `${MARK}\n${template.replace(/^Icon=.*\n/m, '').replace(/^Exec=.*$/m, () => own)}`;
}

/** Tells whether the desktop's menu now leads to this copy. Fails where the folder cannot be written. */
export function keepDesktopEntry({ template, command, icon }: EntryCopy, env: Environment, home: string): boolean {
  const file = join(env.XDG_DATA_HOME || join(home, '.local/share'), PLACE);
  const shared = (env.XDG_DATA_DIRS || '/usr/local/share:/usr/share').split(':');
  const there = existsSync(file) ? readFileSync(file, 'utf8') : null;
  if (there !== null && !there.startsWith(MARK)) return command === null;
  if (command === null || shared.some((folder) => existsSync(join(folder, PLACE)))) {
    rmSync(file, { force: true });
    return command === null;
  }
  const text = entryText(template, command, icon);
  if (there !== text) {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, text);
  }
  return true;
}
