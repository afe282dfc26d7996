/*
 * Starts a second, changed build while the first runs, confirms the sheet that appears, and checks
 * that the shell lives on under the new window.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WholeApp } from './whole-app.ts';

let app: WholeApp;
beforeAll(async () => {
  app = await WholeApp.start();
});
afterAll(() => app?.stop());

test('a newer build that is started while the program runs says so in the window, and takes over', async () => {
  const card = await app.terminal(await app.firstWorkspace('Loja'));
  await app.type(card, 'M=mesma');
  const main = join(app.folder, 'dist/main.cjs');
  // The mark is replaced by one of equal length, which makes this the other build.
  const build = readFileSync(join(app.folder, 'dist/.stamp'), 'utf8').slice(0, 16);
  writeFileSync(main, readFileSync(main, 'utf8').replaceAll(build, 'f'.repeat(16)));

  const { page } = app;
  // Not awaited yet: the sheet has to be confirmed first.
  const next = app.again();
  await page.locator('[data-sheet=new-build] [name=confirm]').click();
  await next;
  await app.until(`__kest.terminal('${card}')?.state === 'live'`);
  // The variable survives only in the same shell.
  await app.type(card, 'echo "[$M]"');
  await app.until(`__kest.terminal('${card}').lines.includes('[mesma]')`);
  expect(app.page).not.toBe(page);
});
