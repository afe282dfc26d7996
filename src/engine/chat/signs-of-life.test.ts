import { afterEach, assert, beforeEach, test, vi } from 'vitest';
import { PageState } from './page-state.ts';
import { SignsOfLife } from './signs-of-life.ts';

/** A page takes an agent for silent after so long. */
const SILENCE_MS = 60_000;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  ['that thinks without a word gives signs of life', true, true],
  ['that answers nothing falls silent', false, false],
])('an agent %s', async (_, answers, lives) => {
  const page = new PageState(
    (text) => text,
    () => {},
  );
  let heard = 0;
  page.show(() => (heard = performance.now()));
  const life: SignsOfLife = new SignsOfLife(page, () => {
    if (answers) life.heard();
    return Promise.reject(new Error('it does not know this question'));
  });
  page.report({ busy: true });
  await vi.advanceTimersByTimeAsync(5 * SILENCE_MS);
  assert.equal(performance.now() - heard < SILENCE_MS, lives);
  life.stop();
});
