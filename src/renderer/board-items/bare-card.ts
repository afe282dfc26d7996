import type { Node, Size } from '../../shared/workspace.ts';
import { CardView } from '../cards/card.ts';

const LEAST: Size = { w: 24, h: 24 };

/** What becomes of a text that the person writes on the board. */
export interface TextKeeper {
  /** As far as it is written; null: nobody writes any more. */
  writing(text: string | null, size: Size): void;
  written(text: string, size: Size): void;
}

/** The base of the board's loose items: nothing around their content, which the canvas moves by itself. */
export abstract class BareCard extends CardView {
  editing = false;

  constructor(node: Node) {
    super(node);
    this.el.classList.add('bare');
    this.tab.remove();
  }

  override get minSize(): Size {
    return LEAST;
  }

  /** Opens the item's text for writing. `typed`: what the person has written of it already. */
  abstract edit(typed?: string): void;
}
