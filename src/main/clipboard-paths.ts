// How desktops put lists of files on the clipboard.
import { fileURLToPath, pathToFileURL } from 'node:url';
import type { ClipboardAccess, ClipboardFormats } from './desktop.ts';

const URI_LIST = 'text/uri-list';
const GNOME_COPIED = 'x-special/gnome-copied-files';

export function fileClipboardTypes(paths: readonly string[], platform: string): ClipboardFormats {
  if (!paths.length) return {};
  const windows = platform === 'win32';
  const addresses = paths.map((path) => pathToFileURL(path, { windows }).href);
  return {
    [URI_LIST]: addresses.join('\r\n'),
    ...(platform === 'linux' && { [GNOME_COPIED]: ['copy', ...addresses].join('\n') }),
  };
}

/** One address on each line; comments and addresses that are no files are skipped. */
function pathsFromUriList(text: string, windows = false): string[] {
  return text.split(/\r?\n/).flatMap((line) => {
    const address = line.trim();
    if (!address.startsWith('file:')) return [];
    try {
      return [fileURLToPath(address, { windows })];
    } catch {
      return [];
    }
  });
}

/** The first line says whether the files were copied or cut. */
function pathsFromGnomeCopied(text: string): string[] {
  return pathsFromUriList(text.replace(/^(copy|cut)\r?\n/, ''));
}

function pathsFromFileNameW(bytes: Uint8Array): string[] {
  const text = Buffer.from(bytes).toString('utf16le');
  return text
    .split('\0')
    .map((path) => path.trim())
    .filter(Boolean);
}

type Reader = (bytes: Uint8Array) => string[];

const asText = (bytes: Uint8Array): string => Buffer.from(bytes).toString('utf8');

/** The formats in the order in which they are tried; the first that gives any path wins. */
function readers(platform: string): [format: string, read: Reader][] {
  if (platform === 'win32') {
    return [
      [URI_LIST, (bytes) => pathsFromUriList(asText(bytes), true)],
      ['FileNameW', pathsFromFileNameW],
    ];
  }
  return [
    [GNOME_COPIED, (bytes) => pathsFromGnomeCopied(asText(bytes))],
    [URI_LIST, (bytes) => pathsFromUriList(asText(bytes))],
  ];
}

export async function clipboardPaths(clipboard: ClipboardAccess, platform: string): Promise<string[]> {
  for (const [format, read] of readers(platform)) {
    const bytes = await clipboard.read(format).catch(() => null);
    const paths = bytes ? read(bytes) : [];
    if (paths.length) return paths;
  }
  return [];
}
