/*
 * Drives real menus in a browser page, mostly through an opener button that is made afresh for
 * each test. Choices end up in the `chosen` mock, and the focus is read from the label of the
 * active row. The stylesheets are loaded because heights and positions are measured. The open
 * levels are module state of the menu code, so each test has to end with the menu closed.
 */
import '../styles/kit.css';
import '../styles/menus.css';
import { userEvent } from '@vitest/browser/context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setUiWindow } from '../base/native.ts';
import { h } from './element.ts';
import { closeMenu, type MenuEntry, menuOpen, showMenu, withGroupHeaders } from './menu.ts';

const chosen = vi.fn<(label: string) => void>();
const item = (label: string, more = {}): MenuEntry => ({ label, run: () => chosen(label), ...more });

/**
 * Three rows can be reached with the keyboard: Renomear, Mover para and Excluir. In the submenu
 * the second item is checked, so that one gets the focus first.
 */
const entries: MenuEntry[] = [
  item('Renomear'),
  item('Reconectar', { disabled: true }),
  'separator',
  { header: 'Mover' },
  { label: 'Mover para', submenu: () => [item('Loja'), item('Infra', { checked: true })] },
  item('Excluir', { danger: true }),
];

let opener: HTMLButtonElement;

beforeEach(() => {
  opener = document.body.appendChild(h('button', '', 'abrir'));
  opener.onclick = () => showMenu(entries, { at: opener.getBoundingClientRect() });
});

afterEach(() => {
  // The menu closes while the opener still exists, so that no level or borrowed keyboard is
  // carried into the next test.
  closeMenu();
  chosen.mockReset();
  document.body.replaceChildren();
});

const focused = (view: Window = window) => view.document.activeElement?.querySelector('.label')?.textContent;
/**
 * The whole text of the row must match. Despite the `!` the result is undefined when no such row
 * is open, and tests below rely on that.
 */
const labelled = (label: string) =>
  [...document.querySelectorAll<HTMLElement>('.kest-menu-item')].find((el) => el.textContent === label)!;

test('the keyboard moves over the enabled items, around both ends, and into a submenu and back', async () => {
  await userEvent.click(opener);
  const seen = [focused()];
  for (const key of [
    'ArrowDown',
    'ArrowDown',
    'ArrowDown',
    'ArrowUp',
    'ArrowUp',
    'ArrowRight',
    'ArrowUp',
    'ArrowLeft',
  ]) {
    await userEvent.keyboard(`{${key}}`);
    seen.push(focused());
  }
  // Down skips the disabled Reconectar, then wraps from Excluir to Renomear; up wraps back. Right
  // enters the submenu at the checked Infra, and left returns to the item that opened it.
  expect(seen.join(' ')).toBe('Renomear Mover para Excluir Renomear Excluir Mover para Infra Loja Mover para');
  // One menu and no expanded item are left, so going back has really closed the submenu.
  expect(document.querySelectorAll('.kest-menu, .expanded')).toHaveLength(1);
});

test('a menu higher than its window has lower rows instead of a scroll bar', () => {
  // Between the full row height of 28 and the least of 22: in a window 1000 high, 40 rows would
  // need 1120 at full height but 880 at the lowest, so shrinking is needed and suffices.
  const rows = Math.floor(innerHeight / 25);
  const menu = showMenu(
    Array.from({ length: rows }, (_, index) => item(`${index}`)),
    { at: { x: 0, y: 0 } },
  );
  expect(menu.scrollHeight).toBe(menu.clientHeight);
  expect(menu.getBoundingClientRect().bottom).toBeLessThanOrEqual(innerHeight - 8);
});

test('typing jumps to the first label with that beginning', async () => {
  await userEvent.click(opener);
  await userEvent.keyboard('e');
  expect(focused()).toBe('Excluir');
  await userEvent.keyboard('x');
  expect(focused()).toBe('Excluir');
  // Moves the clock past the 1000 ms after which typing starts afresh. Otherwise the prefix would
  // be “exm”, which matches nothing, and the focus would stay on Excluir.
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 1500);
  await userEvent.keyboard('m');
  vi.restoreAllMocks();
  expect(focused()).toBe('Mover para');
});

test('an action runs once the menu is closed and the focus is back', async () => {
  await userEvent.click(opener);
  // The state is checked inside the action, since afterwards nobody could tell whether the closing
  // came before it.
  chosen.mockImplementation(() => {
    expect(menuOpen()).toBe(false);
    expect(document.activeElement).toBe(opener);
  });
  await userEvent.keyboard('{Enter}');
  expect(chosen.mock.calls).toEqual([['Renomear']]);
});

test('resting on an item opens its submenu, a plain item closes it', async () => {
  await userEvent.click(opener);
  await userEvent.hover(labelled('Mover para'));
  // The submenu opens after a short delay, so its item has to be waited for.
  await vi.waitFor(() => expect(labelled('Loja')).toBeDefined());
  // Opening by hover leaves the focus on the parent item; the right arrow then steps into the
  // submenu that is already open.
  expect(focused()).toBe('Mover para');
  await userEvent.keyboard('{ArrowRight}');
  expect(focused()).toBe('Infra');
  await userEvent.hover(labelled('Excluir'));
  expect(labelled('Loja')).toBeUndefined();
});

test('a press outside closes the menu and still reaches what it hits; Escape gives the focus back', async () => {
  const below = document.body.appendChild(h('button', '', 'outro'));
  // In the far corner, where the menu does not cover it.
  below.style.cssText = 'position: fixed; right: 0; bottom: 0';
  const pressed = vi.fn();
  below.onclick = pressed;
  await userEvent.click(opener);
  await userEvent.click(below);
  expect(menuOpen()).toBe(false);
  expect(pressed).toHaveBeenCalledOnce();

  await userEvent.click(opener);
  // Escape from within the submenu closes both levels, not just the upper one.
  await userEvent.keyboard('{ArrowRight}{Escape}');
  expect(menuOpen()).toBe(false);
  expect(document.activeElement).toBe(opener);
});

test('a menu of the second window opens and works there', async () => {
  const frame = document.body.appendChild(h('iframe'));
  const view = frame.contentWindow!;
  setUiWindow(view);
  const menu = showMenu(entries, { at: { x: 10, y: 10 } });
  expect(menu.ownerDocument).toBe(view.document);
  expect(focused(view)).toBe('Renomear');
  view.document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowUp', bubbles: true }));
  expect(focused(view)).toBe('Excluir');
  // The listener for presses outside is armed by a timer, so a press sent at once would go
  // unnoticed.
  await new Promise((done) => setTimeout(done));
  view.document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  expect(menuOpen()).toBe(false);
  setUiWindow();
});

test('items of a group stand under its name, again when the group comes back', () => {
  // The item with the empty group gets no header, but it ends the run of “a”, so the last item is
  // headed again.
  const items = ['a', 'a', '', 'a'].map((group, index) => ({ group, label: String(index) }));
  const shown = withGroupHeaders(items, ({ label }) => item(label));
  expect(
    shown.map((entry) => (typeof entry === 'string' ? '-' : 'header' in entry ? entry.header : entry.label)),
  ).toEqual(['-', 'a', '0', '1', '2', '-', 'a', '3']);
});
