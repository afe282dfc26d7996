// A workspace goes to the window in one message, and messages have a greatest length: one that had grown past it could never
// be opened again. What would make it so large is refused while the person can still put the text elsewhere.
import { MAX_FRAME } from '../../shared/frames.ts';
import type { Node, Workspace } from '../../shared/workspace.ts';

/** There is room left for what the engine itself notes of the cards, such as titles and folders. */
const LARGEST = 0.75 * MAX_FRAME;
/** In characters, without its texts. */
const CARD = 1000;
/** The most bytes that a message needs for a character. */
const WIDEST = 6;

const lengthOf = ({ note, text, drawing }: Node): number =>
  CARD + (note?.text.length ?? 0) + (text?.text.length ?? 0) + (drawing?.text.length ?? 0);

const roughly = ({ nodes }: Workspace): number => nodes.reduce((sum, node) => sum + lengthOf(node), 0);

export function growsTooLarge(before: Workspace, after: Workspace): boolean {
  const length = roughly(after);
  if (length * WIDEST < LARGEST || length <= roughly(before)) return false;
  return Buffer.byteLength(JSON.stringify(after)) > LARGEST;
}
