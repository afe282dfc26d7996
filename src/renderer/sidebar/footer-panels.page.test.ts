/*
 * Tries the theme and language panels in a real page, with the real styles, since positions and
 * focus are part of what is checked. Each test gets new panels and two plain buttons that toggle
 * them; the panels reach the outside through functions that the tests control. The first test
 * covers opening, closing and focus, the second what choosing an entry does.
 */
import '../styles/tokens.css';
import '../styles/kit.css';
import '../styles/sidebar.css';
import { userEvent } from '@vitest/browser/context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Appearance } from '../../shared/settings.ts';
import { h } from '../ui/element.ts';
import { FooterPanels } from './footer-panels.ts';

const chooseLanguage = vi.fn();
/**
 * The theme that the panels are told is in force. No test changes it after the setup, not even by
 * choosing another.
 */
let inForce: Appearance;
let panels: FooterPanels;
let buttons: HTMLButtonElement[];

beforeEach(() => {
  inForce = 'dark';
  panels = new FooterPanels({
    appearance: () => inForce,
    language: () => 'en',
    setAppearance: async () => {},
    chooseLanguage,
    // Read when the panels ask for it, so it does not matter that the buttons are made after them.
    themeAnchor: () => buttons[0]!,
  });
  buttons = (['appearance', 'language'] as const).map((kind, index) => {
    const el = document.body.appendChild(h('button', '', kind));
    // The buttons stand 100 pixels apart, so an equal left edge for both panels shows that the
    // place does not follow the button pressed.
    el.style.cssText = `position: fixed; left: ${100 + index * 100}px; bottom: 20px`;
    el.onclick = () => panels.toggle(kind, el);
    return el;
  });
});

afterEach(() => {
  panels.close();
  chooseLanguage.mockReset();
  document.body.replaceChildren();
});

/**
 * Looked up anew each time, as a panel may have been replaced since.
 */
const panel = () => document.querySelector('.footer-panel')!;

test('one panel at a time, both at the same spot; its button, Escape and a press outside close it', async () => {
  const [theme, language] = [buttons[0]!, buttons[1]!];
  const heard = vi.fn();
  // Counts the keys that bubble up to the body. Zero after Escape proves that the panel kept the
  // key to itself.
  document.body.addEventListener('keydown', heard);
  await userEvent.click(theme);
  const { left } = panel().getBoundingClientRect();
  await userEvent.click(language);
  expect([panels.shown, panel().getBoundingClientRect().left]).toEqual(['language', left]);
  await userEvent.click(language);
  expect(panels.shown).toBeNull();
  await userEvent.click(theme);
  await userEvent.keyboard('{Escape}');
  expect([panels.shown, document.activeElement, heard.mock.calls.length]).toEqual([null, theme, 0]);
  const text = document.body.appendChild(h('input'));
  text.focus();
  // A click from code moves no focus, so the input still has it when the panel opens and must have
  // it again after Escape.
  theme.click(); // the sidebar's buttons leave the keyboard where it is
  await userEvent.keyboard('{Escape}');
  expect(document.activeElement).toBe(text);
  await userEvent.click(theme);
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  expect(panels.shown).toBeNull();
  // The body outlives the test, and clearing its children would not remove this listener.
  document.body.removeEventListener('keydown', heard);
});

test('a theme that was forced from outside stays marked; only another language asks', async () => {
  await userEvent.click(buttons[0]!);
  // setAppearance does nothing here, so the theme in force stays dark and the mark must stay on
  // "Escuro" although light was pressed.
  await userEvent.click(panel().querySelector('[data-value=light]')!);
  await vi.waitFor(() => expect(panel().querySelector('.chosen')!.textContent).toBe('Escuro'));
  // "en" is already the language, so choosing it must ask for nothing; "es" accounts for the
  // single call.
  for (const language of ['en', 'es']) {
    await userEvent.click(buttons[1]!);
    await userEvent.click(panel().querySelector(`[data-value=${language}]`)!);
  }
  expect(chooseLanguage.mock.calls).toEqual([['es']]);
});
