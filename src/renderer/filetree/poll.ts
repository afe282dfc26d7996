// A tree asks again by itself for what it shows, as long as somebody can see it. While the engine watches its folders, only
// git is asked often.

import type { Disposer } from '../../shared/disposers.ts';
import { FilePath } from '../../shared/file-paths.ts';
import { has } from '../base/features.ts';
import { listen } from '../ui/element.ts';
import type { FileTreeCard } from './card.ts';

const LOCAL_MS = 3000;
const SERVER_MS = 10_000;
/** With a watch, everything is listed this often. */
const WATCHED_LIST_MS = 60_000;
const CHANGED_GIT_MS = 10_000;
/** While a server's file is edited, its version is asked for. */
const EDIT_CHECK_MS = 4000;
/** Outside of repositories every third round looks whether there is one now. */
const NO_GIT_ROUNDS = 3;

/** Rounds that were left out while the window was hidden: one makes up for all of them. */
export class HiddenRounds {
  private missed = false;

  /** Whether the round takes place. */
  round(hidden: boolean): boolean {
    this.missed = hidden;
    return !hidden;
  }

  /** Whether a missed round is due now. */
  shown(hidden: boolean): boolean {
    const due = !hidden && this.missed;
    if (due) this.missed = false;
    return due;
  }
}

export class TreePoll {
  private readonly card: FileTreeCard;
  private readonly hiddenRounds = new HiddenRounds();
  private gitRounds = 0;
  private timer = 0;
  private editCheck = 0;
  private unlisten: Disposer | undefined;

  constructor(card: FileTreeCard) {
    this.card = card;
  }

  private get isLocal(): boolean {
    return this.card.spec.target.kind === 'local';
  }

  /** Begins, or goes on in the time of another machine. */
  start(): void {
    clearInterval(this.timer);
    this.timer = window.setInterval(() => this.round(), this.isLocal ? LOCAL_MS : SERVER_MS);
    this.unlisten ??= listen(document, 'visibilitychange', () => {
      this.card.watch.sync();
      if (this.hiddenRounds.shown(document.hidden)) this.round();
    });
  }

  round(): void {
    const { card } = this;
    const { listing, model, watch } = card;
    if (card.disposed) return;
    watch.sync();
    if (!card.host.isShown(card.id) || !this.hiddenRounds.round(document.hidden)) return;
    const now = performance.now();
    if (watch.isLive && now - listing.lastFullList < WATCHED_LIST_MS) {
      const period = listing.isSlow && !model.onlyChanged ? 3 * CHANGED_GIT_MS : CHANGED_GIT_MS;
      if (model.git && now - listing.gitAsked >= period) void listing.load([card.spec.root], { git: true });
      return;
    }
    card.stats.polls++;
    this.gitRounds++;
    const git = this.gitRounds >= listing.gitEvery || (!model.git && this.gitRounds >= NO_GIT_ROUNDS);
    if (git) this.gitRounds = 0;
    listing.lastFullList = now;
    void listing.load(card.shownFolders, { git, open: true });
  }

  /** The card came to another place of the window, which may show it again. */
  placeChanged(): void {
    setTimeout(() => {
      const { card } = this;
      if (!card.started || card.disposed) return;
      const fresh = performance.now() - card.listing.lastFullList < SERVER_MS / 2;
      if (!this.isLocal && fresh) card.watch.sync();
      else this.round();
    });
  }

  /** Another file is open, or it is edited now, or no longer. */
  editingChanged(): void {
    const { openFile } = this.card;
    const inUse = openFile !== null && openFile.editsText && (openFile.isDirty || openFile.hasKeyboard);
    const wanted = inUse && !this.isLocal && has('files.write');
    if (wanted === this.editCheck > 0) return;
    clearInterval(this.editCheck);
    this.editCheck = wanted ? window.setInterval(() => this.checkVersion(), EDIT_CHECK_MS) : 0;
  }

  private checkVersion(): void {
    const { card } = this;
    const { host, id, listing, openFile, stats } = card;
    if (!openFile || document.hidden || !host.isShown(id)) return;
    if (performance.now() - listing.lastList < EDIT_CHECK_MS - 500) return;
    stats.editChecks++;
    void listing.load([FilePath.parent(openFile.path)], { open: true });
  }

  dispose(): void {
    clearInterval(this.timer);
    clearInterval(this.editCheck);
    this.unlisten?.();
  }
}
