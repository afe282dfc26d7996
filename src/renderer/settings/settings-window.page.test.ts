/*
 * Checks that a pointer press in the app's own window makes it the current UI window again after
 * the settings window had been current.
 */
import { expect, test } from 'vitest';
import { setUiWindow, uiWindow } from '../base/native.ts';
import type { SettingsHost } from './panel.ts';
import { SettingsWindow } from './settings-window.ts';

test('what a press in the app window opens stands there, also when a card’s page takes the focus', () => {
  const settings = document.body.appendChild(document.createElement('iframe')).contentWindow!;
  new SettingsWindow({} as SettingsHost);
  setUiWindow(settings);
  // No focus event is sent, so the press alone must bring the window back.
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  expect(uiWindow()).toBe(window);
});
