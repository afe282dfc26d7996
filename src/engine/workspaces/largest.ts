// A workspace goes to the window in one message, and messages have a greatest length: one that had grown past it could never
// be opened again. What would make it so large is refused while the person can still put the text elsewhere. One that was
// so large before anything was refused gives its longest texts to files.
import { changeNode, type Draft } from '../../shared/draft.ts';
import { MAX_FRAME } from '../../shared/frames.ts';
import type { Node, Workspace } from '../../shared/workspace.ts';

/** There is room left for what the engine itself notes of the cards, such as titles and folders. */
const LARGEST = 0.75 * MAX_FRAME;
/** What else the message holds is little. */
const MESSAGE = 0.95 * MAX_FRAME;
/** In characters, without its texts. */
const CARD = 1000;
/** The most bytes that a message needs for a character. */
const WIDEST = 6;
/** What a card keeps of a text that has gone to a file, in characters. */
const BEGINNING = 2000;
/** What lists tell of a note: enough to know it again. */
const IN_LIST = 500;

const beginningOf = (text: string, length: number): string => text.slice(0, length).replace(/[\ud800-\udbff]$/, '');

const textOf = ({ note, text, drawing }: Node): string => (note ?? text ?? drawing)?.text ?? '';

const bytesOf = (value: unknown): number => Buffer.byteLength(JSON.stringify(value));
const roughly = ({ nodes }: Workspace): number => nodes.reduce((sum, node) => sum + CARD + textOf(node).length, 0);

export function growsTooLarge(before: Workspace, after: Workspace): boolean {
  const length = roughly(after);
  if (length * WIDEST < LARGEST || length <= roughly(before)) return false;
  return bytesOf(after) > LARGEST;
}

export const fitsMessage = (workspace: Workspace): boolean =>
  roughly(workspace) * WIDEST < MESSAGE || bytesOf(workspace) <= MESSAGE;

/** Lists tell of many cards in one message, so of notes only the beginnings go along. */
export const inList = (node: Node): Node =>
  node.note ? { ...node, note: { ...node.note, text: beginningOf(node.note.text, IN_LIST) } } : node;

/** `keep` stores the text of a card and answers in which file; the card then ends with that. */
export function shortenLongest(draft: Draft, keep: (node: Node, text: string) => string): void {
  let excess = bytesOf(draft) - LARGEST;
  const longest = draft.nodes.toSorted((a, b) => textOf(b).length - textOf(a).length);
  for (const node of longest) {
    const text = textOf(node);
    if (excess <= 0 || text.length <= 2 * BEGINNING) return;
    const short = `${beginningOf(text, BEGINNING)}…\n\n→ \`${keep(node, text)}\``;
    const part = node.note ? 'note' : node.text ? 'text' : 'drawing';
    changeNode(draft, node.id, () => ({ ...node, [part]: { ...node[part], text: short } }));
    excess -= bytesOf(text) - bytesOf(short);
  }
}
