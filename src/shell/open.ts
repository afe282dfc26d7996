// Hands files, folders and addresses to the programs that the desktop has for them.
import { spawn } from 'node:child_process';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import { personEnvironment } from '../shared/person-environment.ts';
import type { Bus } from './bus.ts';

const FILE_MANAGER = {
  name: 'org.freedesktop.FileManager1',
  path: '/org/freedesktop/FileManager1',
  interface: 'org.freedesktop.FileManager1',
};

/** Some desktops start the program in the opener's own place, which then ends with it. */
const PATIENCE = 2000;

/** `target` is a full path or an address, so it cannot be taken for an option. */
export function openTarget(target: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const opener = spawn('xdg-open', [target], {
      env: personEnvironment(process.env),
      stdio: 'ignore',
      detached: true,
    });
    opener.on('error', reject);
    opener.on('exit', (code) => {
      if (code === 0) resolve();
      else reject(new Error(`xdg-open: ${target.slice(0, 200)} (${code})`));
    });
    opener.unref();
    setTimeout(resolve, PATIENCE).unref();
  });
}

/** Selects the file in the file manager; where that cannot be, opens its folder. */
export async function showInFolder(bus: Bus | null, path: string): Promise<void> {
  try {
    if (!bus) throw new Error('no session bus');
    await bus.call(FILE_MANAGER, 'ShowItems', 'ass', [pathToFileURL(path).href], '');
  } catch {
    await openTarget(dirname(path));
  }
}
