/*
 * Sends right clicks to real elements and reads the menu that opens, with the native bridge
 * replaced by mocks. The listener is installed once on the document and serves all tests, so only
 * the menu and the page content are cleared between them.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { installFieldMenu } from './field-menu.ts';
import { closeMenu } from './menu.ts';

const bridge = { editInPage: vi.fn(), writeClipboard: vi.fn() };

beforeAll(() => {
  Object.assign(window, { kestNative: bridge });
  installFieldMenu(window);
});
afterEach(() => {
  closeMenu();
  document.body.replaceChildren();
});

/**
 * The event must bubble, since the listener sits on the document. Without a menu the result is an
 * empty object.
 */
function rightClick(target: Element): Record<string, HTMLButtonElement> {
  target.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, clientX: 5, clientY: 5 }));
  const buttons = [...document.querySelectorAll<HTMLButtonElement>('.kest-menu button')];
  return Object.fromEntries(buttons.map((button) => [button.textContent!.trim(), button]));
}

test('a field offers what its selection allows', () => {
  const field = document.body.appendChild(document.createElement('input'));
  field.value = 'hello';
  field.setSelectionRange(0, 0);
  const menu = rightClick(field);
  expect(Object.keys(menu)).toEqual(['Recortar', 'Copiar', 'Colar', 'Selecionar tudo']);
  expect(menu.Copiar!.disabled || menu.Copiar!.getAttribute('aria-disabled') === 'true').toBe(true);
  menu['Selecionar tudo']!.click();
  expect([field.selectionStart, field.selectionEnd]).toEqual([0, 5]);
  // Paste goes through the bridge, so the field's text stays as it is; the focus must be back in
  // the field first.
  rightClick(field).Colar!.click();
  expect(document.activeElement).toBe(field);
  expect(bridge.editInPage).toHaveBeenCalledWith('paste');
});

test('selected text can be copied, anything else has no menu', () => {
  const text = document.body.appendChild(document.createElement('p'));
  text.textContent = 'some words';
  expect(rightClick(text)).toEqual({});
  getSelection()!.selectAllChildren(text);
  rightClick(text).Copiar!.click();
  expect(bridge.writeClipboard).toHaveBeenCalledWith('some words');
});
