/*
 * The first test opens a plain shell by keyboard alone; the second opens the settings window
 * beside the main one and follows the theme in both. They share one app, whose main window has to
 * answer to keys again after the settings are closed.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WholeApp } from './whole-app.ts';

// A new terminal from the keyboard, and the settings in their own window.

let app: WholeApp;

beforeAll(async () => {
  app = await WholeApp.start();
  await app.firstWorkspace('Loja');
});

afterAll(() => app?.stop());

test('two keys open a plain shell', async () => {
  const { page } = app;
  await page.keyboard.press('Control+Shift+T');
  await page.locator('[data-sheet=new-terminal] [name=title]:focus').waitFor();
  await page.keyboard.press('Shift+Enter');
  await app.until(`__kest.cards().length === 1`);
  // A node without an agent reads as “shell” here, so the test passes only if none was set.
  expect(await app.run('__kest.view().nodes[0].terminal.agent ?? "shell"')).toBe('shell');
});

test('the settings open in a window of their own, once, and change this one', async () => {
  const { page } = app;
  // The wait begins before the key is pressed, or a window that opens quickly could be missed.
  const opened = page.context().waitForEvent('page');
  await page.keyboard.press('Control+,');
  const settings = await opened;
  await settings.locator('[name=appearance-light]').click();
  // Both windows are asked anew at each turn of the poll, since the change reaches them in its own
  // time.
  const theme = () => [page, settings].map((view) => view.evaluate('document.documentElement.dataset.theme'));
  await expect.poll(() => Promise.all(theme())).toEqual(['light', 'light']);
  await page.emulateMedia({ colorScheme: null }); // what the desktop says, and not the test's browser
  // Dark comes in between so that the light that follows can only come from the system choice, and
  // is not left over from the first one.
  await settings.locator('[name=appearance-dark]').click();
  await expect.poll(() => Promise.all(theme())).toEqual(['dark', 'dark']);
  await settings.locator('[name=appearance-system]').click();
  await expect.poll(() => Promise.all(theme())).toEqual(['light', 'light']);
  expect(await settings.evaluate('getComputedStyle(document.querySelector(".settings-panel")).display')).toBe('flex');
  expect(await settings.evaluate('[innerWidth, innerHeight]')).toEqual([820, 620]);

  await page.keyboard.press('Control+,');
  // Nothing tells that a window did not open, so the test gives it a moment and then counts: the
  // main window and one for the settings.
  await page.waitForTimeout(300);
  expect(page.context().pages()).toHaveLength(2);
  await settings.keyboard.press('Control+w').catch(() => {}); // the window goes before the key is up
  await expect.poll(() => page.context().pages().length).toBe(1);
  await page.keyboard.press('Control+Shift+T');
  await page.locator('[data-sheet=new-terminal]').waitFor();
});
