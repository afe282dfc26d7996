import type { Node, Size } from '../../shared/workspace.ts';
import { CardView } from '../cards/card.ts';

const LEAST: Size = { w: 24, h: 24 };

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
