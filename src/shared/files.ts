// What the engine tells of the files of a machine. Paths go back to it exactly as they came.

import { parseReport, type GitReport } from './git.ts';
import { ifAbsent, keyed, listOf, recordOf, withDefault, wordOf, type Parser } from './record.ts';
import { parseSaid, type Said } from './said.ts';
import { parseTarget, type Target } from './target.ts';
import { bool, isRecord, num, obj, ProtocolError, str, strings } from './validate.ts';

/** A file or folder of some machine. */
export interface FileRef {
  readonly target: Target;
  readonly path: string;
  readonly isFolder: boolean;
}

/** "link" leads to anything but a folder, or nowhere. */
export type EntryKind = 'folder' | 'folderLink' | 'link' | 'file';

export interface Entry {
  readonly name: string;
  readonly path: string;
  readonly kind: EntryKind;
  readonly size: number;
  /** Only to be compared. */
  readonly modified: number | null;
  /** The system marks it as hidden. */
  readonly hidden?: true;
}

export interface Listing {
  /** The absolute path that the asked one stands for. */
  readonly resolved: string;
  readonly entries: readonly Entry[];
}

/** `size:checksum` of a file's bytes. The window compares versions, and never computes one. */
export type FileVersion = string;

export type VersionNow = { readonly version: FileVersion; readonly size?: number } | { readonly missing: true };

export interface FilesList {
  /** By the paths that were asked, as they were written; null for a folder that did not open. */
  readonly folders: Readonly<Record<string, Listing | null>>;
  /** Why folders did not open. */
  readonly errors?: Readonly<Record<string, Said>>;
  /** Left out when it was not asked for; null outside of repositories. */
  readonly git?: GitReport | null;
  /** Of the file whose version was asked for. */
  readonly open?: VersionNow;
}

export type ContentKind = 'text' | 'image' | 'binary' | 'toobig' | 'missing' | 'folder' | 'error';

/** How a text file is written on its disk; a save keeps it. */
export interface TextFormat {
  readonly encoding?: 'utf8' | 'latin1';
  readonly bom?: boolean;
  readonly eol?: 'lf' | 'crlf';
}

export interface ViewerContent extends TextFormat {
  readonly kind: ContentKind;
  readonly size: number;
  readonly text?: string;
  /** A data URL. */
  readonly image?: string;
  /** Why the file is not shown. */
  readonly message?: string;
  readonly version?: FileVersion;
  readonly writable?: boolean;
  /** Where the path leads, when it is a link. */
  readonly link?: string;
  /** Unsaved edits of this file that the engine keeps, the latest first. */
  readonly drafts?: readonly FileDraft[];
}

/** An unsaved edit, and the version that it began from. The id belongs to the editor that holds it. */
export interface FileDraft {
  readonly id: string;
  readonly text: string;
  readonly base: FileVersion | null;
}

export interface FileWritten {
  readonly version: FileVersion;
  readonly size: number;
  readonly modified?: number;
}

/** What a watch has seen. */
export interface FilesChanged {
  readonly watch: string;
  readonly folders: readonly string[];
  readonly git?: true;
  readonly file?: VersionNow;
}

/** A well-known folder of this computer. */
export interface FolderPlace {
  /** "home", "desktop", "documents", "downloads", "icloud" or "onedrive" */
  readonly kind: string;
  readonly name: string;
  readonly path: string;
}

export const isFolderLike = ({ kind }: Pick<Entry, 'kind'>): boolean => kind === 'folder' || kind === 'folderLink';

export const isHiddenEntry = ({ hidden, name }: Entry): boolean => hidden === true || name.startsWith('.');

export const parseFileRef: Parser<FileRef> = recordOf({ target: parseTarget, path: str, isFolder: bool });

const parseKind = wordOf<EntryKind>('folder', 'folderLink', 'link', 'file');

export function parseEntry(value: unknown, path = 'entry'): Entry {
  const { name, path: full, kind, size, modified, hidden } = obj(value, path);
  return {
    name: str(name, `${path}.name`),
    path: str(full, `${path}.path`),
    kind: parseKind(kind, `${path}.kind`),
    size: size == null ? 0 : num(size, `${path}.size`),
    modified: modified == null ? null : num(modified, `${path}.modified`),
    ...(bool(hidden, `${path}.hidden`) && { hidden: true }),
  };
}

const VERSION = /^\d+:\d+$/;

export const parseVersion: Parser<FileVersion> = (value, path) => {
  const version = str(value, path);
  if (VERSION.test(version)) return version;
  throw new ProtocolError(`${path}: versão fora de tamanho:crc`);
};

const parseDrafts: Parser<readonly FileDraft[]> = listOf(
  recordOf({ id: str, text: str, base: (value, path) => (value === null ? null : parseVersion(value, path)) }),
);

/** null: no version is known. */
export function parseVersionNow(value: unknown): VersionNow | null {
  if (!isRecord(value)) return null;
  const { missing, version, size } = value;
  if (missing === true) return { missing };
  if (typeof version !== 'string' || !VERSION.test(version)) return null;
  return { version, ...(typeof size === 'number' && { size }) };
}

const parseListing: Parser<Listing> = recordOf({
  resolved: str,
  entries: withDefault(listOf<Entry>(parseEntry), []),
});
const parseFolders = keyed(withDefault(parseListing, null));
const parseErrors = keyed(parseSaid);

export function parseFilesList(value: unknown): FilesList {
  const { folders, errors, git, open } = obj(value, 'result');
  const version = parseVersionNow(open);
  return {
    folders: parseFolders(folders, 'result.folders'),
    ...(errors != null && { errors: parseErrors(errors, 'result.errors') }),
    ...(git !== undefined && { git: git === null ? null : parseReport(git, 'result.git') }),
    ...(version && { open: version }),
  };
}

const parseContentKind = wordOf<ContentKind>('text', 'image', 'binary', 'toobig', 'missing', 'folder', 'error');
const IMAGE = /^data:image\/[a-z0-9.+-]+;base64,/i;

function parseImage(value: unknown, path: string): string {
  const image = str(value, path);
  if (IMAGE.test(image)) return image;
  throw new ProtocolError(`${path}: imagem fora de data URL`);
}

export function parseViewerContent(value: unknown): ViewerContent {
  const { kind, size, text, image, message, version, encoding, bom, eol, writable, link, drafts } = obj(
    value,
    'result',
  );
  return {
    kind: parseContentKind(kind, 'result.kind'),
    size: ifAbsent(num, 0)(size, 'result.size'),
    ...(text != null && { text: str(text, 'result.text') }),
    ...(image != null && { image: parseImage(image, 'result.image') }),
    ...(message != null && { message: str(message, 'result.message') }),
    ...(version != null && { version: parseVersion(version, 'result.version') }),
    ...((encoding === 'utf8' || encoding === 'latin1') && { encoding }),
    ...(typeof bom === 'boolean' && { bom }),
    ...((eol === 'lf' || eol === 'crlf') && { eol }),
    ...(typeof writable === 'boolean' && { writable }),
    ...(link != null && { link: str(link, 'result.link') }),
    ...(drafts != null && { drafts: parseDrafts(drafts, 'result.drafts') }),
  };
}

export function parseFileWritten(value: unknown): FileWritten {
  const { version, size, modified } = obj(value, 'result');
  return {
    version: parseVersion(version, 'result.version'),
    size: num(size, 'result.size'),
    ...(typeof modified === 'number' && { modified }),
  };
}

export function parseFilesChanged(value: unknown): FilesChanged {
  const { watch, folders, git, file } = obj(value, 'event');
  const version = parseVersionNow(file);
  return {
    watch: str(watch, 'event.watch'),
    folders: strings(folders, 'event.folders'),
    ...(git === true && { git }),
    ...(version && { file: version }),
  };
}

const parsePlace: Parser<FolderPlace> = recordOf({ kind: str, name: str, path: str });

export function parsePlaces(value: unknown): readonly FolderPlace[] {
  return withDefault(listOf(parsePlace), [])(obj(value, 'result').places, 'result.places');
}

/** One for each path that was asked for, in that order. */
export function parsePaths(value: unknown): readonly string[] {
  return strings(obj(value, 'result').paths, 'result.paths');
}
