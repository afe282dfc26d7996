// The files of file cards. The engine keeps them and says where they lie; this service serves them to the app page,
// opens and reveals them, and gives them to the clipboard under the names that their cards show.
import { randomBytes } from 'node:crypto';
import { constants, existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join, parse } from 'node:path';
import type { CopiedFiles, OpenAnswer, RevealAnswer } from '../shared/bridge.ts';
import { fieldsOf, num, obj, str } from '../shared/validate.ts';
import type { FileDialogs, FileIcon, Log } from './desktop.ts';
import type { EngineClient } from './engine-client.ts';
import { cleanFileName, pastedName } from './file-names.ts';
import type { OpenAttempt, OpenGuard } from './open-guard.ts';
import { dropOldest, Recent } from './recent.ts';
import { refusal, serveFile, type ServedFile } from './served-file.ts';

/**
 * In milliseconds. A page that fetches a file in many ranges looks it up for each one, and this
 * spares the engine most of those questions.
 */
const CACHE_LIFETIME = 20_000;
const CACHE_SIZE = 200;
const COPY_LIFETIME = 24 * 60 * 60 * 1000;

export interface Located {
  path: string;
  /** The name that the card shows. */
  name: string;
  kind: string;
  size: number;
  /**
   * The engine's word at the time of the lookup. `whereNow` also checks the disk.
   */
  exists: boolean;
}

/**
 * Defaults stand in for absent fields, but `path` has none. Anything other than a literal `true`
 * in `exists` counts as gone.
 */
function parseLocated(value: unknown): Located {
  const { path, name = '', kind = 'other', size = 0, exists } = obj(value, 'result');
  return {
    path: str(path, 'result.path'),
    name: str(name, 'result.name'),
    kind: str(kind, 'result.kind'),
    size: num(size, 'result.size'),
    exists: exists === true,
  };
}

export interface AttachmentServices {
  /**
   * Read anew at each lookup, so a client that appears or is replaced later is used without
   * building this service again.
   */
  link: { readonly client: Pick<EngineClient, 'result'> | null };
  guard: OpenGuard;
  dialogs: FileDialogs;
  fileIcon: FileIcon;
  userData: string;
  log: Log;
}

export class Attachments {
  readonly pastedFolder: string;
  /**
   * `open` hands this to the guard and also adds its own entry when the file cannot be located.
   */
  readonly opened = new Recent<OpenAttempt>();
  /**
   * Keyed by `workspace/node`, with the time of the lookup in `at`. Only files that exist are put
   * in.
   */
  private readonly cache = new Map<string, { located: Located; at: number }>();
  private readonly services: AttachmentServices;

  constructor(services: AttachmentServices) {
    this.services = services;
    this.pastedFolder = join(services.userData, 'pasted');
  }

  /**
   * Null stands for no client, an error reply and an unreadable reply alike. A file that is gone
   * is still returned, with `exists` false, so that callers can name it.
   */
  async locate(workspace: string, node: string): Promise<Located | null> {
    const key = `${workspace}/${node}`;
    const known = this.cache.get(key);
    if (known && Date.now() - known.at < CACHE_LIFETIME) return known.located;
    const reply = await this.services.link.client?.result('attachments.locate', { workspace, node });
    if (!reply || 'err' in reply) return null;
    try {
      const located = parseLocated(reply.ok);
      if (!located.exists) return located; // its disk may come back
      this.cache.set(key, { located, at: Date.now() });
      dropOldest(this.cache, CACHE_SIZE);
      return located;
    } catch {
      return null;
    }
  }

  /** Answers `/file/WORKSPACE/CARD` and `/fileicon/WORKSPACE/CARD`; `path` is still escaped. */
  async serve(path: string, range?: string | null): Promise<ServedFile> {
    // Splitting comes before decoding, so an escaped slash stays inside its part. '/file/w/c'
    // gives 'file', 'w' and 'c'; '/file/w/' leaves no card and is refused without asking the
    // engine.
    const [kind, workspace, node] = path.split('/').filter(Boolean).map(decoded);
    const located = workspace && node ? await this.locate(workspace, node) : null;
    if (!located?.exists) return refusal(404, 'não encontrado');
    return kind === 'fileicon' ? this.icon(located.path) : serveFile(located.path, range);
  }

  async open(workspace: unknown, node: unknown, confirmed: unknown): Promise<OpenAnswer> {
    if (typeof workspace !== 'string' || typeof node !== 'string') return false;
    const located = await this.locate(workspace, node);
    if (located?.exists) return this.services.guard.openPath(located.path, false, confirmed, this.opened);
    // The target is empty when the engine gave no usable answer at all.
    this.opened.add({ target: located?.path ?? '', ok: false });
    return false;
  }

  async reveal(workspace: unknown, node: unknown): Promise<RevealAnswer> {
    const file = await this.whereNow(workspace, node);
    if (!file) return { ok: false };
    if (!file.exists) return { ok: false, missing: file.name, folder: dirname(file.path) };
    // The guard may answer with something other than a boolean; only `true` counts as revealed.
    return { ok: (await this.services.guard.openPath(file.path, true, false)) === true };
  }

  pick(options: unknown): Promise<string[]> {
    const { title, button } = fieldsOf(options);
    return this.services.dialogs.pick({
      several: true,
      ...(typeof title === 'string' && { title }),
      ...(typeof button === 'string' && { button }),
    });
  }

  /** Keeps a pasted file, never in the place of an earlier one. `data` is in base64. */
  async savePasted(name: unknown, data: unknown): Promise<string | null> {
    if (typeof name !== 'string' || typeof data !== 'string') return null;
    const folder = this.pastedFolder;
    await mkdir(folder, { recursive: true });
    const safe = pastedName(name);
    const { name: stem, ext } = parse(safe);
    // The number goes between stem and extension: when 'a.b.png' is taken, the next try is
    // 'a.b-2.png'.
    for (let number = 1; ; number++) {
      const path = join(folder, number === 1 ? safe : `${stem}-${number}${ext}`);
      try {
        // With 'wx' the check and the creation are a single step, so two pastes at the same moment
        // cannot write over each other.
        await writeFile(path, Buffer.from(data, 'base64'), { flag: 'wx' });
        return path;
      } catch (error) {
        // Only a taken name is worth another try. Swallowing other errors, such as a full disk,
        // would keep the loop running forever.
        if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
      }
    }
  }

  /** The cards' files under the names that the cards show, for the file manager to paste. */
  async clipboardFiles(cards: unknown): Promise<CopiedFiles> {
    const paths: string[] = [];
    const missing: string[] = [];
    // Old copies are swept at most once per call, and only when a new copy is needed.
    let cleaned = false;
    for (const card of Array.isArray(cards) ? cards : []) {
      const { workspace, node } = fieldsOf(card);
      const file = await this.whereNow(workspace, node);
      if (!file) continue;
      if (!file.exists) {
        missing.push(file.name);
        continue;
      }
      const wanted = cleanFileName(file.name);
      // A file that already bears the shown name is given as it is; '1a2b3c4d-foto.JPG' shown as
      // 'foto.JPG' needs a copy.
      if (basename(file.path) === wanted) {
        paths.push(file.path);
        continue;
      }
      if (!cleaned) await this.removeOldCopies();
      cleaned = true;
      paths.push(await this.namedCopy(file.path, wanted));
    }
    return { paths, missing };
  }

  private get copiedFolder(): string {
    return join(this.services.userData, 'copied');
  }

  private async icon(path: string): Promise<ServedFile> {
    // A failure, a null and an empty picture all end in the same 404.
    const icon = await this.services.fileIcon(path, 'large').catch(() => null);
    if (!icon?.length) return refusal(404, 'sem ícone');
    return { status: 200, headers: { 'Content-Type': 'image/png' }, body: icon };
  }

  /** Asks the engine afresh: the file may have been moved or deleted since its card was drawn. */
  private async whereNow(workspace: unknown, node: unknown): Promise<Pick<Located, 'path' | 'name' | 'exists'> | null> {
    if (typeof workspace !== 'string' || typeof node !== 'string') return null;
    // Without this, `locate` could return an answer up to 20 seconds old.
    this.cache.delete(`${workspace}/${node}`);
    const located = await this.locate(workspace, node);
    if (!located) return null;
    const { path, name, exists } = located;
    return { path, name: name || basename(path), exists: exists && existsSync(path) };
  }

  private async namedCopy(path: string, name: string): Promise<string> {
    // A random folder for each copy lets two cards with the same name both keep it unchanged.
    const copy = join(this.copiedFolder, randomBytes(4).toString('hex'), name);
    try {
      await mkdir(dirname(copy), { recursive: true });
      // Shares the data blocks where the file system can do so and makes an ordinary copy
      // elsewhere.
      await copyFile(path, copy, constants.COPYFILE_FICLONE);
      return copy;
    } catch (error) {
      this.services.log('[anexos] não deu para copiar com o nome:', error);
      // The original still gets pasted, only under its stored name.
      return path;
    }
  }

  /**
   * Copies cannot be removed right after the call, because the file manager reads them whenever
   * the person pastes. Those older than a day go when the next copy is made.
   */
  private async removeOldCopies(): Promise<void> {
    // The folder is not there before the first copy, which reads as empty.
    const names = await readdir(this.copiedFolder).catch(() => []);
    for (const name of names) {
      const path = join(this.copiedFolder, name);
      const status = await stat(path).catch(() => null);
      if (status && Date.now() - status.mtimeMs > COPY_LIFETIME) {
        await rm(path, { recursive: true, force: true }).catch(() => {});
      }
    }
  }
}

/**
 * A malformed escape makes `decodeURIComponent` throw; the empty string given instead lets `serve`
 * answer 404.
 */
function decoded(part: string): string {
  try {
    return decodeURIComponent(part);
  } catch {
    return '';
  }
}
