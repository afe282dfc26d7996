/*
 * Checks `withKeys` on bare chords, a chord inside a sentence and text without one.
 */
import { expect, test } from 'vitest';
import { withKeys } from './keys.ts';

test.each([
  ['⇧⌘J', 'Ctrl⇧J'],
  ['entrega já (⌘↩ ao enviar)', 'entrega já (Ctrl↵ ao enviar)'],
  ['⌥⌘F', 'Ctrl\u2009Alt\u2009F'],
  ['sem atalho', 'sem atalho'],
])('%s reads %s', (written, shown) => expect(withKeys(written)).toBe(shown));
