import { innermost, say } from './say.ts';

/** Whether there is text under the point: what "auto" means there. */
function isOnText(target: Element, { clientX, clientY }: MouseEvent): boolean {
  const [node] = target.childNodes;
  if (!node || ![...target.childNodes].some((child) => child.nodeType === Node.TEXT_NODE)) return false;
  const caret = document.caretPositionFromPoint?.(clientX, clientY);
  if (caret?.offsetNode.nodeType !== Node.TEXT_NODE) return false;
  const range = document.createRange();
  range.selectNodeContents(caret.offsetNode);
  const isUnder = ({ left, right, top, bottom }: DOMRect) =>
    clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
  return [...range.getClientRects()].some(isUnder);
}

const LONGEST_TIP = 500;

/** The pointer's shape and what the page says of the thing under it, each time that they change. */
export function tellCursor(): void {
  let [shown, tipShown] = ['', ''];
  const look = (event: MouseEvent): void => {
    const target = innermost(event);
    if (!target) return;
    const style = getComputedStyle(target);
    let { cursor } = style;
    if (cursor === 'auto') cursor = style.userSelect !== 'none' && isOnText(target, event) ? 'text' : 'default';
    cursor = cursor.slice(cursor.lastIndexOf(',') + 1).trim(); // behind pictures stands the shape in their place
    const tip = target.closest('[title]')?.getAttribute('title')?.slice(0, LONGEST_TIP) ?? '';
    if (cursor === shown && tip === tipShown) return;
    [shown, tipShown] = [cursor, tip];
    say({ kind: 'cursor', cursor, tip });
  };
  addEventListener('mousemove', look, { capture: true, passive: true });
  addEventListener('mouseout', ({ relatedTarget }) => relatedTarget === null && (shown = ''), true);
}
