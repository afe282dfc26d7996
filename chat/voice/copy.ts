// A copy of the message box that can do what a text field cannot: colour parts of its text, and tell where they are.
import { input } from '../composer/box.ts';
import { byId, el } from '../element.ts';

const field = byId('field');

/** Lies over the box and breaks its lines where the box does. */
export function copyBox(copy: HTMLElement): void {
  const { font, letterSpacing, padding } = getComputedStyle(input);
  const { offsetLeft: left, offsetTop: top, clientWidth: width, clientHeight: height, scrollTop } = input;
  Object.assign(copy.style, { font, letterSpacing, padding });
  Object.assign(copy.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` });
  copy.scrollTop = scrollTop;
}

/** Where a part of the text is in the page. */
export function partRect(from: number, to: number): DOMRect {
  const copy = el('div', 'box-copy measured');
  const part = el('span', '', input.value.slice(from, to));
  copy.append(input.value.slice(0, from), part, input.value.slice(to));
  field.append(copy);
  copyBox(copy);
  const lines = part.getClientRects();
  const whole = part.getBoundingClientRect();
  const first = lines[0] ?? whole;
  copy.remove();
  return new DOMRect(
    first.x,
    whole.y,
    Math.max(1, lines.length > 1 ? whole.right - first.x : whole.width),
    whole.height,
  );
}
