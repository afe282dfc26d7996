// Which folder the browser is in, and what it knows of it. The panel draws it.

import { FilePath } from '../../shared/file-paths.ts';
import { isFolderLike, isHiddenEntry, parseFilesList, type Listing } from '../../shared/files.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import type { Target } from '../../shared/target.ts';
import { ProtocolError } from '../../shared/validate.ts';
import { saidText } from '../base/engine-text.ts';
import { t } from '../base/i18n.ts';
import type { FolderBrowserHost } from './host.ts';

/**
 * Built from one listing by shownFolder and replaced whole at the next, never changed in place.
 */
export interface ShownFolder {
  /**
   * The resolved path from the listing, which can differ from the folder asked for, as with "~".
   */
  readonly path: string;
  /** The path as the person reads it: the home folder is "~". */
  readonly display: string;
  /**
   * Null at the top, where there is no folder above.
   */
  readonly parent: string | null;
  readonly folders: readonly { readonly name: string; readonly hidden: boolean }[];
  /** Of everything in it. */
  readonly names: readonly string[];
}

/**
 * Case and accents do not count, and digits compare as numbers: "b2" stands before "B10".
 */
const NAMES = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true });

export function shownFolder({ resolved, entries }: Listing, home: string | null): ShownFolder {
  const folders = entries.filter(isFolderLike).map((entry) => ({ name: entry.name, hidden: isHiddenEntry(entry) }));
  return {
    path: resolved,
    display: displayed(resolved, home),
    parent: FilePath.isTop(resolved) ? null : FilePath.parent(resolved),
    folders: folders.toSorted((one, other) => NAMES.compare(one.name, other.name)),
    names: entries.map(({ name }) => name),
  };
}

/** A home on a drive keeps its whole path. */
const displayed = (path: string, home: string | null): string =>
  home === null || /^[A-Za-z]:/.test(path) ? path : FilePath.fromHome(path, [home]);

const onPlatform = (...platforms: readonly string[]) => platforms.includes(document.body.dataset.platform ?? '');

/**
 * State for one target. Nothing here announces a change: a caller draws again after calling open
 * and once more when it resolves.
 */
export class Folders {
  readonly isLocal: boolean;
  readonly isWindows: boolean;
  readonly ignoresCase: boolean;
  /**
   * Stays set while another folder loads and after a failure, so look at error first.
   */
  shown: ShownFolder | null = null;
  loading = false;
  /** Stands in place of the folder's content. */
  error: string | null = null;
  private readonly host: FolderBrowserHost;
  private readonly target: Target;
  /**
   * Learned from the first listing of "~" that succeeds, then kept. Until then paths show in full.
   */
  private home: string | null = null;
  /**
   * Number of the latest open.
   */
  private request = 0;

  constructor(host: FolderBrowserHost, target: Target) {
    this.host = host;
    this.target = target;
    this.isLocal = target.kind === 'local';
    // The page's platform describes this computer, so for any other target both flags stay false.
    this.isWindows = this.isLocal && onPlatform('win32');
    this.ignoresCase = this.isLocal && onPlatform('win32', 'darwin');
  }

  /** Its name. */
  get machine(): string {
    return this.host.machineName(this.target);
  }

  /** False when a later call has taken over. */
  async open(folder: string): Promise<boolean> {
    const request = ++this.request;
    this.loading = true;
    this.error = null;
    // Comes before the folder itself, because shownFolder needs the home to write "~". A failure
    // here is not shown: home stays null and the next open asks again.
    if (this.home === null) {
      const home = await this.list('~');
      if (typeof home !== 'string') this.home = home.resolved;
    }
    const answer = await this.list(folder);
    // Opens can overlap while they wait. If one starts as 1 and another as 2, the first finds 2
    // here and leaves loading, error and shown to the second.
    if (request !== this.request) return false;
    this.loading = false;
    if (typeof answer === 'string') this.error = answer;
    else this.shown = shownFolder(answer, this.home);
    return true;
  }

  /** The well-known ones of the machine. */
  places(): Promise<EngineReply> {
    return this.host.request('files.places', { target: this.target });
  }

  create(folder: string, name: string): Promise<EngineReply> {
    return this.host.request('files.op', { op: 'mkdir', target: this.target, folder, name });
  }

  /** The folder, or why it does not open. */
  private async list(folder: string): Promise<Listing | string> {
    const { host, target } = this;
    const reply = await host.request('files.list', { target, paths: [folder] });
    const unknown = t('Não consegui abrir %@ em %@.', folder, this.machine);
    // The engine's message wins; an empty one gives way to the general sentence.
    if ('err' in reply) return reply.err.msg || unknown;
    try {
      const { folders, errors } = parseFilesList(reply.ok);
      const reason = errors?.[folder];
      // Both maps are keyed by the path as asked for, not as resolved. A listing wins over an
      // error.
      return folders[folder] ?? (reason ? saidText(reason) : unknown);
    } catch (error) {
      // A reply of the wrong shape reads as a folder that does not open; other errors go on to the
      // caller.
      if (error instanceof ProtocolError) return unknown;
      throw error;
    }
  }
}
