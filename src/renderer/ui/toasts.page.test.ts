/*
 * Puts an error on screen around real typing, and checks that it neither takes the keyboard from a
 * field nor gets answered by keys that were meant for the text.
 */
import { userEvent } from '@vitest/browser/context';
import { beforeEach, expect, test } from 'vitest';
import { ownTime } from '../../../test/pages/own-time.ts';
import { ARM_MS, noteTyping, TYPING_PAUSE_MS, typingNow, watchTyping } from '../base/typing-watch.ts';
import { currentSheet } from './sheet.ts';
import { Toasts } from './toasts.ts';

let toasts: Toasts;
beforeEach(() => {
  document.body.replaceChildren();
  toasts = new Toasts(document.body.appendChild(document.createElement('div')));
});

test('an error takes no key of somebody who writes', async () => {
  ownTime();
  watchTyping();
  const field = document.body.appendChild(document.createElement('textarea'));
  field.focus();
  await userEvent.keyboard('echo one');
  // The keys just typed count as typing, so the error is drawn as a notice: no sheet opens, and
  // the field gets the rest.
  toasts.show('O motor demorou.', 'error');
  await userEvent.keyboard(' two');
  expect([field.value, currentSheet(), toasts.shown]).toEqual(['echo one two', undefined, 'O motor demorou.']);
});

test('an error that opens in a rest is not pressed away by the next blank', async () => {
  const pass = ownTime();
  noteTyping();
  pass(TYPING_PAUSE_MS);
  expect(typingNow()).toBe(false);
  toasts.show('O motor demorou.', 'error');
  await new Promise(requestAnimationFrame);
  // The pause has passed, so this error is a sheet, but its button is not armed before ARM_MS.
  await userEvent.keyboard(' {Enter}');
  expect(toasts.shown).toBe('O motor demorou.');
  pass(ARM_MS);
  await userEvent.keyboard('{Enter}');
  expect(currentSheet()).toBeUndefined();
});
