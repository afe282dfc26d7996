// The engine's watch of the folders that a tree of this computer shows. A watch never changes: when the tree shows other
// folders, it is let go and a new one is asked for.
//
//   none → asked → live          a refused one is asked again only for other folders, or once all was let go

import type { FilesChanged } from '../../shared/files.ts';
import { fieldsOf } from '../../shared/validate.ts';
import { has } from '../base/features.ts';
import type { FileTreeCard } from './card.ts';

/** After a change git is asked at most this often; in a slow repository, at most this often. */
const GIT_MS = 2000;
const SLOW_GIT_MS = 10_000;
const SHORTEST_WAIT_MS = 50;
/** A listing that is younger than this needs no other one when the watch begins. */
const FRESH_MS = 1000;

interface LiveWatch {
  readonly id: string;
  readonly key: string;
  /** How the engine watches. */
  readonly mode: string;
}

export class TreeWatch {
  /** The page is about to go: what it asked for now would stay in the engine. */
  private static stopped = false;
  private readonly card: FileTreeCard;
  private live: LiveWatch | null = null;
  private asked: string | null = null;
  private refused: string | null = null;
  /** Answers to what was asked before do not count. */
  private generation = 0;
  private gitTimer = 0;

  constructor(card: FileTreeCard) {
    this.card = card;
  }

  static stopAll(): void {
    TreeWatch.stopped = true;
  }

  get isLive(): boolean {
    return this.live !== null;
  }

  get mode(): string | null {
    return this.live?.mode ?? null;
  }

  private get isWanted(): boolean {
    const { card } = this;
    const { host, id, model, spec } = card;
    if (!card.started || card.disposed || TreeWatch.stopped || document.hidden) return false;
    // a root that is gone is not watched: the tree looks by itself until it is back
    const isOpen = model.children.has(spec.root) && !model.failed.has(spec.root);
    return spec.target.kind === 'local' && has('files.watch') && isOpen && host.isShown(id);
  }

  /** Brings the watch in line with what the tree shows. */
  sync(): void {
    if (!this.isWanted) return this.release();
    const { card } = this;
    const folders = card.shownFolders;
    const top = card.model.git?.top ?? null;
    const file = card.openFile && !card.openFile.isHeavy ? card.openFile.path : null;
    const key = JSON.stringify([folders, top, file]);
    if (key === this.live?.key || key === this.asked || key === this.refused) return;
    const begins = !this.live && this.asked === null;
    this.release();
    this.asked = key;
    const params = { target: card.spec.target, folders, ...(top !== null && { git: top }), ...(file && { file }) };
    void this.ask(key, params, begins);
  }

  private async ask(key: string, params: { folders: readonly string[] }, begins: boolean): Promise<void> {
    const { card, generation } = this;
    const reply = await card.host.request('files.watch', params);
    const { watch: id, mode } = fieldsOf('ok' in reply ? reply.ok : null);
    if (generation !== this.generation) {
      if (typeof id === 'string') void card.host.request('files.unwatch', { watch: id });
      return;
    }
    this.asked = null;
    if (typeof id !== 'string') {
      this.refused = key;
      return;
    }
    this.live = { id, key, mode: typeof mode === 'string' ? mode : 'events' };
    card.stats.watchStarts++;
    const now = performance.now();
    if (begins && now - card.listing.lastList < FRESH_MS) return;
    card.listing.lastFullList = now; // something may have changed before the watch began
    this.load(params.folders, begins, true);
  }

  release(): void {
    this.generation++;
    this.asked = this.refused = null;
    if (!this.live) return;
    void this.card.host.request('files.unwatch', { watch: this.live.id });
    this.live = null;
    this.card.stats.watchStops++;
  }

  /** The link to the engine went or came back, and its watches went with it. */
  engineChanged(): void {
    this.generation++;
    this.live = this.asked = this.refused = null;
    this.sync();
  }

  /** False when it is about another watch. */
  event({ watch, folders, git, file }: FilesChanged): boolean {
    const { card, live } = this;
    if (live?.id !== watch) return false;
    card.stats.watchEvents++;
    const { root } = card.spec;
    const shown = new Set([root, ...card.model.children.keys(), ...card.shownFolders]);
    const changed = folders.filter((folder) => shown.has(folder));
    if (changed.length > 0 || git) this.load(changed.length > 0 ? changed : [root], git === true);
    if (file) card.openFile?.versionNow(file);
    return true;
  }

  /** Git is asked now when that is due, else soon: the last change of many gets its colour too. */
  private load(folders: readonly string[], git: boolean, open = false): void {
    const asks = git || this.gitWait <= 0;
    void this.card.listing.load(folders, { git: asks, open });
    if (!asks) this.askGitSoon();
  }

  /** How long git rests still. */
  private get gitWait(): number {
    const { gitAsked, isSlow } = this.card.listing;
    return gitAsked + (isSlow ? SLOW_GIT_MS : GIT_MS) - performance.now();
  }

  private askGitSoon(): void {
    if (this.gitTimer > 0) return;
    const due = () => {
      this.gitTimer = 0;
      const { card } = this;
      if (card.disposed || !this.live) return;
      if (this.gitWait > 0) this.askGitSoon();
      else void card.listing.load([card.spec.root], { git: true });
    };
    this.gitTimer = window.setTimeout(due, Math.max(SHORTEST_WAIT_MS, this.gitWait));
  }

  dispose(): void {
    clearTimeout(this.gitTimer);
    this.release();
  }
}
