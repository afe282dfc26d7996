// The one kind of popup menu. A root menu and the submenus above it form a stack; only the topmost level takes keys.

import { Disposers } from '../../shared/disposers.ts';
import { searchText } from '../../shared/search-text.ts';
import { t } from '../base/i18n.ts';
import { uiParent, uiWindow } from '../base/native.ts';
import { claim, drawn, h, listen } from './element.ts';
import { icon } from './icons.ts';
import { borrowKeyboard, usesMouse } from './keyboard.ts';
import { markup } from './markup.ts';
import { type MenuAnchor, menuOrigin } from './menu-place.ts';

/**
 * `run` is called after the whole menu has closed. `checked` also decides which row gets the focus
 * when the menu opens.
 */
export interface MenuItem {
  label: string;
  run(): void;
  icon?: string | undefined;
  /** Address of a picture. */
  image?: string | undefined;
  hint?: string | undefined;
  checked?: boolean | undefined;
  danger?: boolean | undefined;
  disabled?: boolean | undefined;
  title?: string | undefined;
  name?: string | undefined;
}

export interface Submenu {
  label: string;
  /**
   * Called anew at each opening, so the entries can follow the current state; it is not called
   * again while that submenu is open.
   */
  submenu(): readonly MenuEntry[];
  icon?: string | undefined;
  disabled?: boolean | undefined;
  title?: string | undefined;
  name?: string | undefined;
}

/**
 * The kinds are told apart by which property exists, `header` first and then `submenu`. An item
 * that carried `submenu`, even as undefined, would be drawn as a submenu.
 */
export type MenuEntry = 'separator' | { header: string } | MenuItem | Submenu;

export interface MenuPlacement {
  at: MenuAnchor;
  /** Beside the rectangle instead of below it. */
  side?: boolean | undefined;
  align?: 'right' | undefined;
  minWidth?: number | undefined;
  name?: string | undefined;
}

/**
 * A pointer that merely crosses an item within this time opens nothing.
 */
const HOVER_MS = 120;
const TYPING_MS = 1000;
/**
 * `fit` subtracts from this height, so it has to agree with the row height in the stylesheet.
 */
const ROW = 28;
const LOWEST_ROW = 22;
const CHECK = icon('check', 12, { stroke: 2.1 });
const CHEVRON = icon('chevronRight', 11, { stroke: 2.1 });

/**
 * The open menus from the root upwards. A level's `index` is its position here, which holds
 * because levels are pushed and popped at the end alone.
 */
const levels: Level[] = [];
let lastKey = 0;

/**
 * Closing first gives the keyboard back to its former owner, so the new menu remembers that one
 * and not a row of the old menu.
 */
export function showMenu(entries: readonly MenuEntry[], placement: MenuPlacement): HTMLElement {
  closeMenu();
  return new Level(entries, placement).el;
}

export function closeMenu(): void {
  closeAbove(-1);
}

export function menuOpen(): boolean {
  return levels.length > 0;
}

/** The rows of the menu that has the keyboard. */
export function menuRows(): readonly Row[] {
  return levels.at(-1)?.rows ?? [];
}

/** Closes the open levels above the given one, the topmost first. */
export function closeAbove(level: number): void {
  while (levels.length > level + 1) levels.at(-1)!.close();
}

interface Row {
  button: HTMLButtonElement;
  label: string;
}

/**
 * One open menu. The constructor draws the rows, measures and places the element, joins the stack
 * and takes the focus; `close` undoes this in reverse. Field order matters: `index` is read before
 * the level is pushed, and `borrowKeyboard` needs `el` and `view` and must run before the focus
 * moves.
 */
class Level {
  readonly el = h('div', 'kest-menu panel');
  private readonly view = uiWindow();
  private readonly index = levels.length;
  private readonly owned = new Disposers();
  readonly rows: Row[] = [];
  private readonly giveKeyboardBack = borrowKeyboard(this.el, this.view);
  private readonly opener: HTMLButtonElement | undefined;
  private enabled: Row[] = [];
  /**
   * Counts within `enabled`, not `rows`, so disabled rows are never landed on.
   */
  private at = 0;
  private typed = '';
  /**
   * Makes the first key start a new prefix whatever the clock says.
   */
  private typedAt = -Infinity;
  private hover = 0;

  /** `opener` is the item of the level below whose submenu this is. */
  constructor(entries: readonly MenuEntry[], placement: MenuPlacement, opener?: HTMLButtonElement) {
    const { el, view } = this;
    this.opener = opener;
    el.role = 'menu';
    if (placement.minWidth) el.style.minWidth = `${placement.minWidth}px`;
    if (placement.name) el.dataset.menu = placement.name;
    el.append(...entries.map((entry) => this.draw(entry)));
    // the browser would look for one from each row, and pages have lists with thousands
    if (this.rows.some(({ button }) => button.classList.contains('checked'))) el.classList.add('with-checks');
    uiParent(view).append(el);
    // Shrinking changes the height, so it comes before measuring; both need the element in the
    // document.
    this.fit();

    const { width, height } = el.getBoundingClientRect();
    const origin = menuOrigin(placement, { width, height }, { width: view.innerWidth, height: view.innerHeight });
    el.style.left = `${origin.x}px`;
    el.style.top = `${origin.y}px`;

    levels.push(this);
    // Listens on the window in the capture phase, so the menu sees a key before the focused row
    // does.
    this.owned.add(listen(view, 'keydown', (event) => this.key(event), true));
    // A submenu takes over the state of the menu it came from. A root menu counts as pointed after
    // use of the mouse, or when its anchor is a bare point.
    this.setPointed(opener ? opener.closest('.pointed') !== null : usesMouse(view) || !('right' in placement.at));
    this.owned.add(listen(el, 'pointermove', () => this.setPointed(true)));
    if (this.index === 0) this.watchOutside();

    this.enabled = this.rows.filter(({ button }) => !button.disabled);
    // Without a checked row the search gives -1, which becomes 0, the first enabled row.
    this.at = Math.max(
      0,
      this.enabled.findIndex(({ button }) => button.classList.contains('checked')),
    );
    this.focusHere();
  }

  close(): void {
    // A level that has already left the stack does nothing, so closing twice is harmless. Submenus
    // go first, which leaves this level on top for the pop.
    if (levels[this.index] !== this) return;
    closeAbove(this.index);
    levels.pop();
    this.view.clearTimeout(this.hover);
    this.owned.dispose();
    this.opener?.classList.remove('expanded');
    this.el.remove();
    // Comes after the removal: with the focused row gone, nobody else holds the focus and it can
    // return.
    this.giveKeyboardBack();
  }

  /** The rows of a menu higher than its window are lower; it scrolls only when that is not enough. */
  private fit(): void {
    const excess = this.el.scrollHeight - this.el.clientHeight;
    if (excess <= 0) return;
    // 40 rows that are 130 px too high lose 4 each and become 24. An excess of 400 would ask for
    // 18, so they stop at 22 and the menu scrolls.
    const row = Math.max(LOWEST_ROW, ROW - Math.ceil(excess / this.rows.length));
    this.el.style.setProperty('--row', `${row}px`);
  }

  /** While the pointer chooses, the row with the keyboard is not marked. */
  private setPointed(on: boolean): void {
    this.el.classList.toggle('pointed', on);
  }

  /** Armed a tick later: the press that opened the menu is still on its way. */
  private watchOutside(): void {
    const { view } = this;
    // Focus events of elements do not bubble, so this hears the window itself losing focus, not
    // moves between rows.
    this.owned.add(listen(view, 'blur', closeMenu));
    view.setTimeout(() => {
      const pressed = (event: PointerEvent) => {
        // A press within any level counts as inside, so using a submenu does not close its root.
        if (!levels.some(({ el }) => el.contains(event.target as Node))) closeMenu();
      };
      this.owned.add(listen(view, 'pointerdown', pressed, true));
    });
  }

  private draw(entry: MenuEntry): HTMLElement {
    if (entry === 'separator') {
      const rule = h('div', 'kest-menu-sep');
      rule.role = 'separator';
      return rule;
    }
    if ('header' in entry) return h('div', 'kest-menu-header', entry.header);
    return 'submenu' in entry ? this.drawSubmenu(entry) : this.drawItem(entry);
  }

  private drawRow(entry: MenuItem | Submenu, className: string, ...extra: readonly HTMLElement[]): HTMLButtonElement {
    const button = h('button', `kest-menu-item${className}`);
    button.type = 'button';
    button.role = 'menuitem';
    button.disabled = entry.disabled === true;
    if (entry.name) button.name = entry.name;
    if (entry.title) button.title = entry.title;
    // Present in unchecked rows too, and the first child: `drawItem` puts the check mark into
    // `firstElementChild`.
    button.append(h('span', 'check'));
    if (entry.icon) button.append(drawn('icon', entry.icon));
    button.append(...extra);
    this.rows.push({ button, label: entry.label });
    return button;
  }

  private drawItem(item: MenuItem): HTMLElement {
    const parts = [h('span', 'label', item.label)];
    if (item.image) {
      const image = h('img', 'image');
      image.alt = '';
      image.src = item.image;
      parts.unshift(image);
    }
    if (item.hint) parts.push(h('span', 'hint', item.hint));
    const button = this.drawRow(item, `${item.danger ? ' danger' : ''}${item.checked ? ' checked' : ''}`, ...parts);
    if (item.checked) {
      button.firstElementChild!.innerHTML = markup(CHECK);
      button.ariaDescription = t('Marcado');
    }
    listen(button, 'click', (event) => {
      event.stopPropagation();
      closeMenu(); // the focus goes back first: the action may move it elsewhere
      item.run();
    });
    // Entering a plain item calls off a pending submenu and closes an open one at once, without
    // the delay that opening has.
    listen(button, 'pointerenter', () => {
      this.view.clearTimeout(this.hover);
      closeAbove(this.index);
    });
    return button;
  }

  private drawSubmenu(entry: Submenu): HTMLElement {
    const chevron = drawn('hint chevron', CHEVRON);
    const button = this.drawRow(entry, ' has-submenu', h('span', 'label', entry.label), chevron);
    button.ariaHasPopup = 'menu';
    const open = (hovered: boolean) => this.openSubmenu(entry, button, hovered);
    listen(button, 'click', (event) => {
      event.stopPropagation();
      open(false);
    });
    listen(button, 'keydown', (event) => {
      // `key` leaves the right arrow alone, so it reaches the focused row and is handled here.
      if (event.key === 'ArrowRight') open(false);
    });
    listen(button, 'pointerenter', () => {
      this.view.clearTimeout(this.hover);
      this.hover = this.view.setTimeout(() => open(true), HOVER_MS);
    });
    listen(button, 'pointerleave', () => this.view.clearTimeout(this.hover));
    return button;
  }

  /**
   * Opens the submenu or, if it is already open, keeps it as it is. A click or the right arrow
   * moves the focus into it; hovering leaves the focus on the item.
   */
  private openSubmenu(entry: Submenu, button: HTMLButtonElement, hovered: boolean): void {
    this.view.clearTimeout(this.hover);
    if (button.disabled) return;
    // The number marks which item a submenu belongs to. The counter is shared by all menus and
    // never reset, so two items cannot have the same one.
    button.dataset.key ??= `m${++lastKey}`;
    const above = levels[this.index + 1];
    if (above?.el.dataset.parent === button.dataset.key) {
      if (!hovered) above.focusHere();
      return;
    }
    closeAbove(this.index);
    button.classList.add('expanded');
    const placement = { at: button.getBoundingClientRect(), side: true, name: entry.name };
    const level = new Level(entry.submenu(), placement, button);
    level.el.dataset.parent = button.dataset.key;
    // The new level has just focused its own row, so the focus is fetched back.
    if (hovered) button.focus({ preventScroll: true });
  }

  private focusHere(): void {
    this.enabled[this.at]?.button.focus();
  }

  private move(step: number): void {
    const { length } = this.enabled;
    if (length === 0) return;
    // Adding the length keeps the sum from going negative: with three rows, up from 0 gives (0 - 1
    // + 3) % 3 = 2, the last one.
    this.at = (this.at + step + length) % length;
    this.focusHere();
  }

  private key(event: KeyboardEvent): void {
    // Each open level hears the key, so all of them leave pointer mode before the lower ones stop
    // at the next line.
    this.setPointed(false);
    if (levels.at(-1) !== this) return;
    const { key } = event;
    const take = () => {
      claim(event);
    };
    if (key === 'Escape') {
      take();
      closeMenu();
    } else if (key === 'ArrowDown' || key === 'ArrowUp' || key === 'Tab') {
      take(); // the keyboard never leaves an open menu
      this.move(key === 'ArrowUp' || event.shiftKey ? -1 : 1);
    } else if (key === 'ArrowLeft' && this.index > 0) {
      take();
      this.close();
      this.opener?.focus();
    } else if (isPrintable(event)) {
      take();
      this.jumpTo(key);
    }
  }

  /**
   * Keys typed in quick succession add up to a prefix: “e”, then “x”, looks for “ex”. Without a
   * match the focus stays, but the typed text is kept until a pause of more than a second.
   */
  private jumpTo(character: string): void {
    const now = performance.now();
    this.typed = now - this.typedAt > TYPING_MS ? character : this.typed + character;
    this.typedAt = now;
    const prefix = searchText(this.typed);
    const found = this.enabled.findIndex(({ label }) => searchText(label).startsWith(prefix));
    if (found < 0) return;
    this.at = found;
    this.focusHere();
  }
}

function isPrintable({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  // Spreading counts code points, so a character made of two UTF-16 units still counts as one.
  // Space is left to the browser, which presses the focused button with it.
  return [...key].length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey;
}

/** Heads each run of items of the same group with that group's name. */
export function withGroupHeaders<T extends { group?: string | undefined }>(
  items: readonly T[],
  entry: (item: T) => MenuEntry,
): MenuEntry[] {
  let last: string | undefined;
  return items.flatMap((item) => {
    const headed = item.group && item.group !== last;
    // Set for items without a group as well, so a group that returns after one is headed again: a,
    // a, none, a gives two headers.
    last = item.group;
    return headed ? ['separator' as const, { header: item.group! }, entry(item)] : [entry(item)];
  });
}

/** The entry with the icon that a table keyed by label holds for it. */
export function withIcon(entry: MenuEntry, icons: Readonly<Record<string, string>>): MenuEntry {
  // `hasOwn` keeps a label such as “constructor” from matching something inherited. The entry
  // itself is not changed; the icon goes into a copy.
  if (entry === 'separator' || 'header' in entry || !Object.hasOwn(icons, entry.label)) return entry;
  return { ...entry, icon: icons[entry.label] };
}
