// A line that opens on more: thinking, reports of notices, tools. Its body is made when it first opens, so a long
// conversation costs little.
import { el, icon, wrap } from '../element.ts';
import type { IconName } from '../icons.ts';
import { state } from '../state.ts';
import type { Piece } from '../texts.ts';

/** A part of a body, or what makes it. */
export type BodyPart = HTMLElement | (() => HTMLElement);

export interface RowParts {
  readonly icon: IconName;
  readonly label: readonly Piece[];
  readonly meta?: readonly Piece[];
  /** It opens by itself, unless the person closed it. */
  readonly open?: boolean;
  /** None: the row has nothing to open. */
  readonly body?: readonly BodyPart[];
}

/** Rows and groups of steps alike: the person's choice lasts. */
export const isOpen = (id: string, byItself = false): boolean =>
  state.opened.has(id) || (byItself && !state.closed.has(id));

export function setOpen(id: string, open: boolean): boolean {
  const { opened, closed } = state;
  (open ? opened : closed).add(id);
  (open ? closed : opened).delete(id);
  return open;
}

export function row(
  id: string,
  kind: string,
  { icon: name, label, meta = [], open, body = [] }: RowParts,
): HTMLElement {
  const foldable = body.length > 0;
  const head = el(foldable ? 'button' : 'div', 'row-head');
  head.append(
    foldable ? icon('chev') : el('span', 'chev-space'),
    icon(name),
    wrap('span', 'row-label', ...label),
    ...(meta.length > 0 ? [wrap('span', 'row-meta', ...meta)] : []),
  );
  const made = wrap('div', `row ${kind}`, head);
  if (!foldable) return made;

  const box = made.appendChild(el('div', 'row-body'));
  const ready = body.filter((part) => part instanceof HTMLElement);
  box.append(...ready); // others may put something into these while the row is closed
  let filled = ready.length === body.length;
  const show = (shown: boolean): void => {
    if (shown && !filled) box.replaceChildren(...body.map((part) => (part instanceof HTMLElement ? part : part())));
    filled ||= shown;
    made.classList.toggle('open', shown);
    head.ariaExpanded = String(shown);
  };
  (head as HTMLButtonElement).type = 'button';
  head.addEventListener('click', () => show(setOpen(id, !made.classList.contains('open'))));
  show(isOpen(id, open));
  return made;
}

/** A row that is drawn again keeps the keyboard and what its panels were scrolled to. */
export function carryView(old: HTMLElement, next: HTMLElement): void {
  const focused = old.contains(document.activeElement) && document.activeElement?.classList.contains('row-head');
  const scrolled = [...old.getElementsByClassName('scrolls')].map(({ scrollTop }) => scrollTop);
  if (!focused && !scrolled.some((top) => top > 0)) return;
  queueMicrotask(() => {
    if (focused) next.querySelector<HTMLElement>('.row-head')?.focus({ preventScroll: true });
    [...next.getElementsByClassName('scrolls')].forEach((panel, index) => (panel.scrollTop = scrolled[index] ?? 0));
  });
}
