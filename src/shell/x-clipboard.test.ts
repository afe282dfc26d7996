/*
 * Lets two clipboards, each with its own connection, copy and read on one test server, so that
 * content really passes between owners. The tests share both clipboards, and each copies anew
 * before it reads. Without an X server the group is skipped.
 */
import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { hasXServer, startXServer, type XServer } from '../../test/x-server.ts';
import { XClipboard } from './x-clipboard.ts';
import { XDisplay } from './x-display.ts';

const has = (program: string): boolean => spawnSync('sh', ['-c', `command -v ${program}`]).status === 0;

describe.skipIf(!hasXServer)('two programs on an X11 desktop', () => {
  let server: XServer;
  let ours: XClipboard;
  let other: XClipboard;

  beforeAll(async () => {
    server = await startXServer();
    // The x11 package finds its server through this variable, so it is set before either connects.
    process.env.DISPLAY = server.display;
    [ours, other] = [new XClipboard(await XDisplay.connect()), new XClipboard(await XDisplay.connect())];
  });
  afterAll(() => server?.stop());

  test('one copy offers several formats', async () => {
    await ours.write({ 'text/plain': 'olá', 'text/uri-list': 'file:///a\r\n' });
    // `ours` answers from its own map, while `other` has to ask through the server.
    for (const reader of [ours, other]) assert.equal(await reader.readText(), 'olá');
    assert.equal(String(await other.read('text/uri-list')), 'file:///a\r\n');
    assert.equal(await other.read('image/png'), null);
  });

  test('who copied last owns the clipboard', async () => {
    await ours.write({ 'text/plain': 'first' });
    await other.write({ 'text/plain': 'second' });
    assert.equal(await ours.readText(), 'second');
    await other.clear();
    // Clearing keeps the ownership but offers nothing, so no text format matches and the text is
    // empty.
    assert.equal(await ours.readText(), '');
  });

  // xclip hands its content out under any name
  test.skipIf(!has('xclip'))('what xclip copied is read only as what it is', async () => {
    const cases: [format: string, input: string, text: string, picture: string | undefined][] = [
      ['image/png', '\x89PNG', '', '\x89PNG'],
      ['UTF8_STRING', 'olá', 'olá', undefined],
      ['STRING', 'a', 'a', undefined], // how old programs copy
    ];
    for (const [format, input, text, picture] of cases) {
      const options = ['-selection', 'clipboard', '-t', format];
      spawnSync('xclip', options, { input, stdio: ['pipe', 'ignore', 'ignore'] });
      // it returns before the clipboard is its own
      const read = async () => [await ours.readText(), (await ours.read('image/png'))?.toString()];
      await expect.poll(read).toEqual([text, picture]);
    }
  });

  test('a picture larger than one request arrives whole', async () => {
    // In pieces of 131072 bytes this makes 22 full ones, one of 116417 and the empty one that ends
    // it. The pattern of three bytes does not divide a piece evenly, so swapped neighbours would
    // show.
    const picture = Buffer.alloc(3_000_001, 'abc');
    await ours.write({ 'image/png': picture });
    assert.equal(Buffer.compare((await other.read('image/png'))!, picture), 0);
  });
});
