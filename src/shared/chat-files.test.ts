/*
 * The text after the last dot decides, in either letter case; no dot, no type.
 */
import { expect, test } from 'vitest';
import { chatImageType } from './chat-files.ts';

test.each([
  ['Foto.JPG', 'image/jpeg'],
  ['a.tar.png', 'image/png'],
  ['a.svg', undefined],
  ['png', undefined],
])('%s is %s', (name, type) => expect(chatImageType(name)).toBe(type));
