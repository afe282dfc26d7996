// The bar that finds a text in the conversation. Matches are lit by the browser's named highlights.
import { byId, icon } from '../element.ts';
import { state } from '../state.ts';
import { LOCALE, t } from '../texts.ts';
import { maybeLoadEarlier } from './earlier.ts';
import { findMatches } from './matches.ts';
import { log } from './places.ts';
import { entryAt, scroller } from './reading.ts';

/** After a change of the conversation the search waits for this much quiet. */
const QUIET_MS = 250;
/** The window gives the card the keyboard a moment after the key that opened the bar. */
const HOLD_FOCUS_MS = 500;
const LONGEST_SELECTION = 200;
/** Room that a match in view has above and below. */
const ROOM_ABOVE = 48;
const ROOM_BELOW = 24;

const bar = byId('find');
const field = byId<HTMLInputElement>('find-field');
const count = byId('find-count');
const previous = byId<HTMLButtonElement>('find-previous');
const next = byId<HTMLButtonElement>('find-next');
const input = byId<HTMLTextAreaElement>('input');

const finder = {
  ranges: [] as Range[],
  index: -1,
  /** Nothing is found yet, and an earlier part of the conversation is still to come. */
  looksOn: false,
  timer: undefined as ReturnType<typeof setTimeout> | undefined,
  openedAt: 0,
};

const watcher = new MutationObserver(() => {
  if (finder.looksOn && finder.timer !== undefined) return; // one earlier part comes after another, without a rest
  clearTimeout(finder.timer);
  finder.timer = setTimeout(() => {
    finder.timer = undefined;
    search(finder.looksOn);
  }, QUIET_MS);
});

export const findHasKeyboard = (): boolean => !bar.hidden && document.activeElement === field;

export function openFind(): void {
  const selected = getSelection()?.toString().trim() ?? '';
  const takes = selected !== '' && !selected.includes('\n') && selected.length <= LONGEST_SELECTION;
  if (takes && document.activeElement !== input) field.value = selected;
  if (bar.hidden) watcher.observe(log, { childList: true, characterData: true, subtree: true });
  bar.hidden = false;
  finder.openedAt = Date.now();
  field.focus();
  field.select();
  search(true);
}

export function closeFind(keyboardBack = true): boolean {
  if (bar.hidden) return false;
  bar.hidden = true;
  watcher.disconnect();
  clearTimeout(finder.timer);
  finder.timer = undefined;
  finder.ranges = [];
  finder.index = -1;
  state.searched = finder.looksOn = false;
  paint();
  if (keyboardBack) input.focus();
  return true;
}

function search(reveal: boolean): void {
  const before = finder.ranges[finder.index];
  const at = before && { node: before.startContainer, offset: before.startOffset };
  const ranges = (finder.ranges = findMatches(log, field.value, LOCALE));
  if (reveal || !at) {
    const inView = firstFrom(ranges, scroller.getBoundingClientRect().top);
    finder.index = inView < 0 ? ranges.length - 1 : inView;
  } else {
    const same = ranges.findIndex((range) => range.startContainer === at.node && range.startOffset === at.offset);
    finder.index = same < 0 ? Math.min(finder.index, ranges.length - 1) : same;
  }
  state.searched = field.value !== '';
  finder.looksOn = state.searched && ranges.length === 0 && state.earlier > 0;
  maybeLoadEarlier();
  paint();
  if (reveal) show();
}

/** The first match that ends below this line. Only those near it are measured. */
function firstFrom(ranges: readonly Range[], top: number): number {
  const entry = entryAt(top);
  const isBefore = (range: Range): boolean =>
    !entry || (entry.compareDocumentPosition(range.startContainer) & Node.DOCUMENT_POSITION_PRECEDING) !== 0;
  return ranges.findIndex((range) => !isBefore(range) && range.getBoundingClientRect().bottom >= top);
}

function paint(): void {
  const { ranges, index, looksOn } = finder;
  const asked = field.value !== '' && !bar.hidden;
  const found = ranges.length > 0;
  const nothing = looksOn ? t('Procurando…') : t('Nada encontrado');
  count.textContent = !asked ? '' : found ? t('{0} de {1}', index + 1, ranges.length) : nothing;
  bar.classList.toggle('missing', asked && !found && !looksOn);
  previous.disabled = next.disabled = ranges.length < 2;
  if (!('highlights' in CSS)) return;
  CSS.highlights.set('kest-find', new Highlight(...ranges.filter((_, other) => other !== index)));
  CSS.highlights.set('kest-find-current', new Highlight(...ranges.slice(index, index + 1)));
}

/** Puts the current match into the middle of the view, unless it is well inside already. */
function show(): void {
  const match = finder.ranges[finder.index]?.getBoundingClientRect();
  if (!match) return;
  const view = scroller.getBoundingClientRect();
  if (match.top >= view.top + ROOM_ABOVE && match.bottom <= view.bottom - ROOM_BELOW) return;
  scroller.scrollTop += match.top - view.top - view.height / 2;
}

function step(by: 1 | -1): void {
  const { length } = finder.ranges;
  if (length === 0) return;
  finder.index = (finder.index + by + length) % length;
  paint();
  show();
}

const isFindKey = ({ key, code, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  ctrlKey && !altKey && !metaKey && (key.toLowerCase() === 'f' || code === 'KeyF');

function fieldKey(event: KeyboardEvent): void {
  event.stopPropagation(); // Esc here stops no agent, Enter sends nothing
  if (event.isComposing) return;
  if (event.key === 'Enter') step(event.shiftKey ? -1 : 1);
  else if (event.key === 'Escape') closeFind();
  else return;
  event.preventDefault();
}

export function installFind(): void {
  previous.append(icon('chevDown', 'up'));
  next.append(icon('chevDown'));
  byId('find-close').append(icon('cross'));
  const keyDown = (event: KeyboardEvent): void => {
    if (!isFindKey(event)) return;
    event.preventDefault();
    event.stopPropagation();
    openFind();
  };
  addEventListener('keydown', keyDown, true);
  field.addEventListener('keydown', fieldKey);
  field.addEventListener('input', () => search(true));
  const stepTo = (by: 1 | -1) => () => {
    step(by);
    field.focus();
  };
  previous.addEventListener('click', stepTo(-1));
  next.addEventListener('click', stepTo(1));
  byId('find-close').addEventListener('click', () => closeFind());
  for (const press of ['pointerdown', 'mousedown']) bar.addEventListener(press, (event) => event.stopPropagation());
  input.addEventListener('focus', () => {
    if (!bar.hidden && Date.now() - finder.openedAt < HOLD_FOCUS_MS) field.focus();
  });
}
