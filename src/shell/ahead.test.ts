import { spawn, spawnSync } from 'node:child_process';
import { copyFileSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, afterEach, expect, test } from 'vitest';
import { begin, endBegun, leaveCommand, othersEnded, spawnBrowser, takeBegun, type Command } from './ahead.ts';

const profile = mkdtempSync('/tmp/kest-ahead-');
const file = join(profile, 'kestrun-start');
afterEach(endBegun);
afterAll(() => rmSync(profile, { recursive: true }));

const command: Command = ['/bin/sleep', '60'];
const ended = spawnSync('/bin/true').pid;

/** What a program leaves that had this command and has ended since. */
function leave(last = command): void {
  const browser = spawnBrowser(last);
  leaveCommand(profile, browser);
  browser.kill();
  writeFileSync(file, readFileSync(file, 'utf8').replace(String(process.pid), String(ended)));
}

test('a start begins with the last one’s browser, and only one start does', async () => {
  leave();
  begin(profile, () => {});
  await othersEnded(profile); // its own is none of them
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

test('none begins in a copy of the folder, nor once the first copy opens its window', async () => {
  leave();
  const copy = join(profile, 'copy');
  mkdirSync(copy);
  copyFileSync(file, join(copy, 'kestrun-start'));
  begin(copy, () => {});
  expect(takeBegun(command)).toBeNull();
  await othersEnded(profile);
  begin(profile, () => {});
  expect(takeBegun(command)).toBeNull();
  rmSync(copy, { recursive: true });
});

test('a window that is to open otherwise gets its own browser, and the begun one ends, also behind a script', async () => {
  leave(['/bin/sh', '-c', 'sleep 60; true']);
  begin(profile, () => {});
  const { pid } = (globalThis as unknown as { kestBegun: { browser: { pid: number } } }).kestBegun.browser;
  const running = () => spawnSync('pgrep', ['-c', '-g', String(pid)], { encoding: 'utf8' }).stdout;
  await expect.poll(running).toBe('2\n');
  expect(takeBegun(command)).toBeNull();
  await expect.poll(running).toBe('0\n');
});

test('the first copy waits until a start that was faster with its browser has ended it', async () => {
  const other = spawn('/bin/sleep', ['60']);
  const mark = `${file}.${other.pid}`;
  writeFileSync(mark, '');
  writeFileSync(`${file}.${ended}`, ''); // of one that was killed
  let isFree = false;
  const free = othersEnded(profile).then(() => (isFree = true));
  await pause(50);
  expect(isFree).toBe(false);
  other.kill();
  await free;
  expect(readdirSync(profile).filter((name) => name.includes('.'))).toEqual([]);
});
