/*
 * Checks that `endingWith` strips the `API Error: ` prefix for a failure only, and keeps `message`
 * whole either way.
 */
import { expect, test } from 'vitest';
import { endingWith } from './signs.ts';

test.each([
  ['Parou: erro da API', 'API Error: 529 Overloaded.', '529 Overloaded.'],
  ['Terminou', 'API Error: it comes from `menu.ts`.', 'API Error: it comes from menu.ts.'],
])('an alert says once that a service failed (%s)', (reason, said, text) =>
  expect(endingWith(reason, said)).toEqual({ reason, text, message: said }),
);
