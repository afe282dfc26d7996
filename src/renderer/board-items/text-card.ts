/*
 * Shows one text of the board, styled from the node's record, and lets it be written in place.
 * Each report to the keeper carries the label's measured size along with the text, which is how
 * the frame can follow. The label also serves as the ruler for styles that are only being
 * considered.
 */
import type { Node, Size, TextInfo } from '../../shared/workspace.ts';
import { h } from '../ui/element.ts';
import { BareCard, type TextKeeper } from './bare-card.ts';
import { editText } from './edit-text.ts';
import { styleText } from './item-look.ts';

/** A loose text on the board. Its frame follows its text. */
export class TextCard extends BareCard {
  private readonly label = h('div', 'board-text');
  private readonly keeper: TextKeeper;

  constructor(node: Node, keeper: TextKeeper) {
    super(node);
    this.keeper = keeper;
    this.content.append(this.label);
    this.updated();
  }

  get info(): TextInfo {
    return this.node.text!;
  }

  override updated(): void {
    styleText(this.label, this.info);
    if (!this.editing && this.label.textContent !== this.info.text) this.label.textContent = this.info.text;
  }

  /** The room that the text takes in another style, once the font for it is there. */
  async sizeIn(style: Partial<TextInfo>): Promise<Size> {
    // The style is put on twice and taken off in between, so the label does not show it while the
    // font loads. The second measuring starts from the record as it is by then.
    const font = this.inStyle(style, () => getComputedStyle(this.label).font);
    await document.fonts.load(font, this.label.textContent);
    return this.inStyle(style, () => this.size);
  }

  /**
   * Has to stay synchronous: the record's style is back before the browser can paint the trial
   * one.
   */
  private inStyle<T>(style: Partial<TextInfo>, read: () => T): T {
    styleText(this.label, { ...this.info, ...style });
    const found = read();
    styleText(this.label, this.info);
    return found;
  }

  private get size(): Size {
    return { w: this.label.offsetWidth, h: this.label.offsetHeight };
  }

  /** Takes a text that the person has written elsewhere. */
  write(text: string): void {
    this.label.textContent = text;
    this.keeper.written(text, this.size);
  }

  override edit(typed = ''): void {
    if (this.editing) return;
    this.editing = true;
    editText(this.label, typed, {
      writing: (text) => this.keeper.writing(text, this.size),
      done: (text) => {
        // Measured before the keeper is told, since its answer may change the label.
        const { size } = this;
        this.editing = false;
        this.keeper.writing(null, size);
        // A blank text is reported even when unchanged, so the keeper also hears of a new one left
        // empty.
        if (text !== this.info.text || text.trim() === '') this.keeper.written(text, size);
      },
    });
  }
}
