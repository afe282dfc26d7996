/*
 * Shows one drawing of the board and lets its text be written. The node's record is the source:
 * updated() and setFrame() both redraw from it, unless showLive() has put other points in front
 * for the length of a move. Closed shapes carry a label, while lines and arrows carry two end
 * handles instead and cannot be edited.
 */
import { isLinear } from '../../shared/arrows.ts';
import type { DrawingInfo, Frame, Node, Point } from '../../shared/workspace.ts';
import { h } from '../ui/element.ts';
import { BareCard, type TextKeeper } from './bare-card.ts';
import { editText } from './edit-text.ts';
import { ShapeDrawing } from './item-look.ts';

/** A shape, line or arrow on the board. */
export class DrawingCard extends BareCard {
  private readonly shape = new ShapeDrawing();
  private readonly label = h('div', 'shape-text');
  private readonly ends = [0, 1].map((end) => {
    const el = h('i', 'arrow-end');
    el.dataset.end = String(end);
    return el;
  });
  private readonly keeper: TextKeeper;
  /**
   * Points that stand in for the record's during a move; null when the record counts.
   */
  private live: readonly Point[] | null = null;

  constructor(node: Node, keeper: TextKeeper) {
    super(node);
    this.keeper = keeper;
    this.el.classList.toggle('linear', this.linear);
    this.content.append(this.shape.svg, ...(this.linear ? this.ends : [this.label]));
    this.updated();
  }

  get info(): DrawingInfo {
    return this.node.drawing!;
  }

  get linear(): boolean {
    return isLinear(this.info);
  }

  /**
   * While the person writes, the label is left alone, as setting it would wipe out their unsaved
   * text.
   */
  override updated(): void {
    this.live = null;
    this.draw();
    if (!this.editing && this.label.textContent !== this.info.text) this.label.textContent = this.info.text;
  }

  override setFrame(frame: Frame): void {
    super.setFrame(frame);
    this.draw();
  }

  /** Shows a line where it is while its cards or ends are being moved; its next record takes this back. */
  showLive(frame: Frame, points: readonly Point[]): void {
    this.live = points;
    this.setFrame(frame);
  }

  override edit(typed = ''): void {
    if (this.editing || this.linear) return;
    this.editing = true;
    editText(this.label, typed, {
      writing: (text) => this.keeper.writing(text, this.frame),
      done: (text) => {
        // Cleared before the keeper is told, so that an updated() which follows may set the label
        // again.
        this.editing = false;
        this.keeper.writing(null, this.frame);
        if (text !== this.info.text) this.keeper.written(text, this.frame);
      },
    });
  }

  private draw(): void {
    const points = this.live ?? this.info.points;
    this.shape.draw({ ...this.info, points }, this.frame);
    if (!this.linear) return;
    // Points are fractions of the frame, so x 0.25 puts the handle at 25%. There are two handles,
    // hence at most two points.
    for (const [index, { x, y }] of points.entries()) {
      Object.assign(this.ends[index]!.style, { left: `${x * 100}%`, top: `${y * 100}%` });
    }
  }
}
