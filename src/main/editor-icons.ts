// A code editor's icon as the Linux desktop shows it: named by its desktop entry, drawn in the icon theme.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Environment } from '../shared/engine-place.ts';

const DESKTOP_FILES = {
  vscode: ['code.desktop', 'code_code.desktop', 'visual-studio-code.desktop', 'com.visualstudio.code.desktop'],
  cursor: ['cursor.desktop', 'cursor_cursor.desktop', 'co.anysphere.cursor.desktop'],
};

/** The menu shows it small, so the smallest drawing is taken. */
const SIZES = [16, 24, 32, 48, 64, 128, 256, 512];

function dataDirs(env: Environment, home: string): string[] {
  return [
    env.XDG_DATA_HOME || join(home, '.local/share'),
    ...(env.XDG_DATA_DIRS || '/usr/local/share:/usr/share').split(':').filter(Boolean),
    '/var/lib/snapd/desktop',
    '/var/lib/flatpak/exports/share',
    join(home, '.local/share/flatpak/exports/share'),
  ];
}

/** Entries for the editor's further actions stand in sections of their own and do not count. */
export function desktopIcon(text: string): string | null {
  let section = '';
  for (const line of text.split('\n').map((entry) => entry.trim())) {
    if (line.startsWith('[')) section = line;
    const [, icon] = (section === '[Desktop Entry]' && /^Icon\s*=\s*(.*)$/.exec(line)) || [];
    if (icon !== undefined) return icon || null;
  }
  return null;
}

function iconCandidates(name: string, folders: readonly string[]): string[] {
  if (name.startsWith('/')) return [name];
  return [
    ...folders.flatMap((folder) => [
      ...SIZES.map((size) => `${folder}/icons/hicolor/${size}x${size}/apps/${name}.png`),
      `${folder}/icons/hicolor/scalable/apps/${name}.svg`,
    ]),
    ...folders.flatMap((folder) => [`${folder}/pixmaps/${name}.png`, `${folder}/pixmaps/${name}.svg`]),
  ];
}

/** As a data address. */
export async function linuxEditorIcon(
  id: keyof typeof DESKTOP_FILES,
  env: Environment,
  home: string,
): Promise<string | undefined> {
  const folders = dataDirs(env, home);
  for (const folder of folders) {
    for (const file of DESKTOP_FILES[id]) {
      const entry = await readFile(join(folder, 'applications', file), 'utf8').catch(() => '');
      const name = desktopIcon(entry);
      const icon = name && (await firstIcon(iconCandidates(name, folders)));
      if (icon) return icon;
    }
  }
  return undefined;
}

async function firstIcon(paths: readonly string[]): Promise<string | undefined> {
  for (const path of paths) {
    const [, type] = /\.(png|svg)$/i.exec(path) ?? [];
    const icon = type && (await readFile(path, 'base64').catch(() => ''));
    if (icon) return `data:image/${type.toLowerCase() === 'png' ? 'png' : 'svg+xml'};base64,${icon}`;
  }
  return undefined;
}
