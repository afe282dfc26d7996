/*
 * Drives tellSuggestions with real mouse and keyboard input on fields that have a datalist. The
 * tests cover a field inside a popover, a page that removes the list while the person types, and a
 * page that changes the options in answer to changes in the document. They share the single call
 * below, so each one only replaces the body.
 */
import { userEvent } from '@vitest/browser/context';
import { expect, test } from 'vitest';
import { tellSuggestions } from './suggestions.ts';

tellSuggestions();

const list = '<datalist id="cities"><option>Recife<option>Santos</datalist>';
const suggested = () => document.querySelector('html > [popover], [popover] > [popover]');

test('whoever takes a suggestion with the mouse stays in the popover with its field', async () => {
  document.body.innerHTML = `<div popover id="menu"><input list="cities">${list}</div>`;
  const menu = document.querySelector<HTMLElement>('#menu')!;
  menu.showPopover();
  const field = document.querySelector('input')!;
  await userEvent.click(field);
  await userEvent.keyboard('sa');
  const { left, top } = suggested()!.getBoundingClientRect();
  // Clicks by coordinates, 10 pixels inside the suggestions, so that whatever lies on top there
  // receives the mouse.
  await userEvent.click(document.documentElement, { position: { x: left + 10, y: top + 10 } });
  expect([field.value, menu.matches(':popover-open')]).toEqual(['Santos', true]);
});

test('a page that takes the list from its field has it without one', async () => {
  document.body.innerHTML = `<input list="cities">${list}`;
  const field = document.querySelector('input')!;
  field.oninput = () => {
    if (field.value.length < 2) field.removeAttribute('list');
  };
  await userEvent.click(field);
  await userEvent.keyboard('s');
  expect([suggested(), field.list]).toEqual([null, null]);
  field.blur();
  // After the blur the field must be just as the page left it, without the list attribute or any
  // addition.
  expect(field.outerHTML).toBe('<input>');
});

test('a page that marks its suggestions whenever something comes goes on', async () => {
  document.body.innerHTML = `<input list="cities">${list}`;
  let turns = 0;
  const marks = new MutationObserver(() => {
    // The observer hears only of nodes added or removed, not of this mark. If marking led to a
    // redrawn list, the two would chase each other; the limit of 50 ends that and lets the last
    // check fail.
    if (++turns < 50) document.querySelector('option')!.dataset.seen = 'yes';
  });
  marks.observe(document, { childList: true, subtree: true });
  await userEvent.click(document.querySelector('input')!);
  await userEvent.keyboard('s');
  marks.disconnect();
  expect(suggested()).not.toBe(null);
  expect(turns).toBeLessThan(50);
});
