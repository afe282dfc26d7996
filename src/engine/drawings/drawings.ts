// The drawings of the cards. Each stays under its card's id when the card is closed or deleted, so it comes back with it; what
// nothing can bring back any more goes at the next start.

import type { Database } from 'better-sqlite3';
import { MOST_DRAWING_BYTES, type LoadedDrawing, type Scene } from '../../shared/drawings.ts';
import { attempt } from '../../shared/report.ts';
import { say } from '../../shared/said.ts';
import { EngineError, told, type Events } from '../method.ts';
import type { Launch, Workspaces } from '../workspaces/index.ts';
import { DrawingStorage } from './drawing-storage.ts';

export interface DrawingsOptions {
  readonly db: Database;
  readonly events: Events;
  readonly workspaces: Pick<Workspaces, 'changed' | 'launch' | 'node'>;
}

const TIDY_AFTER = 5000;

export class Drawings {
  private readonly options: DrawingsOptions;
  private readonly storage: DrawingStorage;
  /** Cards that left their workspace. The last stroke may arrive after that. */
  private readonly left = new Set<string>();

  constructor(options: DrawingsOptions) {
    this.options = options;
    options.workspaces.changed.on(({ after, before }) => {
      if (after.nodes.length >= before.nodes.length) return;
      const stay = new Set(after.nodes.map(({ id }) => id));
      for (const { id, kind } of before.nodes) if (kind === 'draw' && !stay.has(id)) this.left.add(id);
    });
    this.storage = new DrawingStorage(options.db);
    const cardless = this.storage.cardless();
    if (cardless.length > 0) setTimeout(() => attempt(() => this.storage.tidy(cardless)), TIDY_AFTER).unref();
  }

  load(workspace: string, card: string): LoadedDrawing {
    this.check(workspace, card);
    return { rev: this.storage.rev(card), scene: this.sceneOf(card) };
  }

  /** `rev`: the revision that the edit began from. Nobody else's edit is written over. */
  save(workspace: string, card: string, rev: number, scene: Scene): { rev: number; missing: readonly string[] } {
    this.check(workspace, card);
    const { storage } = this;
    const saved = storage.transaction(() => {
      if (storage.rev(card) !== rev) {
        throw new EngineError('stale', say('O desenho mudou desde então.'), this.load(workspace, card));
      }
      const missing = storage.save(card, rev + 1, scene);
      if (JSON.stringify(scene.elements).length + storage.size(card) > MOST_DRAWING_BYTES) {
        throw told('refused', 'O desenho ficou grande demais: tire uma imagem.');
      }
      return { rev: rev + 1, missing };
    });
    this.options.events.send('draw.changed', { workspace, node: card, rev: saved.rev });
    return saved;
  }

  /** What a copy of the card needs to begin with the drawing as it now is. */
  forCopy(card: string): Launch {
    const drawing = this.storage.keep(card);
    return drawing === null ? {} : { drawing };
  }

  /** `drawing`: a card, or the name of a kept state. */
  asFile(drawing: string): string | null {
    const scene = this.sceneOf(drawing);
    const elements = scene?.elements.filter(({ isDeleted }) => !isDeleted) ?? [];
    return elements.length === 0
      ? null
      : JSON.stringify({ type: 'excalidraw', version: 2, ...scene, elements }, null, 1);
  }

  private sceneOf(card: string): Scene | null {
    const { drawing } = this.options.workspaces.launch(card);
    return this.storage.load(card) ?? (drawing === undefined ? null : this.storage.load(drawing));
  }

  private check(workspace: string, card: string): void {
    const stands = this.options.workspaces.node(workspace, card)?.kind === 'draw';
    if (!stands && !this.left.has(card)) throw told('missing', 'O desenho não existe mais.');
  }
}
