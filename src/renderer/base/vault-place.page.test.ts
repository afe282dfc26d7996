/*
 * Checks that a text keeps its vault wording while the engine reports a keyring and loses it once
 * a later reply reports none, which then holds for new elements without waiting.
 */
import { expect, test, vi } from 'vitest';
import { orSealed } from './vault-place.ts';

test('a text promises the system vault only where there is one', async () => {
  // The first request is answered with a keyring, later ones without.
  const request = vi.fn(async () => ({ ok: { keyring: request.mock.calls.length === 1, prompt: 'window' } }));
  Object.assign(window, { kestNative: { request } });
  const told = () => orSealed(Object.assign(document.createElement('p'), { textContent: 'in the vault' }), 'encrypted');
  const there = told();
  await vi.waitFor(() => expect(request.mock.results).toHaveLength(1));
  await request.mock.results[0]!.value;
  const missing = told();
  await vi.waitFor(() => expect(missing.textContent).toBe('encrypted'));
  expect(there.textContent).toBe('in the vault');
  expect(told().textContent).toBe('encrypted'); // at once, from now on
});
