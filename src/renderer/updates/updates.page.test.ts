/*
 * Checks the path from the notes' HTML to the toast and its sheet, by pressing the pills as a
 * person would. The states are handed to `show` directly, so no updater runs.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { UpdateState } from '../../shared/updates.ts';
import { currentSheet } from '../ui/sheet.ts';
import { noteItems, parseReleaseNote } from './notes.ts';
import { UpdateToast } from './toast.ts';

/**
 * Holds the awkward cases: tags inside an item, an item that is blank without its tags, a line
 * break, an entity escaped twice, and a section with no items.
 */
const NOTES = `<meta name="kestrun-systems" content="linux"><h2>Português</h2><ul><li>Novo <b>menu</b></li><li> <i></i> </li></ul>
<h2>English</h2><ul><li>A new
  menu &amp;lt; &lt;old&gt;</li></ul><h2>Español</h2><ul></ul>`;

test('the notes are read as texts, each language its own', () => {
  // `&amp;lt;` ends as `&lt;` and not as `<`, because the ampersand is read last. The Spanish
  // section is dropped for having no items.
  expect(parseReleaseNote(NOTES)).toEqual([
    { heading: 'Português', items: ['Novo menu'] },
    { heading: 'English', items: ['A new menu &lt; <old>'] },
  ]);
  // Spanish therefore falls back to the first section, as does a language with no heading of its
  // own.
  expect(['en-GB', 'es', 'pt-BR'].map((language) => noteItems(NOTES, language)[0])).toEqual([
    'A new menu &lt; <old>',
    'Novo menu',
    'Novo menu',
  ]);
});

const install = vi.fn();
const writeClipboard = vi.fn();
let toast: UpdateToast;

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  Object.assign(window, { kestNative: { writeClipboard } });
  toast = new UpdateToast(document.getElementById('app')!, install);
});
afterEach(() => {
  // A sheet left open would still be the current one in the next test.
  currentSheet()?.close();
  vi.clearAllMocks();
});

const el = () => document.getElementById('update-toast')!;
const press = (name: string) => el().querySelector<HTMLElement>(`[data-action=${name}]`)!.click();
/**
 * `more` is spread last, so a test can override any of the defaults.
 */
const ready = (version: string, more: Partial<UpdateState> = {}) =>
  toast.show({ state: 'ready', version, onQuit: true, notes: NOTES, ...more } as UpdateState);

test('a version that was put off stays away until there is another one', () => {
  toast.show({ state: 'checking' });
  expect(el().hidden).toBe(true);
  ready('1.4.0');
  press('later');
  ready('1.4.0');
  expect(el().hidden).toBe(true);
  ready('1.4.1');
  expect(el().hidden).toBe(false);
  press('restart');
  expect(install).toHaveBeenCalledOnce();
});

test('the notes lead to the restart too', () => {
  ready('1.4.0');
  press('notes');
  expect(currentSheet()!.body.textContent).toContain('Novo menu');
  currentSheet()!.el.querySelector<HTMLElement>('[name=restart]')!.click();
  // One call shows that the sheet's button runs the same install as the pill, and that it closes
  // the sheet.
  expect([install.mock.calls.length, currentSheet()]).toEqual([1, undefined]);
});

test('without the administrator’s permission it offers the command', () => {
  ready('1.4.0', { failed: { kind: 'deb', command: "sudo apt install '/a.deb'" } } as Partial<UpdateState>);
  press('copy-command');
  expect(writeClipboard).toHaveBeenCalledWith("sudo apt install '/a.deb'");
  // Copying leaves the toast open, so the person can still try again.
  expect(el().hidden).toBe(false);
});
