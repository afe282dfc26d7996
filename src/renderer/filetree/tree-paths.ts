// Where paths of one machine stand to each other. They are compared as texts, in the form in which the machine writes them.

import { FilePath } from '../../shared/file-paths.ts';

export const isWindowsStyle = (path: string): boolean =>
  /^[A-Za-z]:[/\\]/.test(path) || (path.includes('\\') && !path.includes('/'));

/** Whether the path is the folder, or lies somewhere in it. */
export function within(path: string, folder: string): boolean {
  if (path === folder) return true;
  if (/[/\\]$/.test(folder)) return path.startsWith(folder);
  return path.startsWith(`${folder}/`) || (isWindowsStyle(folder) && path.startsWith(`${folder}\\`));
}

const separatorOf = (root: string): string => (root.includes('\\') && !root.includes('/') ? '\\' : '/');

/** The path from the root on, written with "/"; null outside of it. */
export function relativeTo(root: string, path: string): string | null {
  if (path === root) return '';
  const separator = separatorOf(root);
  const start = root.endsWith(separator) ? root : root + separator;
  if (!path.startsWith(start)) return null;
  const rest = path.slice(start.length);
  return separator === '/' ? rest : rest.replaceAll('\\', '/');
}

/** The path of what `relative`, written with "/", names in the root; the empty text names the root. */
export function pathIn(root: string, relative: string): string {
  if (relative === '') return root;
  const path = FilePath.join(root, relative);
  return separatorOf(root) === '/' ? path : path.replaceAll('/', '\\');
}
