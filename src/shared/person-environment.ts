// The person's own environment, without what this program was started with: for everything that is started for them.
import type { Environment } from './engine-place.ts';

const OURS =
  /^(KEST_|npm_|TMUX)|^(APPDIR|APPIMAGE|INIT_CWD|NODE|NODE_ENV|TERM|TERM_PROGRAM|TERM_PROGRAM_VERSION|COLUMNS|LINES)$/;

export function personEnvironment(env: Environment): Record<string, string> {
  const clean: Record<string, string> = {};
  for (const [name, value] of Object.entries(env)) if (value !== undefined && !OURS.test(name)) clean[name] = value;
  if (clean.PATH) clean.PATH = withoutPackageFolders(clean.PATH);
  return clean;
}

/** A package script's own folders come first in the path; the person's shell must not find their programs. */
function withoutPackageFolders(path: string): string {
  const folders = path.split(':');
  return folders.filter((folder) => !/\/node_modules\/\.bin$|\/node-gyp-bin$/.test(folder)).join(':');
}
