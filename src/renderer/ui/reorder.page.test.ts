/*
 * Drags real elements in a page whose style sheets are loaded, and checks the order reported, the
 * places on screen and the clicks let through. One test uses the browser's own drag; the others
 * send single pointer events, to look at the state between them. The list never changes its own
 * order here: `drop` only records what was asked for.
 */
import '../styles/kit.css';
import '../styles/reorder.css';
import { userEvent } from '@vitest/browser/context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { h } from './element.ts';
import { isReordering, reorderable, type ReorderList } from './reorder.ts';

/**
 * Gets the moved entry and the one it should stand before, `undefined` for the end.
 */
const dropped = vi.fn<(id: string, before: string | undefined) => void>();
const clicked = vi.fn();
let rows: Record<'a' | 'b' | 'c', HTMLElement>;

beforeEach(() => {
  const [a, b, c] = ['a', 'b', 'c'].map((id) => {
    const el = document.body.appendChild(h('div', '', id));
    // Equal heights make the numbers easy to follow: a neighbour that makes room moves by 40 px.
    el.style.height = '40px';
    el.onclick = clicked;
    return el;
  });
  rows = { a: a!, b: b!, c: c! };
  const items = Object.entries(rows).map(([id, el]) => ({ id, els: [el] }));
  const list: ReorderList = {
    axis: 'y',
    items: () => items,
    drop: (id, math, slot) => dropped(id, math.before(id, slot)),
  };
  for (const { id, els } of items) reorderable(els[0]!, id, list);
});

// A row left over would shift the places that the next test measures.
afterEach(() => {
  dropped.mockReset();
  clicked.mockReset();
  document.body.replaceChildren();
});

const at = (y: number) => ({ position: { x: 20, y } });

function pointer(el: Element, type: string, clientY: number): void {
  // The rectangle is read at each call and includes the current transform. Only `clientY` carries
  // the drag; x moves along with the element. The id stays 1 because a press listens only to its
  // own pointer.
  const rect = el.getBoundingClientRect();
  el.dispatchEvent(
    new PointerEvent(type, { clientX: rect.left + 20, clientY, pointerId: 1, button: 0, bubbles: true }),
  );
}

test('an entry goes where it is dropped, and the release is no click', async () => {
  await userEvent.dragAndDrop(rows.a, rows.b, { sourcePosition: at(20).position, targetPosition: at(25).position });
  // Dropped past the middle of `b`, `a` lands before `c`.
  expect(dropped.mock.calls).toEqual([['a', 'c']]);
  expect(clicked).not.toHaveBeenCalled();
  // Only the click straight after the release is swallowed, so this later one counts.
  await userEvent.click(rows.a);
  expect(clicked).toHaveBeenCalledOnce();
});

test('a list that shows only a part goes on at its edge, and the entry comes to where it is seen', async () => {
  const list = document.body.appendChild(h('div'));
  list.style.cssText = 'height: 80px; overflow: auto';
  list.append(...Object.values(rows));
  // Three rows of 40 px in a box of 80 leave 40 to scroll, so the list starts at its end, with `c`
  // 40 px below its top.
  list.scrollTop = 40;
  const { top } = list.getBoundingClientRect();
  pointer(rows.c, 'pointerdown', top + 60);
  pointer(rows.c, 'pointermove', top + 2);
  // The pointer went from 60 to 2, which is -58, and the list scrolls back by 40. The row's own
  // place is then 80, and 80 - 58 - 40 = -18: it still hangs 20 px above the pointer, as when it
  // was gripped.
  await expect.poll(() => [list.scrollTop, rows.c.getBoundingClientRect().top - top]).toEqual([0, -18]);
  pointer(rows.c, 'pointerup', top + 2);
  expect(dropped.mock.calls).toEqual([['c', 'a']]);
});

test('while it is dragged the others make room; Escape puts all back and reaches nobody else', async () => {
  const heard = vi.fn();
  document.body.addEventListener('keydown', heard);
  const { top } = rows.c.getBoundingClientRect();
  pointer(rows.c, 'pointerdown', top + 20);
  // 3 px is below the 5 px at which a drag begins.
  pointer(rows.c, 'pointermove', top + 17);
  expect(isReordering()).toBe(false);
  // Now 45 px up in all: past `b`, which moves down by 40, but not past `a`.
  pointer(rows.c, 'pointermove', top - 25);
  expect([isReordering(), rows.a.style.transform, rows.b.style.transform]).toEqual([true, '', 'translateY(40px)']);
  await userEvent.keyboard('{Escape}');
  // Escape has ended the press, so this release must drop nothing.
  pointer(rows.c, 'pointerup', top - 25);
  expect([isReordering(), rows.b.style.transform, rows.c.style.transform]).toEqual([false, '', '']);
  expect(document.body.className).toBe('');
  expect(dropped).not.toHaveBeenCalled();
  // The drag hears Escape on the window in the capture phase and stops it there, before it gets to
  // the body.
  expect(heard).not.toHaveBeenCalled();
  document.body.removeEventListener('keydown', heard);
});
