import type { Node, Size, TextInfo } from '../../shared/workspace.ts';
import { h } from '../ui/element.ts';
import { BareCard } from './bare-card.ts';
import { editText } from './edit-text.ts';
import { styleText } from './item-look.ts';

/** A loose text on the board. Its frame follows its text. */
export class TextCard extends BareCard {
  private readonly label = h('div', 'board-text');
  /** Keeps the text that was written, with the size that it takes. */
  private readonly written: (text: string, size: Size) => void;

  constructor(node: Node, written: (text: string, size: Size) => void) {
    super(node);
    this.written = written;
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

  /** The room that the text takes in another style. */
  sizeIn(style: Partial<TextInfo>): Size {
    styleText(this.label, { ...this.info, ...style });
    const size = this.size;
    styleText(this.label, this.info);
    return size;
  }

  private get size(): Size {
    return { w: this.label.offsetWidth, h: this.label.offsetHeight };
  }

  /** Takes a text that the person has written elsewhere. */
  write(text: string): void {
    this.label.textContent = text;
    this.written(text, this.size);
  }

  override edit(typed = ''): void {
    if (this.editing) return;
    this.editing = true;
    editText(this.label, typed, (text) => {
      const { size } = this;
      this.editing = false;
      if (text !== this.info.text || text.trim() === '') this.written(text, size);
    });
  }
}
