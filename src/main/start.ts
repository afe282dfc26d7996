// Rules of a start that differ between copies of the app.
import { existsSync, readFileSync, realpathSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Environment } from '../shared/engine-place.ts';
import { fieldsOf } from '../shared/validate.ts';
import type { Variant } from '../shared/variants.ts';
import { appVariant, userDataFolder } from './variant.ts';

/** What the package file beside the built files says; null when there is none to read. */
export function packageRecord(folder: string): unknown {
  try {
    return JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
  } catch {
    return null;
  }
}

/** This copy may be driven and altered from outside: every unpackaged one, and a package that was made to be tested. */
export const allowsTestHooks = (record: unknown, packaged: boolean): boolean =>
  !packaged || fieldsOf(record).kestTestPackage === true;

/** What an installed copy takes of `KEST_CHROMIUM_FLAGS`: others could open the window to other programs. */
const HARMLESS = new Set(['--ignore-gpu-blocklist']);

export function browserSwitches(text = '', testHooks: boolean): string[] {
  const switches = text.split(/\s+/).filter((part) => /^--[^=]/.test(part));
  return testHooks ? switches : switches.filter((part) => HARMLESS.has(part.split('=')[0]!));
}

/**
 * An AppImage names its file and its folder in the environment, also for all that is started from it: the person's editor, say,
 * in whose terminal they start this program. Only what names this copy's own folder is about this copy.
 */
export function forgetOtherAppImage(env: NodeJS.ProcessEnv, resources: string): void {
  const { APPDIR } = env;
  if (APPDIR && existsSync(APPDIR) && realpathSync(APPDIR) === resources) return;
  delete env.APPIMAGE;
  delete env.APPDIR;
}

export interface Copy {
  /** The folder in which the built files lie, and beside them what tells of a package. */
  resources: string;
  packaged: boolean;
  testHooks: boolean;
  variant: Variant;
  userData: string;
}

/** `built`: where the built files are. */
export function openedCopy(built: string, env: NodeJS.ProcessEnv): Copy {
  const resources = join(built, '..');
  forgetOtherAppImage(env, resources);
  const packaged = existsSync(join(resources, 'package-type'));
  const record = packageRecord(resources);
  const variant = appVariant(record, packaged, env);
  const appData = (process.platform === 'win32' ? env.APPDATA : env.XDG_CONFIG_HOME) || join(homedir(), '.config');
  const userData = userDataFolder(variant, packaged, appData, env);
  return { resources, packaged, testHooks: allowsTestHooks(record, packaged), variant, userData };
}

export type InstallKind = 'dev' | 'appimage' | 'deb' | 'portable' | 'nsis';

export function installKind(packaged: boolean, platform: string, env: Environment): InstallKind {
  if (!packaged) return 'dev';
  if (platform === 'linux') return env.APPIMAGE ? 'appimage' : 'deb';
  if (platform === 'win32') return env.PORTABLE_EXECUTABLE_DIR ? 'portable' : 'nsis';
  return 'dev';
}
