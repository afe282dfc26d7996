// How listings come into a tree. Answers may arrive in any order, and while the person presses a button on the rows or has
// a menu open, the rows must not move under the hand:
//
//   load → files.list → pending, the latest of each folder → flush, once nothing holds the rows → apply

import { parseFilesList, type FilesList, type Listing } from '../../shared/files.ts';
import type { GitReport } from '../../shared/git.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import { Signal } from '../../shared/signal.ts';
import { sameTarget } from '../../shared/target.ts';
import { parsed } from '../base/engine-text.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import type { FileTreeCard } from './card.ts';
import { within } from './tree-paths.ts';

const RETRY_MS = 200;
const RELEASED_MS = 50;
/** A listing with git that took longer comes from a slow repository: it is asked less often. */
const SLOW_MS = 1000;
const SLOW_ROUNDS = 5;
const MOST_WAITS = 40;
const WAIT_MS = 100;

/** What keeps the rows as they are. */
export type Hold = 'press' | 'menu' | 'rename';

export interface Asked {
  /** The repository's report too. */
  git?: boolean;
  /** The version of the open file too. */
  open?: boolean;
}

interface Arrived {
  readonly listing: Listing | null;
  /** The number of the request that brought it. */
  readonly serial: number;
}

export class TreeListing {
  /** New listings are on screen: the folders that changed, and whether git's report did. */
  readonly applied = new Signal<{ readonly folders: ReadonlySet<string>; readonly git: boolean }>();
  lastList = -Infinity;
  /** When all folders that the tree shows were last asked for. */
  lastFullList = -Infinity;
  gitAsked = -Infinity;
  /** In a slow repository every fifth round asks git. */
  gitEvery = 1;
  private readonly card: FileTreeCard;
  private request = 0;
  /** By folder, the request whose listing the rows show. */
  private readonly shown = new Map<string, number>();
  private pending = new Map<string, Arrived>();
  private pendingGit: { readonly report: GitReport | null } | null = null;
  private readonly holds = new Set<Hold>();
  private timer = 0;

  constructor(card: FileTreeCard) {
    this.card = card;
  }

  get isSlow(): boolean {
    return this.gitEvery > 1;
  }

  /** Resolves when the answer was handled. */
  async load(folders: readonly string[], { git = false, open = false }: Asked = {}): Promise<void> {
    const { card } = this;
    if (card.disposed || folders.length === 0) return;
    const { root, target } = card.spec;
    const serial = ++this.request;
    const sent = performance.now();
    if (!card.model.children.has(root) && card.message.text === '') card.message.show(t('Carregando…'), 'passing');
    this.lastList = sent;
    if (git) this.gitAsked = sent;
    const file = open && has('files.write') && card.openFile?.editsText ? card.openFile.path : null;
    card.stats.lists++;
    const reply = await card.host.request('files.list', {
      target,
      paths: [...new Set(folders)],
      ...(git && { git: root }),
      ...(file !== null && { open: file }),
    });
    if (card.disposed || card.spec.root !== root || !sameTarget(card.spec.target, target)) return;
    const answer = read(reply);
    if (typeof answer === 'string') return this.failed(answer, folders, serial);
    if (git) this.gitEvery = performance.now() - sent > SLOW_MS ? SLOW_ROUNDS : 1;
    for (const [folder, listing] of Object.entries(answer.folders)) {
      if ((this.pending.get(folder)?.serial ?? 0) < serial) this.pending.set(folder, { listing, serial });
    }
    if (answer.git !== undefined) this.pendingGit = { report: answer.git };
    this.flush();
    if (answer.open && card.openFile?.path === file) card.openFile.versionNow(answer.open);
  }

  /** A failure shows over the rows, unless they are newer or it was about a folder among them. */
  private failed(text: string, folders: readonly string[], serial: number): void {
    const { card } = this;
    const { root } = card.spec;
    const listed = card.model.children.has(root);
    if (listed && !folders.includes(root)) return;
    if (Math.max(this.shown.get(root) ?? 0, this.pending.get(root)?.serial ?? 0) > serial) return;
    card.message.show(text, card.host.waitingKey(card.spec.target) && 'keyWaits');
    if (!listed) card.rows.render();
  }

  /** Until it is released, listings wait. */
  hold(reason: Hold): void {
    this.holds.add(reason);
  }

  release(reason: Hold): void {
    if (this.holds.delete(reason)) this.flushSoon(RELEASED_MS);
  }

  flushSoon(delay: number): void {
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => this.flush(), delay);
  }

  flush(): void {
    const { pending, pendingGit } = this;
    if (this.card.disposed || !this.isWaiting) return;
    if (this.holds.size > 0) return this.flushSoon(RETRY_MS);
    this.pending = new Map();
    this.pendingGit = null;
    this.apply(pending, pendingGit);
  }

  private get isWaiting(): boolean {
    return this.pending.size > 0 || this.pendingGit !== null;
  }

  private apply(arrived: ReadonlyMap<string, Arrived>, git: { readonly report: GitReport | null } | null): void {
    const { card, shown } = this;
    const { model } = card;
    const { root, expanded } = card.spec;
    const fresh = new Map<string, Listing | null>();
    for (const [folder, { listing, serial }] of arrived) {
      if (serial < (shown.get(folder) ?? 0)) continue;
      shown.set(folder, serial);
      fresh.set(folder, listing);
    }
    card.stats.applied++;
    const folders = model.receive(fresh);
    for (const gone of model.forgotten) {
      for (const folder of shown.keys()) if (within(folder, gone)) shown.delete(folder);
    }
    if (card.spec.expanded.length !== expanded.length) card.save();
    if (fresh.get(root) && card.message.text !== '') card.filePane.reading.retry();
    if (fresh.has(root)) card.message.show(fresh.get(root) ? '' : t('Não consegui abrir %@.', root));
    const gitChanged = git !== null && model.receiveGit(git.report);
    if (folders.size === 0 && !gitChanged) return;
    if (model.onlyChanged) model.collapsed.clear();
    card.rows.render();
    if (gitChanged) card.showGit();
    this.applied.emit({ folders, git: gitChanged });
    if (folders.size > 0) card.watch.sync();
  }

  /** The tree shows another folder: nothing that was asked for the last one counts. */
  reset(): void {
    this.shown.clear();
    this.pending.clear();
    this.pendingGit = null;
  }

  /** Everything that the tree has listed. */
  refresh(): Promise<void> {
    const { model, spec } = this.card;
    this.lastFullList = performance.now();
    return this.load([spec.root, ...model.children.keys()], { git: true });
  }

  /** Those of the folders that the tree has listed. */
  reload(folders: readonly string[]): Promise<void> {
    const { children } = this.card.model;
    return this.load(
      folders.filter((folder) => children.has(folder)),
      { git: true },
    );
  }

  /** As `refresh`, and waits until it shows. */
  async refreshNow(): Promise<void> {
    await this.refresh();
    for (let waits = 0; waits < MOST_WAITS && this.isWaiting && !this.card.disposed; waits++) {
      await new Promise((waited) => setTimeout(waited, WAIT_MS));
      this.flush();
    }
  }

  dispose(): void {
    clearTimeout(this.timer);
  }
}

/** The answer, or why there is none. */
function read(reply: EngineReply): FilesList | string {
  const answer = parsed(reply, parseFilesList);
  if ('ok' in answer) return answer.ok;
  return answer.err.code === 'unsupported' ? t('Este motor ainda não mostra árvores de arquivos.') : answer.err.msg;
}
