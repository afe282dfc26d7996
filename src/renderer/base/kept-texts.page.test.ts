/// <reference types="@vitest/browser/providers/playwright" />
import { cdp } from '@vitest/browser/context';
import { expect, test } from 'vitest';
import { keepText, keptText } from './kept-texts.ts';

test('texts are kept again after the browser has closed their database, as it does when the disk is full', async () => {
  await keepText('w', 'antes');
  await cdp().send('Storage.clearDataForOrigin', { origin: location.origin, storageTypes: 'indexeddb' });
  await expect.poll(() => keepText('w', 'depois').then(() => keptText('w'))).toBe('depois');
});
