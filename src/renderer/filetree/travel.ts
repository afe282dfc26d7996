// How a tree comes to another folder: by its path, up, home, back and forward, or because another window or a cable moved it.

import type { FileTree } from '../../shared/card-specs.ts';
import { FilePath } from '../../shared/file-paths.ts';
import { parsePaths } from '../../shared/files.ts';
import { report } from '../../shared/report.ts';
import { sameTarget, type Target } from '../../shared/target.ts';
import { t } from '../base/i18n.ts';
import type { FileTreeCard } from './card.ts';

const isAbsolute = (path: string): boolean => /^(?:\/|[A-Za-z]:[/\\])/.test(path);

export class Travel {
  private readonly card: FileTreeCard;
  /** Roots of this machine, the latest last. */
  private backStack: string[] = [];
  private forwardStack: string[] = [];

  constructor(card: FileTreeCard) {
    this.card = card;
  }

  get canGoBack(): boolean {
    return this.backStack.length > 0;
  }

  get canGoForward(): boolean {
    return this.forwardStack.length > 0;
  }

  /** `remember`: the way back leads to where the tree is now. */
  go(folder: string, target: Target = this.card.spec.target, remember = true): void {
    const root = FilePath.folder(folder);
    const { card } = this;
    const { spec } = card;
    const stays = sameTarget(target, spec.target);
    if (stays && root === spec.root) return;
    if (!stays && card.openFile?.isDirty) {
      void this.leaveFile(() => this.go(root, target, remember)).catch(report);
      return;
    }
    const locked = card.host.lockedTarget(card.id);
    if (!stays && locked && !sameTarget(target, locked)) return this.refuseOtherMachine(locked);
    if (remember) {
      this.backStack.push(spec.root);
      this.forwardStack = [];
    }
    if (!stays) {
      this.backStack = [];
      this.forwardStack = [];
    }
    this.navigate({ ...spec, root, target, expanded: [], ...(!stays && { openFile: null, showsDiff: false }) }, true);
  }

  /** The open file does not come along to another machine. */
  private async leaveFile(go: () => void): Promise<void> {
    if (await this.card.openFile?.settle()) go();
    else this.card.bar.update();
  }

  private refuseOtherMachine(locked: Target): void {
    const { bar, host } = this.card;
    bar.update();
    const text = t(
      'Esta árvore está ligada a um terminal em %@: pode ir a qualquer pasta de lá, mas não a outra máquina. Desligue o cabo para trocar.',
      host.machineName(locked),
    );
    host.toast(text);
  }

  /** Starts from nothing with this record. Only what the person does here is saved: the engine knows the rest. */
  navigate(next: FileTree, save: boolean): void {
    const { card } = this;
    const moved = !sameTarget(next.target, card.spec.target);
    const before = card.spec;
    card.reset(next);
    const frame = card.filePane.follow(next, before);
    if (save) card.save(frame);
    if (moved) card.poll.start();
    card.watch.release();
    card.poll.editingChanged();
    void card.listAll();
  }

  async goUp(): Promise<void> {
    const { card } = this;
    const { root, target } = card.spec;
    if (FilePath.isTop(root)) return;
    if (root !== '~') return this.go(FilePath.parent(root));
    const home = await this.home();
    const here = card.spec.root === root && sameTarget(card.spec.target, target);
    if (home !== null && here && !card.disposed) this.go(FilePath.parent(home));
  }

  /** The home folder's whole path; null when the machine does not tell it. */
  private async home(): Promise<string | null> {
    const { host, spec } = this.card;
    const reply = await host.request('files.resolve', { target: spec.target, paths: ['~'] });
    if ('err' in reply) return null;
    const [home = ''] = parsePaths(reply.ok);
    return isAbsolute(home) ? home : null;
  }

  goHome(): void {
    this.go('~');
  }

  goBack(): void {
    this.step(this.backStack, this.forwardStack);
  }

  goForward(): void {
    this.step(this.forwardStack, this.backStack);
  }

  private step(from: string[], to: string[]): void {
    const root = from.pop();
    if (root === undefined) return;
    to.push(this.card.spec.root);
    this.go(root, undefined, false);
  }
}
