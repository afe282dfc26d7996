// File cards. The engine keeps a copy of each file, so that a card goes on showing it when the original moves; until the
// copy is made, and for folders and large files, the original serves. A text that is edited in its card changes the copy,
// never the original. A copy goes when no card shows it and no undo can bring one back.

import { randomUUID } from 'node:crypto';
import { constants, copyFileSync, existsSync, mkdirSync, readdirSync, rmSync, statSync } from 'node:fs';
import { copyFile, rename } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import type { Database } from 'better-sqlite3';
import type { IntentResult } from '../../shared/answers.ts';
import { changeNode } from '../../shared/draft.ts';
import type { Frame, Point } from '../../shared/frame.ts';
import type { IntentOf } from '../../shared/intents.ts';
import { report } from '../../shared/report.ts';
import { FilePath } from '../../shared/file-paths.ts';
import type { FileInfo, Node } from '../../shared/workspace.ts';
import { droppedFolder } from '../data-folder.ts';
import { fullPath } from '../full-path.ts';
import { told } from '../method.ts';
import { newCard, type WorkspaceChange, type Workspaces } from '../workspaces/index.ts';
import { lookAtFile, type SeenFile } from './look-at-file.ts';

type AddFiles = IntentOf<'addFiles'>;
type Item = NonNullable<AddFiles['items']>[number];

export interface AttachmentsOptions {
  readonly db: Database;
  readonly workspaces: Workspaces;
  /** The engine's folder of data. */
  readonly folder: string;
}

const GAP = 20;
const COLUMNS = 4;
const TIDY_AFTER = 5000;
/** Undo forgets its steps without a word. */
const TIDY_AGAIN = 60 * 60 * 1000;
/** In bytes: larger files show from where they are. */
const MOST_COPIED = 100_000_000;
/** In bytes: a disk takes 255, and the copy's name is a little longer. */
const LONGEST_NAME = 240;

/** Rows of cards around a point. */
export function filesAround(at: Point, cards: readonly SeenFile[]): Frame[] {
  const rows = Array.from({ length: Math.ceil(cards.length / COLUMNS) }, (_, row) =>
    cards.slice(row * COLUMNS, (row + 1) * COLUMNS).map(({ card }) => card),
  );
  const heights = rows.map((row) => Math.max(...row.map(({ h }) => h)));
  let y = at.y - heights.reduce((sum, height) => sum + height + GAP, -GAP) / 2;
  return rows.flatMap((row, index) => {
    let x = at.x - row.reduce((sum, { w }) => sum + w + GAP, -GAP) / 2;
    const frames = row.map((size) => {
      const frame = { x: Math.round(x), y: Math.round(y), ...size };
      x += size.w + GAP;
      return frame;
    });
    y += heights[index]! + GAP;
    return frames;
  });
}

/** It was copied here from a server, for its card alone, and only has to be moved. */
const isOurs = ({ asset, origin }: FileInfo): boolean => asset === null && origin?.target.kind === 'host';

export class Attachments {
  private readonly options: AttachmentsOptions;
  private readonly folder: string;
  private readonly dropped: string;
  private readonly copying = new Set<Promise<void>>();
  private tidying: NodeJS.Timeout | undefined;

  constructor(options: AttachmentsOptions) {
    this.options = options;
    this.dropped = droppedFolder(options.folder);
    this.folder = join(options.folder, 'files');
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    options.workspaces.changed.on((change) => this.follow(change));
    options.workspaces.listed.on(() => this.tidySoon()); // one may have been deleted
    this.tidySoon();
  }

  /** The files are looked at first, and the workspace may change meanwhile: the cards are added to it as it is then. */
  async add(workspace: string, intent: AddFiles): Promise<IntentResult> {
    const { workspaces } = this.options;
    const origins = intent.items ?? null;
    const looks = origins
      ? origins.map((item) => this.lookAtItem(item))
      : (intent.paths ?? []).map((path) => lookAtFile(fullPath(path, homedir())));
    const found = await Promise.allSettled(looks);
    const files = found.flatMap((one, index) => {
      if (one.status === 'rejected') return [];
      const { path, target } = origins?.[index] ?? {};
      const origin = target ? { target, path: target.kind === 'local' ? one.value.path : path! } : null;
      return { ...one.value, origin };
    });
    if (files.length === 0) throw told('refused', 'O arquivo não existe mais.');
    const frames = filesAround(intent.at, files);
    return workspaces.add(workspace, intent, (draft) => {
      let { insertAfter } = intent;
      return files.map(({ path, name, kind, size, text, origin }, index) => {
        const file = { name, kind, size, asset: null, path, origin, ...(text && { text }) };
        const card = { kind: 'file', frame: frames[index]!, title: name, file };
        const id = newCard(draft, card, { ...intent, insertAfter });
        insertAfter &&= id; // the next one's tab comes after it
        return id;
      });
    });
  }

  /** The window has copied a server's file here before it asks for the card. */
  private lookAtItem({ copy, path, target }: Item): Promise<SeenFile> {
    if (target.kind === 'local') return lookAtFile(fullPath(path, homedir()));
    if (copy === undefined || dirname(copy) !== this.dropped) {
      throw told('unsupported', 'Só arquivos deste computador viram cartões.');
    }
    return lookAtFile(copy, FilePath.name(path));
  }

  /** The copies that are being made now are there. */
  async settled(): Promise<void> {
    await Promise.all(this.copying);
  }

  /** The file as it is now: later edits in its card do not reach it. */
  frozen(file: FileInfo): FileInfo {
    if (!file.text || file.asset === null || !existsSync(join(this.folder, file.asset))) return file;
    const asset = `${randomUUID().slice(0, 8)}-${file.asset.slice(9)}`; // behind the card that it was made for
    copyFileSync(join(this.folder, file.asset), join(this.folder, asset), constants.COPYFILE_FICLONE);
    return { ...file, asset };
  }

  /** Where the card's file lies on this computer. */
  locate({ id, title, file }: Node) {
    if (!file) throw told('missing', 'Este cartão não tem um arquivo aqui.');
    const copy = file.asset === null ? null : join(this.folder, file.asset);
    const path = copy !== null && existsSync(copy) ? copy : file.path;
    if (path === null) throw told('missing', 'O arquivo do cartão %@ não existe mais.', id);
    const found = statSync(path, { throwIfNoEntry: false });
    const { name, kind } = file;
    return { path, name: name || title, kind, size: found?.size ?? 0, exists: found !== undefined };
  }

  /** The window has written a file of this computer: maybe the text of a card, which is now another than its original. */
  written(path: string, size: number): void {
    if (dirname(path) !== this.folder) return;
    const { db } = this.options;
    const holders = db
      .prepare(`select workspace, id from nodes where json_extract(record, '$.file.asset') = ?`)
      .all(FilePath.name(path)) as { id: string; workspace: string }[];
    for (const { id, workspace } of holders) this.change(workspace, id, { size, origin: null });
  }

  private change(workspace: string, card: string, fields: Partial<FileInfo>): void {
    this.options.workspaces.change(workspace, (draft) =>
      changeNode(draft, card, (node) => (node.file ? { ...node, file: { ...node.file, ...fields } } : node)),
    );
  }

  private follow({ come, gone }: WorkspaceChange): void {
    if (gone.some(({ file }) => file)) this.tidySoon();
    for (const node of come) {
      if (!node.file || !this.needsCopy(node.id, node.file)) continue;
      const copy = this.keep(node.id, node.file).catch(report);
      this.copying.add(copy);
      void copy.then(() => this.copying.delete(copy));
    }
  }

  /** Duplicates share their file, but for texts: an edit in one card must not change the other. */
  private needsCopy(card: string, file: FileInfo): boolean {
    const { asset, kind, path, size, text } = file;
    if (asset === null) return path !== null && kind !== 'folder' && (isOurs(file) || size <= MOST_COPIED);
    return text === true && !asset.startsWith(`${card.slice(0, 8)}-`);
  }

  private async keep(card: string, file: FileInfo): Promise<void> {
    const { workspaces } = this.options;
    const isLong = Buffer.byteLength(file.name) > LONGEST_NAME;
    const asset = `${card.slice(0, 8)}-${isLong ? [...file.name].slice(-LONGEST_NAME / 4).join('') : file.name}`;
    const copy = join(this.folder, asset);
    // a card that comes back by "redo" finds the copy of its first time
    if (!existsSync(copy)) {
      const from = file.asset === null ? file.path! : join(this.folder, file.asset);
      if (!isOurs(file)) await copyFile(from, `${copy}.new`, constants.COPYFILE_FICLONE);
      await rename(isOurs(file) ? from : `${copy}.new`, copy);
    }
    const where = workspaces.workspaceOf(card); // it may have been moved, or deleted
    if (where === null) return; // if it comes back, its copy is there
    this.change(where, card, { asset });
  }

  private tidySoon(after = TIDY_AFTER): void {
    clearTimeout(this.tidying);
    this.tidying = setTimeout(() => this.tidy(), after).unref();
  }

  private tidy(): void {
    if (this.copying.size > 0) return this.tidySoon(); // its card does not name it yet
    this.tidySoon(TIDY_AGAIN);
    const names = readdirSync(this.folder);
    if (names.length === 0) return;
    const { db, workspaces } = this.options;
    const used = new Set<unknown>();
    const cards = new Set<string>();
    for (const { id, file } of workspaces.remembered()) {
      if (!file) continue;
      used.add(file.asset);
      cards.add(id.slice(0, 8)); // it may have had no copy yet in that step
    }
    for (const assets of [
      `select json_extract(record, '$.file.asset') from nodes`,
      `select json_extract(record, '$.node.file.asset') from closed_cards`,
      `select json_extract(value, '$.file.asset') from clips, json_each(clips.record, '$.nodes')`,
      `select json_extract(value, '$.file.asset') from saved_groups, json_each(saved_groups.cards, '$.nodes')`,
    ]) {
      for (const name of db.prepare(assets).pluck().all()) used.add(name);
    }
    for (const name of names) {
      const path = join(this.folder, name);
      if (used.has(name) || cards.has(name.slice(0, 8))) continue;
      const { ctimeMs = Infinity } = statSync(path, { throwIfNoEntry: false }) ?? {};
      if (Date.now() - ctimeMs > TIDY_AFTER / 2) rmSync(path, { recursive: true, force: true }); // else a text is being saved
    }
  }
}
