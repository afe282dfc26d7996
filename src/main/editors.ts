// The code editors of this machine, opened on a folder here or, over their own remote addresses, on another machine.
import { spawn } from 'node:child_process';
import { constants } from 'node:fs';
import { access } from 'node:fs/promises';
import { posix, win32 } from 'node:path';
import type { CodeEditor, EditorAnswer } from '../shared/bridge.ts';
import type { Environment } from '../shared/engine-place.ts';
import { personEnvironment } from '../shared/person-environment.ts';
import { fieldsOf } from '../shared/validate.ts';
import type { FileIcon, Opener } from './desktop.ts';
import { linuxEditorIcon } from './editor-icons.ts';
import { isNetworkPath, type Surroundings } from './open-guard.ts';
import { Recent } from './recent.ts';

export type EditorId = CodeEditor['id'];

/**
 * The keys also serve as the scheme of the addresses that `remoteAddress` builds, so renaming one
 * changes which program the system opens.
 */
const EDITORS: Readonly<Record<EditorId, { name: string; command: string; windowsPath: string }>> = {
  vscode: { name: 'VS Code', command: 'code', windowsPath: 'Microsoft VS Code\\Code.exe' },
  cursor: { name: 'Cursor', command: 'cursor', windowsPath: 'cursor\\Cursor.exe' },
};

/**
 * Only own keys count; with `in`, an inherited name such as `toString` would pass and have no
 * command.
 */
const isEditor = (id: unknown): id is EditorId => typeof id === 'string' && Object.hasOwn(EDITORS, id);

/** Where an editor's program may lie, in the order in which the places are tried. */
export function candidates(id: EditorId, platform: string, env: Environment): string[] {
  const { command, windowsPath } = EDITORS[id];
  if (platform !== 'win32') {
    // Relative and empty entries are dropped, because they would be looked up from the folder in
    // which this process happens to run.
    const folders = (env.PATH ?? '').split(':').filter((folder) => folder.startsWith('/'));
    return folders.map((folder) => posix.join(folder, command));
  }
  return [
    win32.join(env.LOCALAPPDATA ?? '', 'Programs', windowsPath),
    win32.join(env.ProgramFiles ?? 'C:\\Program Files', windowsPath),
  ];
}

/**
 * A card's folder is data that agents and stored workspaces can set. Anything that does not begin like a full path
 * could act as an option of the editor, and some options load code.
 */
export function isFullPath(folder: string, platform: string): boolean {
  return platform === 'win32' ? /^[A-Za-z]:[\\/]/.test(folder) || isNetworkPath(folder) : folder.startsWith('/');
}

/** The address that opens a folder of an SSH machine; null for a host name that could hold more than a name. */
function remoteAddress(id: EditorId, host: unknown, path: unknown): string | null {
  if (typeof host !== 'string' || typeof path !== 'string' || !/^[\w.-]+$/.test(host)) return null;
  // Each part is escaped by itself so that the slashes between them stay. The leading ones go
  // because the address adds its own: `/home/me/my project` becomes `home/me/my%20project`.
  const escaped = path.split('/').map(encodeURIComponent).join('/').replace(/^\/+/, '');
  return `${id}://vscode-remote/ssh-remote+${host}/${escaped}`;
}

export class Editors {
  readonly openings = new Recent<{ editor: EditorId; target: string }>();
  /**
   * Holds promises instead of results, so calls that come while a search is running share it.
   */
  private readonly icons = new Map<EditorId, Promise<string | undefined>>();
  private readonly opener: Opener;
  private readonly fileIcon: FileIcon;
  private readonly place: Surroundings;

  constructor(opener: Opener, fileIcon: FileIcon, place: Surroundings) {
    this.opener = opener;
    this.fileIcon = fileIcon;
    this.place = place;
  }

  async installed(): Promise<CodeEditor[]> {
    // An empty pretended list is still a list: nothing is then installed, and no program is looked
    // for.
    const found: EditorId[] = this.pretended ?? [];
    if (!this.pretended) {
      for (const id of ['vscode', 'cursor'] as const) if (await this.program(id)) found.push(id);
    }
    return Promise.all(
      found.map(async (id) => {
        const icon = await this.icon(id);
        return { id, name: EDITORS[id].name, ...(icon && { icon }) };
      }),
    );
  }

  /**
   * Checks the editor and the place before anything else happens, and reports failures as an
   * answer with an error. A non-empty `folder` wins over `host` and `path`.
   */
  async open(id: unknown, place: unknown): Promise<EditorAnswer> {
    if (!isEditor(id)) return { ok: false, error: 'editor desconhecido' };
    const { folder, host, path } = fieldsOf(place);
    const local = typeof folder === 'string' && folder !== '';
    const target = local ? folder : remoteAddress(id, host, path);
    if (target === null || (local && !isFullPath(folder, this.place.platform))) {
      return { ok: false, error: 'pasta inválida' };
    }
    // Noted before the program is looked for, so openings that are switched off by the next line
    // or fail later are recorded too.
    this.openings.add({ editor: id, target });
    if (this.place.env.KEST_NO_EXTERNAL_OPEN === '1') return { ok: true };
    const program = await this.program(id);
    // A local folder needs the program's real path, even with a pretended list, which is why
    // `program!` below cannot be null. A remote one is opened by address and only needs the editor
    // to count as installed.
    if (!program && (local || !this.pretended)) return { ok: false, error: 'missing' };
    try {
      await (local ? start(program!, target, personEnvironment(this.place.env)) : this.opener.openAddress(target));
      return { ok: true };
    } catch (error) {
      return { ok: false, error: (error as Error).message };
    }
  }

  /** What automated runs say is installed. */
  private get pretended(): EditorId[] | null {
    // Unset gives null, which means looking at the real machine; any other value is split at
    // commas, and unknown names are dropped.
    const list = this.place.env.KEST_EDITORS;
    return list === undefined
      ? null
      : list
          .split(',')
          .map((id) => id.trim())
          .filter(isEditor);
  }

  /**
   * Gives the first candidate that may be executed, so the order of `candidates` decides between
   * several installations.
   */
  private async program(id: EditorId): Promise<string | null> {
    const { platform, env } = this.place;
    for (const path of candidates(id, platform, env)) {
      const found = await access(path, constants.X_OK).then(
        () => true,
        () => false,
      );
      if (found) return path;
    }
    return null;
  }

  private icon(id: EditorId): Promise<string | undefined> {
    let icon = this.icons.get(id);
    if (!icon) {
      // The failure is caught before the promise is stored, so a stored one never rejects. A
      // search without a result is kept as well and is not repeated by this instance.
      icon = this.findIcon(id).catch(() => undefined);
      this.icons.set(id, icon);
    }
    return icon;
  }

  private async findIcon(id: EditorId): Promise<string | undefined> {
    const { platform, env, home } = this.place;
    // With a pretended list the icon theme is skipped, and the icon is that of the running
    // executable, whether or not the editor exists.
    const drawn = platform === 'linux' && !this.pretended ? await linuxEditorIcon(id, env, home) : undefined;
    if (drawn) return drawn;
    const program = this.pretended ? process.execPath : await this.program(id);
    const icon = program && (await this.fileIcon(program, 'small'));
    return icon?.length ? `data:image/png;base64,${Buffer.from(icon).toString('base64')}` : undefined;
  }
}

/** Settles once the system has started the program or has refused to. */
function start(program: string, folder: string, env: Record<string, string>): Promise<void> {
  return new Promise((resolve, reject) => {
    // The folder is passed as one argument without a shell, so spaces and special characters in it
    // need no quoting. Its own process group and no shared streams let the editor outlive this
    // process.
    const child = spawn(program, [folder], { env, detached: true, stdio: 'ignore' });
    // Covers a program that cannot be started; an editor that starts and then ends with an error
    // has already counted as opened.
    child.once('error', reject);
    child.once('spawn', () => {
      // Otherwise the running editor would keep this process from ending by itself.
      child.unref();
      resolve();
    });
  });
}
