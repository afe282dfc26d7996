// The notice of cards that went somewhere else: it tells where, and offers to go there or to take the change back. The
// change is final as soon as it can no longer be taken back from here, and whoever made it hears that once.

import { t } from '../base/i18n.ts';
import { drawn, h } from './element.ts';
import { icon } from './icons.ts';
import { pill } from './panel.ts';
import { toastBox } from './toast-box.ts';

const MOVE_TOAST_MS = 10_000;

/** What the engine tells about a workspace right after a move is the move's own doing. */
const OWN_CHANGES_MS = 1500;

export interface CardsToastOptions {
  text: string;
  /** Offered only where the person is not there already. */
  goTo?: { workspace: string; name: string; run(): void };
  undo?(): void;
  finished?(): void;
  /** The workspace that moved cards have left. Its next change ends their undo. */
  moveFrom?: string;
}

export class CardsToast {
  readonly el: HTMLElement;
  private current: CardsToastOptions | null = null;
  private goPill: HTMLElement | null = null;
  private undoPill: HTMLElement | null = null;
  private workspace = '';
  private shownAt = 0;
  private timer = 0;

  constructor(parent: HTMLElement) {
    this.el = toastBox(parent, 'cards-toast');
  }

  get shown(): boolean {
    return this.current !== null;
  }

  get text(): string {
    return this.current?.text ?? '';
  }

  show(options: CardsToastOptions): void {
    this.end(true);
    const { text, goTo, undo } = options;
    const mark = drawn('toast-icon', icon('check', 14, { stroke: 2 }));
    const content: HTMLElement[] = [mark, h('span', 'cards-toast-text', text)];
    const go = () => {
      this.end(true);
      goTo?.run();
    };
    this.goPill = goTo ? pill(t('Ir para %@', goTo.name), go, { name: 'go' }) : null;
    if (this.goPill) content.push(this.goPill);
    this.undoPill = undo ? pill(t('Desfazer'), () => this.undo(), { name: 'undo', filled: true }) : null;
    if (this.undoPill) content.push(this.undoPill);
    this.el.replaceChildren(...content);
    this.el.hidden = false;
    this.current = options;
    this.entered(this.workspace);
    this.shownAt = performance.now();
    this.timer = window.setTimeout(() => this.end(true), MOVE_TOAST_MS);
  }

  /** The workspace is on screen. */
  entered(workspace: string): void {
    this.workspace = workspace;
    if (this.goPill) this.goPill.hidden = this.current?.goTo?.workspace === workspace;
  }

  /** Whether Undo in this workspace takes back the move instead of the workspace's last step. */
  canUndoMove(workspace: string): boolean {
    return this.current?.undo !== undefined && this.current.moveFrom === workspace;
  }

  undo(): void {
    const undo = this.current?.undo;
    if (!undo) return;
    this.end(false);
    undo();
  }

  /** The workspace has a new last step: from now on Undo is for that step. */
  canvasChanged(workspace: string): void {
    const { current } = this;
    if (!current || !this.canUndoMove(workspace) || performance.now() - this.shownAt <= OWN_CHANGES_MS) return;
    const { undo: _undo, finished, ...kept } = current;
    this.current = kept;
    this.undoPill?.remove();
    finished?.();
  }

  /** Undo or redo has run: what a notice offers to take back here may be gone already. */
  stepTaken(): void {
    if (this.current?.undo && this.current.moveFrom === undefined) this.end(true);
  }

  end(finished: boolean): void {
    const { current } = this;
    clearTimeout(this.timer);
    this.current = null;
    this.el.hidden = true;
    if (finished) current?.finished?.();
  }
}
