// Fields that open a window of the browser's own: lists, calendars, colours. The card opens it in the browser's place.
import type { PortalChoice, PortalSpot } from '../../shared/portal-bridge.ts';
import { innermost, say } from './say.ts';

const PICKED = /^(date|month|week|time|datetime-local|color)$/;
/** The button at the end of such a field. */
const PICKER_WIDTH = 28;

type Field = HTMLSelectElement | HTMLInputElement;

/**
 * Weak, so that a field which the page has dropped can be freed while its list is still open;
 * chosen() then finds nothing and does nothing.
 */
const opened = new Map<number, WeakRef<Field>>();
let last = 0;
let pointer: MouseEvent | null = null;

function remember(field: Field): number {
  opened.clear(); // only one is open at a time
  opened.set(++last, new WeakRef(field));
  return last;
}

/**
 * Measured from the last known pointer position: with the pointer at (100, 50), the point (80, 70)
 * gives dx -20 and dy 20. Before any mouse event it is measured from the corner of the viewport,
 * and fromCorner says so.
 */
export function spot(x: number, y: number): PortalSpot {
  const { clientX = 0, clientY = 0 } = pointer ?? {};
  return { dx: x - clientX, dy: y - clientY, fromCorner: pointer === null };
}

function below(field: Field): PortalSpot {
  const { left, bottom } = field.getBoundingClientRect();
  return spot(left, bottom);
}

function choice(option: HTMLOptionElement): PortalChoice {
  const group = option.parentElement instanceof HTMLOptGroupElement ? option.parentElement : null;
  return {
    label: option.label,
    ...(group && { group: group.label }),
    ...((option.disabled || group?.disabled) && { disabled: true }),
    ...(option.selected && { selected: true }),
  };
}

function openList(list: HTMLSelectElement): void {
  list.focus();
  const id = remember(list);
  const { width } = list.getBoundingClientRect();
  // The choices keep the order of list.options, groups flattened, because chosen() takes the
  // answer as a selectedIndex.
  say({ kind: 'choices', id, ...below(list), width, choices: [...list.options].map(choice) });
}

function openPicker(field: HTMLInputElement): void {
  const { type, value, min, max } = field;
  say({ kind: 'value', id: remember(field), ...below(field), type, value, min, max });
}

/**
 * Lists with multiple choice or more than one visible row show their options in the page itself,
 * so they are left to the browser.
 */
const listOf = (event: Event): HTMLSelectElement | null => {
  const list = innermost(event)?.closest('select');
  return list && !list.disabled && !list.multiple && list.size <= 1 ? list : null;
};

const pickerOf = (event: Event): HTMLInputElement | null => {
  const field = innermost(event);
  return field instanceof HTMLInputElement && PICKED.test(field.type) && !field.disabled && !field.readOnly
    ? field
    : null;
};

export function tellFields(): void {
  addEventListener('mousemove', (event) => (pointer = event), { capture: true, passive: true });
  addEventListener('mousedown', (event) => {
    pointer = event;
    // Heard on the window while bubbling, after handlers further down, so a page that has
    // cancelled the press keeps its own list.
    const list = event.button === 0 && !event.defaultPrevented ? listOf(event) : null;
    if (!list) return;
    // Stops the browser's own list, but also the focus that a press would give, which is why
    // openList() focuses the list itself.
    event.preventDefault();
    openList(list);
  });
  addEventListener('click', (event) => {
    const field = event.defaultPrevented ? null : pickerOf(event);
    if (!field) return;
    // With the right edge at 300, a click at 280 is 20 away and opens the picker; one at 260 is 40
    // away and only places the caret. Colour fields open wherever they are clicked.
    const atEnd = field.getBoundingClientRect().right - event.clientX < PICKER_WIDTH;
    if (field.type !== 'color' && !atEnd) return;
    event.preventDefault();
    openPicker(field);
  });
  addEventListener('keydown', (event) => {
    const opens = event.key === ' ' || event.key === 'F4' || (event.altKey && event.key === 'ArrowDown');
    const list = opens && !event.defaultPrevented ? listOf(event) : null;
    if (!list) return;
    event.preventDefault();
    openList(list);
  });
  HTMLInputElement.prototype.showPicker = function (): void {
    if (PICKED.test(this.type)) openPicker(this);
  };
}

/** Libraries that draw pages put a setter of their own on the field, which would hide the change from them. */
export function setValue(field: HTMLInputElement, value: string): void {
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, value);
  tellChange(field);
}

function tellChange(field: Field): void {
  // Setting a value or index from a script fires no events, so both are sent here. Being composed,
  // they also leave a shadow root.
  for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true, composed: true }));
}

/** The person's choice: the place in a list, or the value of another field. */
export function chosen(id: number, value: number | string): void {
  // remember() clears older ids and the next line removes this one, so a late or repeated answer
  // finds no field and changes nothing.
  const field = opened.get(id)?.deref();
  opened.delete(id);
  if (!field) return;
  if (field instanceof HTMLInputElement) return setValue(field, String(value));
  field.selectedIndex = Number(value);
  tellChange(field);
}
