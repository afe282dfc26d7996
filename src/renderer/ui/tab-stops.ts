// Where the keyboard goes from control to control: the Tab key in the order of the page, the arrows inside a group of which
// one is chosen.
import { listen } from './element.ts';

const STOPS = 'a[href], button, input, select, textarea, iframe, summary, [tabindex], [contenteditable=true]';

const STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };

/** An editable element without a `tabindex` has −1, and is reached all the same. */
const isReached = (el: HTMLElement): boolean =>
  (el.tabIndex >= 0 || (!el.hasAttribute('tabindex') && el.isContentEditable)) &&
  !el.matches(':disabled') &&
  !el.closest('[inert]') &&
  el.checkVisibility({ checkVisibilityCSS: true });

/** A group of which one is chosen is one stop, at that one. */
const isPassed = (el: Element): boolean =>
  el.matches('[role=radio]:not([aria-checked=true])') &&
  el.closest('[role=radiogroup]')?.querySelector('[role=radio][aria-checked=true]') != null;

const allStops = (root: ParentNode): HTMLElement[] => [...root.querySelectorAll<HTMLElement>(STOPS)].filter(isReached);

/** All that the Tab key leads to, in the order of the page. */
export const tabStops = (root: ParentNode): HTMLElement[] => allStops(root).filter((el) => !isPassed(el));

/** At either end the Tab key goes on at the other one. */
export function keepFocusInside(el: HTMLElement, event: KeyboardEvent): void {
  const stops = tabStops(el);
  const [edge, other] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
  if (event.target !== edge && event.target !== (event.shiftKey && el)) return;
  event.preventDefault();
  other?.focus();
}

/** Where the Tab key leads from there, and whether the browser would go there too. */
export function nextStop(from: Element, back: boolean, isAway: IsAway): { el: HTMLElement; byItself: boolean } | null {
  const stops = allStops(from.ownerDocument);
  if (back) stops.reverse();
  const side = back ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  const isAhead = (el: Element) => (from.compareDocumentPosition(el) & side) !== 0 && !(back && el.contains(from));
  const first = Math.max(0, stops.findIndex(isAhead));
  const round = [...stops.slice(first), ...stops.slice(0, first)];
  const at = round.findIndex((el) => !isPassed(el) && !isAway(el, from));
  return at < 0 ? null : { el: round[at]!, byItself: at === 0 };
}

/** What the Tab key must not lead to from there. */
type IsAway = (el: Element, from: Element) => boolean;

/** Once for each window. */
export function installFocusKeys(view: Window, isAway: IsAway = () => false): void {
  listen(view, 'keydown', (event) => {
    const { key, ctrlKey, altKey, metaKey, shiftKey } = event;
    if (event.defaultPrevented || ctrlKey || altKey || metaKey) return;
    const target = event.target as HTMLElement;
    if (key === 'Tab') {
      const next = nextStop(target, shiftKey, isAway);
      if (!next || next.byItself) return;
      event.preventDefault();
      next.el.focus();
    } else if (STEPS[key] && target.matches('[role=radio]')) {
      event.preventDefault();
      const radios = [...target.closest('[role=radiogroup]')!.querySelectorAll<HTMLElement>('[role=radio]')];
      const next = radios.at((radios.indexOf(target) + STEPS[key]) % radios.length)!;
      next.focus(); // it may be drawn anew when it is chosen
      next.click();
    }
  });
}
