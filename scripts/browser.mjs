// Finds the installed Chromium: KEST_CHROMIUM names one, else the usual names on the path are tried.
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const names = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'];

export function findOnPath(name) {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    const file = join(folder, name);
    try {
      accessSync(file, constants.X_OK);
      return file;
    } catch {
      // not in this folder
    }
  }
  return undefined;
}

export function browserPath() {
  if (process.env.KEST_CHROMIUM) return process.env.KEST_CHROMIUM;
  for (const name of names) {
    const file = findOnPath(name);
    if (file) return file;
  }
  return undefined;
}

/** What a headless test browser gets besides playwright's own flags. */
export function browserFlags() {
  return ['--disable-quic', '--disable-background-networking', '--disable-component-update', '--disable-sync'];
}
