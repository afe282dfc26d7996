/*
 * Checks that the notice sends exactly one answer to the native side for each way of leaving it,
 * even when it is asked for twice.
 */
import { expect, test, vi } from 'vitest';
import { showCloseNotice } from './close-notice.ts';

const answers: [what: string, press: string, answer: string][] = [
  ['understood', '[name=confirm]', 'hide'],
  ['closed', '.sheet-close', 'hide'],
  ['answered with a quit', '[name=quit]', 'quit'],
];

for (const [what, press, answer] of answers) {
  test(`the notice about the closed window, ${what}`, async () => {
    const closeNoticeAnswer = vi.fn();
    Object.assign(window, { kestNative: { closeNoticeAnswer } });
    const shown = showCloseNotice('Kestrun');
    // Returns at once, since a sheet of that name is already open. A second sheet could bring a
    // second answer, which the exact list of calls below would catch.
    void showCloseNotice('Kestrun'); // the person clicks the close button again
    document.querySelector<HTMLElement>(`[data-sheet=close-notice] ${press}`)!.click();
    await shown;
    expect(closeNoticeAnswer.mock.calls).toEqual([[answer]]);
  });
}
