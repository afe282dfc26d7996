import { spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, afterEach, expect, test } from 'vitest';
import { begin, endBegun, leaveCommand, spawnBrowser, takeBegun, type Command } from './ahead.ts';

const profile = mkdtempSync('/tmp/kest-ahead-');
const file = join(profile, 'kestrun-start');
afterEach(endBegun);
afterAll(() => rmSync(profile, { recursive: true }));

const command: Command = ['/bin/sleep', '60'];
const ended = spawnSync('/bin/true').pid;

/** What a program leaves that had this command and has ended since. */
function leave(): void {
  const browser = spawnBrowser(command);
  leaveCommand(profile, browser);
  browser.kill();
  writeFileSync(file, readFileSync(file, 'utf8').replace(String(process.pid), String(ended)));
}

test('a start begins with the last one’s browser, and only one start does', () => {
  leave();
  begin(profile, () => {});
  const begun = takeBegun(command);
  expect(begun?.spawnargs).toEqual(command);
  begun!.kill();
  begin(profile, () => {});
  expect(takeBegun(command)).toBeNull();
  expect(readdirSync(profile)).toEqual([]);
});

test('none begins while the program runs', () => {
  const browser = spawnBrowser(command);
  leaveCommand(profile, browser);
  browser.kill();
  begin(profile, () => {});
  expect(takeBegun(command)).toBeNull();
});

test('a window that is to open otherwise gets its own browser, and the begun one ends', async () => {
  leave();
  begin(profile, () => {});
  const { pid } = (globalThis as { kestBegun?: { pid: number } }).kestBegun!;
  expect(takeBegun(['/bin/sleep', '61'])).toBeNull();
  await expect.poll(() => spawnSync('kill', ['-0', String(pid)]).status).toBe(1);
});
