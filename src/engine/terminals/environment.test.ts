import { expect, test } from 'vitest';
import { terminalEnvironment } from './environment.ts';

test.each([
  ['/usr/bin', '/usr/bin:/home/ana/.local/bin'],
  ['/home/ana/.local/bin:/usr/bin', '/home/ana/.local/bin:/usr/bin'],
])('with the path %s, what an installer has just put there is found', (before, after) => {
  expect(terminalEnvironment({ HOME: '/home/ana', PATH: before }).PATH).toBe(after);
});
