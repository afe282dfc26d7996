// The clipboard's files, pictures and copied cards, which pages may not read or write by themselves.
import { readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import type { ClipboardFile, ClipboardPayload, CopiedFiles, FileData } from '../shared/bridge.ts';
import { CHAT_IMAGE_READ_BYTES, chatImageType } from '../shared/chat-files.ts';
import { MAX_UPLOAD_BYTES } from '../shared/protocol.ts';
import type { Attachments } from './attachments.ts';
import { clipboardPaths, fileClipboardTypes } from './clipboard-paths.ts';
import type { ClipboardAccess, Log } from './desktop.ts';

/** Holds the engine's id of a copy of cards; the cards themselves never leave the engine. */
const NODES_FORMAT = 'web application/x-kestrun-nodes';

/**
 * A path from the clipboard that existed when it was looked up. The size lets a paste be refused
 * before any content is read.
 */
interface FoundFile {
  path: string;
  size: number;
  /** False for folders and everything else that cannot be read as a whole. */
  regular: boolean;
}

/**
 * Uses local time, and adds 1 because `getMonth` counts from 0: 2 January 2026, 03:04:05 gives
 * `print-2026-01-02-030405.png`. Two calls within one second give the same name.
 */
export function printName(now = new Date()): string {
  const two = (value: number): string => String(value).padStart(2, '0');
  const date = [now.getFullYear(), two(now.getMonth() + 1), two(now.getDate())].join('-');
  return `print-${date}-${two(now.getHours())}${two(now.getMinutes())}${two(now.getSeconds())}.png`;
}

/**
 * Reads go through `clipboardPaths` and writes through `fileClipboardTypes`, both with the same
 * `platform`, so what is written here can be read back here.
 */
export class ClipboardFiles {
  private readonly clipboard: ClipboardAccess;
  private readonly attachments: Pick<Attachments, 'clipboardFiles' | 'savePasted'>;
  private readonly platform: string;
  private readonly log: Log;

  constructor(
    clipboard: ClipboardAccess,
    attachments: Pick<Attachments, 'clipboardFiles' | 'savePasted'>,
    platform: string,
    log: Log,
  ) {
    this.clipboard = clipboard;
    this.attachments = attachments;
    this.platform = platform;
    this.log = log;
  }

  /** Copies cards: their copy's id, and their files for the file manager. */
  async writeNodes(clip: unknown, cards: unknown): Promise<CopiedFiles> {
    const { paths, missing } = await this.attachments.clipboardFiles(cards);
    const nodes = { [NODES_FORMAT]: JSON.stringify({ clip: String(clip) }) };
    try {
      // The id and the file list go in one write, so a paste can find either. Without paths the
      // second part is empty and only the id is written.
      await this.clipboard.write({ ...nodes, ...fileClipboardTypes(paths, this.platform) });
      return { paths, missing };
    } catch (error) {
      this.log('[cópia] a área de transferência recusou:', error);
    }
    // With no paths the failed write held the id alone, and a second try would be the same write.
    // A failure here is logged and not thrown.
    if (paths.length) {
      await this.clipboard.write(nodes).catch((error: unknown) => this.log('[cópia] nem os cartões:', error));
    }
    // The empty list tells the caller that no files reached the clipboard, even if the id did.
    return { paths: [], missing };
  }

  /**
   * Gives null when the read fails, the format is absent, the JSON is broken or the id is not a
   * non-empty string. An absent format makes `Buffer.from` throw on null, which the `catch` turns
   * into the same answer.
   */
  async readNodes(): Promise<string | null> {
    try {
      const { clip } = JSON.parse(Buffer.from((await this.clipboard.read(NODES_FORMAT))!).toString()) as {
        clip?: unknown;
      };
      return typeof clip === 'string' && clip ? clip : null;
    } catch {
      return null;
    }
  }

  /**
   * The trip through a file address makes each path absolute and resolves its dots, so the
   * returned paths are those that a reader will get. A value that is no list counts as empty and
   * leaves the clipboard untouched. Unlike in `writeNodes`, a refused write reaches the caller.
   */
  async writeFiles(list: unknown): Promise<string[]> {
    const windows = this.platform === 'win32';
    const paths = (Array.isArray(list) ? list : []).map((path) =>
      fileURLToPath(pathToFileURL(String(path), { windows }), { windows }),
    );
    if (paths.length) await this.clipboard.write(fileClipboardTypes(paths, this.platform));
    return paths;
  }

  /**
   * Keeps paths that no longer exist, as `isFolder: false`, whereas `found` drops them.
   */
  async files(): Promise<ClipboardFile[]> {
    const paths = await clipboardPaths(this.clipboard, this.platform);
    return Promise.all(
      paths.map(async (path) => ({ path, isFolder: (await stat(path).catch(() => null))?.isDirectory() ?? false })),
    );
  }

  /** What a paste into a terminal or a chat finds. `withData` "images" reads only pictures. */
  async payload(withData: unknown, textFirst: unknown): Promise<ClipboardPayload> {
    // Files win over text and pictures, even when `textFirst` is true.
    const found = await this.found();
    if (found.length) return filesPayload(found, withData);
    if (textFirst === true) {
      const text = await this.clipboard.readText();
      if (text) return { kind: 'text', text };
    }
    const image = await this.image();
    // The last resort is text, which may be empty, so a paste from an empty clipboard still gets a
    // payload.
    if (!image) return { kind: 'text', text: await this.clipboard.readText() };
    // The limit applies to the raw bytes; base64 makes them about a third longer.
    if (image.length > MAX_UPLOAD_BYTES) return { kind: 'tooBig', bytes: image.length };
    return { kind: 'image', file: { name: printName(), data: Buffer.from(image).toString('base64') } };
  }

  /** A paste onto the canvas: a screenshot becomes a file first. */
  async canvas(): Promise<{ paths: string[] }> {
    const found = await this.found();
    if (found.length) return { paths: found.map((file) => file.path) };
    const image = await this.image();
    const saved = image && (await this.attachments.savePasted(printName(), Buffer.from(image).toString('base64')));
    return { paths: saved ? [saved] : [] };
  }

  /**
   * Looks the paths up one after the other, which keeps the clipboard's order, and leaves out
   * those that have gone.
   */
  private async found(): Promise<FoundFile[]> {
    const found: FoundFile[] = [];
    for (const path of await clipboardPaths(this.clipboard, this.platform)) {
      const status = await stat(path).catch(() => null);
      if (!status) continue;
      found.push({ path, size: status.size, regular: status.isFile() });
    }
    return found;
  }

  /**
   * A failed read and an empty picture both count as no picture, so callers need one check.
   */
  private async image(): Promise<Uint8Array | null> {
    const image = await this.clipboard.read('image/png').catch(() => null);
    return image?.length ? image : null;
  }
}

async function filesPayload(found: readonly FoundFile[], withData: unknown): Promise<ClipboardPayload> {
  const paths = found.map((file) => file.path);
  const dirs = found.filter((file) => !file.regular).map((file) => file.path);
  // Any other value of `withData` asks for the paths alone, and no file is read.
  if (withData !== true && withData !== 'images') return { kind: 'files', paths, dirs };
  const taken = found.filter(
    ({ path, size, regular }) =>
      regular && (withData === true || (chatImageType(path) !== undefined && size <= CHAT_IMAGE_READ_BYTES)),
  );
  // Adds up only the files whose data would be sent, before reading them. With a 21 MiB `big.bin`
  // and a one-byte `p.png`, `true` counts both and is too big, while "images" counts one byte.
  const bytes = taken.reduce((total, file) => total + file.size, 0);
  if (bytes > MAX_UPLOAD_BYTES) return { kind: 'tooBig', bytes };
  const files: (FileData & { path: string })[] = [];
  for (const { path } of taken) files.push({ name: basename(path), path, data: await readFile(path, 'base64') });
  return { kind: 'files', paths, dirs, files };
}
