// The page's one popup menu. It stands over what it belongs to, and the keyboard stays where it was: as a list, it is
// walked with the arrows from there.
import { byId, el, icon, spinner, wrap } from '../element.ts';
import { t } from '../texts.ts';

export interface ChatMenuEntry<T> {
  readonly name?: string;
  /** A second line. */
  readonly detail?: string;
  /** What choosing hands on; an entry without it cannot be chosen. */
  readonly value?: T;
  readonly disabled?: boolean;
  readonly busy?: boolean;
  readonly mono?: boolean;
  /** The name is a path, and loses its beginning when it is long. */
  readonly path?: boolean;
  readonly alias?: string;
  readonly checked?: boolean;
  /** Names the entry across redraws. */
  readonly key?: string;
  /** A rule between entries. */
  readonly separator?: boolean;
}

export interface MenuOptions {
  readonly kind?: 'model';
  /** The entry to light first. */
  readonly index?: number;
  /** Arrows move, Enter and Tab choose. */
  readonly list?: boolean;
  /** The text of an empty menu. */
  readonly empty?: string;
}

interface OpenMenu {
  readonly anchor: HTMLElement;
  readonly kind: MenuOptions['kind'];
  readonly list: boolean;
  readonly rows: readonly HTMLElement[];
  readonly choose: readonly (() => void)[];
  index: number;
}

/** Room around the menu. */
const EDGE = 8;
const GAP = 6;
const TALLEST = 360;
const WIDEST = 480;

const box = byId('menu');
const input = byId('input');
const field = byId('field');

let menu: OpenMenu | null = null;

export const openedMenu = (): Readonly<OpenMenu> | null => menu;

export function openMenu<T>(
  anchor: HTMLElement,
  entries: readonly ChatMenuEntry<T>[],
  onChoose: (value: T) => void,
  { kind, index = 0, list = false, empty = t('Nada encontrado') }: MenuOptions = {},
): void {
  const rows: HTMLElement[] = [];
  const choose: (() => void)[] = [];
  const drawn = entries.map((entry) => {
    if (entry.separator) return el('hr');
    const row = drawEntry(entry);
    const { value, disabled } = entry;
    if (value === undefined || disabled) return row;
    const at = rows.push(row) - 1;
    choose.push(() => onChoose(value));
    row.id = `menu-${at}`;
    row.addEventListener('pointerdown', (press) => {
      press.preventDefault();
      if (press.button === 0) chooseEntry(at);
    });
    row.addEventListener('pointermove', ({ movementX, movementY }) => {
      const rests = movementX === 0 && movementY === 0; // the menu came under it
      if (!rests && !row.classList.contains('active')) highlight(at, false);
    });
    return row;
  });
  box.replaceChildren(...(drawn.length > 0 ? drawn : [el('p', 'menu-empty', empty)]));
  box.role = 'listbox';
  menu = { anchor, kind, list, rows, choose, index: 0 };
  placeMenu(anchor);
  highlight(Math.max(0, Math.min(index, rows.length - 1)));
}

function drawEntry<T>(entry: ChatMenuEntry<T>): HTMLElement {
  const { name, detail, disabled, busy, mono, path, alias, checked, key } = entry;
  const title = wrap(
    'span',
    'menu-name',
    path ? el('bdi', '', name) : name,
    alias && el('span', 'menu-alias', ` · ${alias}`),
  );
  title.classList.toggle('code', mono === true);
  title.classList.toggle('path', path === true);
  const row = wrap(
    'div',
    'menu-entry',
    wrap('div', 'menu-line', busy && spinner(), title, checked && icon('check')),
    detail && el('div', 'menu-detail', detail),
  );
  row.role = 'option';
  if (disabled) row.ariaDisabled = 'true';
  if (checked) row.ariaChecked = 'true';
  if (key) row.dataset.key = key;
  if (path) row.title = name ?? '';
  return row;
}

/** Opens a menu that draws itself, such as a form. */
export function openForm(anchor: HTMLElement, ...content: readonly HTMLElement[]): void {
  box.replaceChildren(...content);
  box.role = 'dialog';
  menu = { anchor, kind: undefined, list: false, rows: [], choose: [], index: 0 };
  placeMenu(anchor);
}

/** Over the anchor, inside the page. */
export function placeMenu(anchor: HTMLElement): void {
  const { left, top, width } = anchor.getBoundingClientRect();
  box.hidden = false;
  box.style.width = anchor === field ? `${Math.min(WIDEST, width)}px` : ''; // it keeps its width while the person types
  box.style.left = `${EDGE}px`; // where it stood before would make it narrow
  box.style.maxHeight = `${Math.min(TALLEST, top - GAP - EDGE)}px`;
  box.style.bottom = `${innerHeight - top + GAP}px`;
  box.style.left = `${Math.max(EDGE, Math.min(left, innerWidth - box.offsetWidth - EDGE))}px`;
}

/** Lights an entry. In a menu that is no list, only the pointer does. */
export function highlight(index: number, byKeyboard = true): void {
  if (!menu) return;
  menu.index = index;
  const lit = menu.list || !byKeyboard;
  menu.rows.forEach((row, at) => {
    row.classList.toggle('active', lit && at === index);
    row.ariaSelected = String(lit && at === index);
  });
  if (!lit) return;
  input.setAttribute('aria-activedescendant', `menu-${index}`);
  if (byKeyboard) menu.rows[index]?.scrollIntoView({ block: 'nearest' });
}

function chooseEntry(index: number): void {
  const chosen = menu?.choose[index];
  closeMenu();
  chosen?.();
}

/** Answers whether there was one to close. */
export function closeMenu(): boolean {
  if (!menu) return false;
  menu = null;
  box.hidden = true;
  input.removeAttribute('aria-activedescendant');
  return true;
}

/** The keys of a list. Answers whether the menu took the key. */
export function menuKey(key: string): boolean {
  if (!menu?.list) return false;
  const { length } = menu.rows;
  if (key === 'ArrowDown' || key === 'ArrowUp') {
    if (length > 0) highlight((menu.index + (key === 'ArrowDown' ? 1 : -1) + length) % length);
    return true;
  }
  if ((key !== 'Enter' && key !== 'Tab') || length === 0) return false;
  chooseEntry(menu.index);
  return true;
}

export function installMenu(): void {
  box.addEventListener('mousedown', (press) => {
    if (!(press.target instanceof HTMLInputElement)) press.preventDefault(); // the keyboard stays where it is
  });
  box.addEventListener('pointerleave', () => {
    if (menu && !menu.list) menu.rows.forEach((row) => row.classList.remove('active'));
  });
  addEventListener('resize', () => menu && placeMenu(menu.anchor));
}
