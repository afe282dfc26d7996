import { expect, test, vi } from 'vitest';
import { DEFAULTS, merge } from '../../shared/settings.ts';
import { UnsavedWork } from '../base/unsaved-work.ts';
import { chooseLanguage } from './language.ts';
import { Preferences } from './preferences.ts';

const cases: [what: string, press: string, settled: boolean, stored: boolean, done: string[]][] = [
  ['reopens the window once the language is stored', 'confirm', true, true, ['settle', 'store', 'reload']],
  ['stays when the person takes it back', 'cancel', true, true, []],
  ['stays, and stores nothing, while edits are unsaved', 'confirm', false, true, ['settle']],
  ['stays when the language could not be stored', 'confirm', true, false, ['settle', 'store', 'told']],
];

for (const [what, press, settled, stored, expected] of cases) {
  test(`choosing another language ${what}`, async () => {
    const done: string[] = [];
    const bridge = {
      setSettings: async (patch: unknown) => {
        done.push('store');
        // The rejection must end inside the preferences, which tell of it: were it passed on,
        // awaiting the choice below would fail the test.
        if (!stored) throw new Error('disco cheio');
        return merge(DEFAULTS, patch);
      },
      reload: async () => void done.push('reload'),
    };
    Object.assign(window, { kestNative: bridge });
    const unsaved = new UnsavedWork();
    unsaved.add({
      settle: async () => {
        done.push('settle');
        return settled;
      },
    });
    const choosing = chooseLanguage('es', new Preferences(() => void done.push('told')), unsaved);
    // The sheet may not be there yet, so the click throws on a missing button and is tried again
    // until it lands. Awaiting the choice first would hang, as it waits for this click.
    await vi.waitFor(() => document.querySelector<HTMLElement>(`[data-sheet=language] [name=${press}]`)!.click());
    await choosing;
    expect(done).toEqual(expected);
  });
}
