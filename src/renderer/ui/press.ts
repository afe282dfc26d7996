// The browser sends no click when what was pressed has gone before the release. So what changes by itself waits for the end
// of a press on it, and a button that stays while its content is drawn anew gets its click from here.

import { attempt } from '../../shared/report.ts';
import { listen } from './element.ts';

/** A press that goes further is a drag, and gets no click. */
const CLICK_PX = 5;

interface Press {
  readonly target: Element;
  readonly button: HTMLButtonElement | null;
  readonly x: number;
  readonly y: number;
}

let press: Press | null = null;
const waiting = new Map<Element, () => void>();

function begin({ button, target, clientX: x, clientY: y }: PointerEvent): void {
  const pressed = target as Element;
  press = { target: pressed, button: button === 0 ? pressed.closest('button') : null, x, y };
}

function release(event: PointerEvent): void {
  const { clientX, clientY } = event;
  if (press && Math.hypot(clientX - press.x, clientY - press.y) >= CLICK_PX) press = null;
  const { target, button } = press ?? {};
  const isLost = button && !target!.isConnected && event.composedPath().includes(button);
  setTimeout(() => {
    // the browser's own click has come by now
    const click = { bubbles: true, cancelable: true, composed: true, detail: 1, clientX, clientY };
    if (isLost && !button.disabled) button.dispatchEvent(new MouseEvent('click', click));
    over();
  });
}

function over(): void {
  press = null;
  const draws = [...waiting.values()];
  waiting.clear();
  for (const draw of draws) attempt(draw);
}

if (typeof window !== 'undefined') {
  listen(window, 'pointerdown', begin, true);
  listen(window, 'pointerup', release, true);
  listen(window, 'pointercancel', over, true);
  listen(window, 'click', () => (press = null), true); // what it does shows at once
}

/** Draws the element's content: now, or after the press that is on it. Of several such draws only the last one counts. */
export function drawUnpressed(el: Element, draw: () => void): void {
  waiting.delete(el);
  if (press && el.contains(press.target)) waiting.set(el, draw);
  else draw();
}
