// File cards. The engine keeps a copy of each file, so that a card goes on showing it when the original moves; until the
// copy is made, and for folders, the original serves.

import { constants, existsSync, mkdirSync, readdirSync, rmSync, statSync } from 'node:fs';
import { copyFile, rename } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Database } from 'better-sqlite3';
import type { IntentResult } from '../../shared/answers.ts';
import { changeNode } from '../../shared/draft.ts';
import type { Frame, Point } from '../../shared/frame.ts';
import type { IntentOf } from '../../shared/intents.ts';
import { report } from '../../shared/report.ts';
import { LOCAL } from '../../shared/target.ts';
import type { Node } from '../../shared/workspace.ts';
import { fullPath } from '../full-path.ts';
import { EngineError } from '../method.ts';
import { newCard, type WorkspaceChange, type Workspaces } from '../workspaces/index.ts';
import { lookAtFile, type SeenFile } from './look-at-file.ts';

type AddFiles = IntentOf<'addFiles'>;

export interface AttachmentsOptions {
  readonly db: Database;
  readonly workspaces: Workspaces;
  /** The engine's folder of data. */
  readonly folder: string;
}

const GAP = 20;
const COLUMNS = 4;
const TIDY_AFTER = 5000;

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

export class Attachments {
  private readonly options: AttachmentsOptions;
  private readonly folder: string;
  private readonly copying = new Set<Promise<void>>();

  constructor(options: AttachmentsOptions) {
    this.options = options;
    this.folder = join(options.folder, 'files');
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    options.workspaces.changed.on((change) => this.follow(change));
    const kept = readdirSync(this.folder);
    if (kept.length > 0) setTimeout(() => this.tidy(kept), TIDY_AFTER).unref();
  }

  /** The files are looked at first, and the workspace may change meanwhile: the cards are added to it as it is then. */
  async add(workspace: string, intent: AddFiles): Promise<IntentResult> {
    const { workspaces } = this.options;
    const given = intent.items ?? (intent.paths ?? []).map((path) => ({ target: LOCAL, path }));
    if (given.some(({ target }) => target.kind !== 'local')) {
      throw new EngineError('unsupported', 'Só arquivos deste computador viram cartões.');
    }
    const found = await Promise.allSettled(given.map(({ path }) => lookAtFile(fullPath(path, homedir()))));
    const files = found.flatMap((one) => (one.status === 'fulfilled' ? one.value : []));
    if (files.length === 0) throw new EngineError('refused', 'O arquivo não existe mais.');
    const frames = filesAround(intent.at, files);
    return workspaces.add(workspace, intent, (draft) =>
      files.map(({ path, name, kind, size }, index) => {
        const origin = intent.items ? { target: LOCAL, path } : null;
        const file = { name, kind, size, asset: null, path, origin };
        return newCard(draft, { kind: 'file', frame: frames[index]!, title: name, file }, intent);
      }),
    );
  }

  /** The copies that are being made now are there. */
  async settled(): Promise<void> {
    await Promise.all(this.copying);
  }

  /** Where the card's file lies on this computer. */
  locate({ id, title, file }: Node): object {
    if (!file) throw new EngineError('missing', 'Este cartão não tem um arquivo aqui.');
    const copy = file.asset === null ? null : join(this.folder, file.asset);
    const path = copy !== null && existsSync(copy) ? copy : file.path;
    if (path === null) throw new EngineError('missing', `O arquivo do cartão ${id} não existe mais.`);
    const found = statSync(path, { throwIfNoEntry: false });
    const { name, kind } = file;
    return { path, name: name || title, kind, size: found?.size ?? 0, exists: found !== undefined };
  }

  private follow({ id, come }: WorkspaceChange): void {
    for (const node of come) {
      const { file } = node;
      if (!file?.path || file.asset !== null || file.kind === 'folder') continue;
      const copy = this.keep(id, node.id, file.path).catch(report);
      this.copying.add(copy);
      void copy.then(() => this.copying.delete(copy));
    }
  }

  private async keep(workspace: string, card: string, path: string): Promise<void> {
    const { workspaces } = this.options;
    const name = workspaces.node(workspace, card)?.file?.name ?? '';
    const asset = `${card.slice(0, 8)}-${name}`;
    const copy = join(this.folder, asset);
    // a card that comes back by "redo" finds the copy of its first time
    if (!existsSync(copy)) {
      await copyFile(path, `${copy}.new`, constants.COPYFILE_FICLONE);
      await rename(`${copy}.new`, copy);
    }
    const where = workspaces.workspaceOf(card); // it may have been moved, or deleted
    if (where === null) return; // if it comes back, its copy is there
    workspaces.change(where, (draft) =>
      changeNode(draft, card, (node) => (node.file ? { ...node, file: { ...node.file, asset } } : node)),
    );
  }

  /** Copies whose card was deleted went on serving undo; after a restart nothing asks for them. */
  private tidy(names: readonly string[]): void {
    const { db } = this.options;
    const used = new Set<unknown>();
    for (const assets of [
      `select json_extract(record, '$.file.asset') from nodes`,
      `select json_extract(record, '$.node.file.asset') from closed_cards`,
      `select json_extract(value, '$.file.asset') from clips, json_each(clips.record, '$.nodes')`,
      `select json_extract(value, '$.file.asset') from saved_groups, json_each(saved_groups.cards, '$.nodes')`,
    ]) {
      for (const name of db.prepare(assets).pluck().all()) used.add(name);
    }
    for (const name of names) if (!used.has(name)) rmSync(join(this.folder, name), { force: true });
  }
}
