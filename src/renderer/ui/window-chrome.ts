// A window without the desktop's frame draws its own buttons and is moved by strips of the page: those that the styles
// mark with `app-region: drag`.

import { byId, h, leavesKeyboard } from './element.ts';

const CLASS = 'window-controls';
/** As high as the strip over the canvas. */
const STRIP = 52;

/** Whether this window draws its own buttons. */
export function drawsWindowButtons(): boolean {
  return document.body.classList.contains(CLASS);
}

export function windowChrome(): void {
  document.body.classList.add(CLASS);
  const empty = h('div', 'window-drag');
  const top = h('div', 'window-drag-top');
  for (const strip of [empty, top]) {
    strip.ariaHidden = 'true';
    leavesKeyboard(strip);
  }
  // Under the cards, so that a press only meets it where the canvas is empty.
  byId('worlds').before(empty);
  byId('app').append(top);
  // The empty parts of a world would take its presses.
  const near = ({ clientY }: PointerEvent) => document.body.classList.toggle('at-window-drag', clientY < STRIP);
  addEventListener('pointermove', near, { capture: true, passive: true });
}
