/*
 * Drives the real question sheet in a page: with no chats at work the answer is yes without
 * asking, closing the sheet means no, and its confirm button means yes.
 */
import { expect, test } from 'vitest';
import { currentSheet } from '../ui/sheet.ts';
import { mayStop } from './restart.ts';

test('a restart asks first when it would stop agents half-way', async () => {
  document.body.innerHTML = '<div id="app"></div>';
  expect(await mayStop(0)).toBe(true);
  const refused = mayStop(2);
  expect(currentSheet()!.el.textContent).toContain('2 agentes trabalham em chats e param no meio');
  currentSheet()!.close();
  expect(await refused).toBe(false);
  const agreed = mayStop(1);
  currentSheet()!.el.querySelector<HTMLElement>('[name=confirm]')!.click();
  expect(await agreed).toBe(true);
});
