// The tree and the file beside it share the card. A narrow card makes itself wider for the file, and gives the room back
// when the file closes, unless the window lays the card out.

import type { Disposer } from '../../../shared/disposers.ts';
import type { Frame } from '../../../shared/workspace.ts';
import { claim, h, listen } from '../../ui/element.ts';
import type { FileTreeCard } from '../card.ts';

const TREE_WIDTH = 340;
const WIDEST_FIRST = 400;
const LEAST_TREE = 200;
const LEAST_PANE = 320;
/** Beside a tree this much room is enough for a file; a card that has less gets `NEW_PANE`. */
const ENOUGH = 560;
const NEW_PANE = 760;
const STEP = 20;

export class PaneColumns {
  readonly divider = h('div', 'ft-divider');
  private readonly card: FileTreeCard;

  constructor(card: FileTreeCard) {
    this.card = card;
    this.divider.hidden = true;
  }

  private held(width: number): number {
    return Math.round(Math.max(LEAST_TREE, Math.min(width, this.card.shownSize.w - LEAST_PANE)));
  }

  get treeWidth(): number {
    const { openFile, shownSize, spec } = this.card;
    return openFile ? this.held(spec.treeWidth ?? TREE_WIDTH) : shownSize.w;
  }

  set treeWidth(width: number) {
    const { model } = this.card;
    model.spec = { ...model.spec, treeWidth: this.held(width) };
    this.layout();
  }

  layout(): void {
    const { column, content, openFile } = this.card;
    content.classList.toggle('paned', openFile !== null);
    this.divider.hidden = openFile === null;
    column.style.width = openFile ? `${this.treeWidth - 1}px` : '';
  }

  /** Makes room. Answers the card's new frame, when it needs one. */
  widen(): Frame | undefined {
    const { card } = this;
    const { frame, host, id, lift, model } = card;
    if (lift || host.inStandardMode(id)) return undefined;
    const tree = model.spec.treeWidth ?? TREE_WIDTH;
    if (frame.w >= tree + ENOUGH) return undefined;
    const treeWidth = model.spec.treeWidth ?? Math.min(frame.w, WIDEST_FIRST);
    model.spec = { ...model.spec, treeWidth, widthBeforePane: frame.w };
    return this.resize(Math.round((treeWidth + NEW_PANE) / STEP) * STEP);
  }

  /** Gives the room back, as `widen` took it. */
  narrow(): Frame | undefined {
    const { host, id, lift, model } = this.card;
    if (host.inStandardMode(id)) return undefined;
    const { widthBeforePane } = model.spec;
    model.spec = { ...model.spec, widthBeforePane: null };
    return widthBeforePane === null || lift ? undefined : this.resize(widthBeforePane);
  }

  private resize(w: number): Frame {
    const { card } = this;
    const frame = { ...card.frame, w };
    card.setFrame(frame);
    card.resized();
    return frame;
  }

  /** The card may show at another size than its own. */
  wire(): Disposer {
    return listen(this.divider, 'pointerdown', (press) => {
      if (press.button !== 0) return;
      claim(press);
      const { card, divider, treeWidth } = this;
      const scale = card.content.getBoundingClientRect().width / Math.max(1, card.content.offsetWidth);
      divider.setPointerCapture(press.pointerId); // the page beside it would take the moves
      const moved = listen(divider, 'pointermove', ({ clientX }) => {
        this.treeWidth = treeWidth + (clientX - press.clientX) / scale;
      });
      const end = () => {
        for (const stop of [moved, up, cancelled]) stop();
        card.save();
      };
      const up = listen(divider, 'pointerup', end);
      const cancelled = listen(divider, 'pointercancel', end);
    });
  }
}
