import { posix } from 'node:path';

/** The path that a person means: `~` stands for the home folder, and a path that begins nowhere begins there. */
export const fullPath = (path: string, home: string): string =>
  posix.resolve(
    home,
    path.replace(/^~(?=\/|$)/, () => home),
  );
