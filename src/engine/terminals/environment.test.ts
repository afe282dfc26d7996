import { expect, test } from 'vitest';
import { terminalEnvironment } from './environment.ts';

test.each([
  ['/usr/bin', '/usr/bin:/home/ana/.local/bin'],
  ['/home/ana/.local/bin:/usr/bin', '/home/ana/.local/bin:/usr/bin'],
])('with the path %s, what an installer has just put there is found', (before, after) => {
  expect(terminalEnvironment({ HOME: '/home/ana', PATH: before }).PATH).toBe(after);
});

test('a terminal of the AppImage does not pass for the AppImage', () => {
  const env = terminalEnvironment({
    HOME: '/home/ana',
    APPIMAGE: '/home/ana/Kestrun.AppImage',
    APPDIR: '/home/ana/app',
  });
  expect(Object.keys(env).filter((name) => name.startsWith('APP'))).toEqual([]);
});
