/*
 * Works the picker, the segments and the switch with real keys in a page that has their styles.
 * Each test puts its own controls in the body, where Tab finds them in order, and checks what they
 * report through `onChange` as well as what they show.
 */
import { userEvent } from '@vitest/browser/context';
import { afterEach, expect, test, vi } from 'vitest';
import '../styles/kit.css';
import '../styles/menus.css';
import { Picker, Segmented, Toggle } from './forms.ts';

afterEach(() => document.body.replaceChildren());

const choices = ['api-1', 'api-2', 'db-1'].map((value) => ({ value, label: value.toUpperCase() }));

test('a picker is worked by the keyboard alone and tells what the person chose', async () => {
  const picker = new Picker(choices, 'api-2', 'server');
  const changed = vi.fn();
  picker.onChange = changed;
  document.body.append(picker.el);
  // The first ArrowDown opens the menu at the current choice, "api-2"; the second moves on to
  // "db-1".
  await userEvent.keyboard('{Tab}{ArrowDown}{ArrowDown}{Enter}');
  expect([picker.value, picker.label.textContent, document.activeElement]).toEqual(['db-1', 'DB-1', picker.el]);
  // Space opens the menu again and Enter takes the same choice, which is reported a second time.
  await userEvent.keyboard(' {Enter}');
  expect(changed.mock.calls).toEqual([['db-1'], ['db-1']]);

  // The chosen "db-1" is no longer among the choices, so the first one takes its place. Changes
  // made by code are not reported: the count of calls stays at two.
  picker.setChoices(choices.slice(0, 2));
  expect([picker.value, picker.label.textContent]).toEqual(['api-1', 'API-1']);
  picker.set('gone');
  expect(picker.label.textContent).toBe('');
  expect(changed).toHaveBeenCalledTimes(2);
});

test('choices that come while the menu is open can be chosen in it', async () => {
  const picker = new Picker(choices.slice(0, 1), 'api-1');
  document.body.append(picker.el);
  await userEvent.keyboard('{Tab}{ArrowDown}');
  picker.setChoices(choices);
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect([picker.value, document.activeElement]).toEqual(['api-2', picker.el]);
});

test('segments and switches answer to the keyboard and say their state', async () => {
  const segments = new Segmented(choices, 'api-1');
  const toggle = new Toggle('Mostrar como chat', '', false);
  const changed = vi.fn();
  segments.onChange = changed;
  toggle.onChange = changed;
  document.body.append(segments.el, toggle.el);
  // The second Tab reaches the second segment, and two more pass the third one and land on the
  // switch.
  await userEvent.keyboard('{Tab}{Tab}{Enter}{Tab}{Tab} ');
  expect(changed.mock.calls).toEqual([['api-2'], [true]]);
  expect(document.querySelectorAll('[aria-checked=true]')).toHaveLength(2);
  expect(segments.buttons.get('api-2')!.ariaChecked).toBe('true');
  await userEvent.click(toggle.el.querySelector('.toggle-title')!);
  expect(changed).toHaveBeenLastCalledWith(false);
});
