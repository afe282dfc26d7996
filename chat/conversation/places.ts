// Where the elements of the conversation stand. Top-level ones are children of the log, in the order in which they came;
// steps stand in their group or in their subagent's card. Only an earlier part is put in by position.
import type { ChatItem } from '../../src/shared/chat.ts';
import { byId } from '../element.ts';

export const log = byId('log');

/** Item id → its element. */
export const elements = new Map<string, HTMLElement>();

/** Entries this far from the end are laid out only when they come near the view. Those after them always are, so that
 *  the end of the conversation is where it seems to be. */
const LAID_OUT = 100;

/** The element of a subagent's card → the box in it that takes the subagent's steps. */
export const stepsOf = new WeakMap<HTMLElement, HTMLElement>();

/** While an earlier part comes in: what its top-level elements go into. */
let holder: HTMLElement | null = null;

export function intoHolder(next: HTMLElement, work: () => void): void {
  holder = next;
  try {
    work();
  } finally {
    holder = null;
  }
}

type Placed = Pick<ChatItem, 'pos' | 'parent'>;

/** The container of whatever is no step of a group. */
export function containerFor({ parent }: Placed): HTMLElement {
  const card = parent === undefined ? undefined : elements.get(parent);
  return (card && stepsOf.get(card)) ?? holder ?? log;
}

export function setPosition(element: HTMLElement, pos: number | undefined): void {
  if (typeof pos === 'number') element.dataset.pos = String(pos);
}

export function positionOf(element: Element | null | undefined): number | null {
  const pos = (element as HTMLElement | null | undefined)?.dataset.pos;
  return pos ? Number(pos) : null;
}

/** Counted by hand: the browser would walk through the whole log. */
function entryFromEnd(count: number): Element | null {
  let entry = log.lastElementChild;
  for (let left = count; entry && left > 1; left--) entry = entry.previousElementSibling;
  return entry;
}

export function place(container: HTMLElement, element: HTMLElement): void {
  if (container === log) entryFromEnd(LAID_OUT)?.classList.add('far');
  else if (container === holder) element.classList.add('far');
  const pos = positionOf(element);
  const last = positionOf(container.lastElementChild);
  if (!holder || pos === null || last === null || last <= pos) {
    container.append(element);
    return;
  }
  const next = [...container.children].find((child) => (positionOf(child) ?? -1) > pos);
  container.insertBefore(element, next ?? null);
}
