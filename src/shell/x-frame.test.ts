/*
 * Opens windows over one connection the way a browser would, while `dressWindows` works over the
 * other, then reads their properties back from the server. As the two run independently, most
 * checks repeat until the expected values appear. Without an X server the group is skipped.
 */
import assert from 'node:assert/strict';
import { afterAll, beforeAll, describe, test, vi } from 'vitest';
import { hasXServer, startXServer, type XServer } from '../../test/x-server.ts';
import { words, XDisplay } from './x-display.ts';
import { dressWindows } from './x-frame.ts';

const BROWSER = 4711;
const [WINDOW_CLASS, SIZE_HINTS, STRING] = [67, 40, 31];
const smallest = { width: 720, height: 480 };

describe.skipIf(!hasXServer)('windows on an X11 desktop', () => {
  let server: XServer;
  let ours: XDisplay;
  /** Plays the browser. */
  let other: XDisplay;

  beforeAll(async () => {
    server = await startXServer();
    process.env.DISPLAY = server.display;
    [ours, other] = [await XDisplay.connect(), await XDisplay.connect()];
  });
  afterAll(() => server?.stop());

  test('have no bar and their own sizes, also one that was there first, and one that gets its name late', async () => {
    const { client, root } = other;
    const [pid, bar] = await Promise.all(['_NET_WM_PID', '_MOTIF_WM_HINTS'].map((name) => other.atom(name)));
    const open = () => {
      const id = client.AllocID();
      client.CreateWindow(id, root, 0, 0, 100, 100);
      client.ChangeProperty(0, id, pid!, 6, 32, words([BROWSER]));
      client.MapWindow(id);
      return id;
    };
    const name = (id: number) =>
      client.ChangeProperty(0, id, WINDOW_CLASS!, STRING!, 8, Buffer.from('app.test\0Test\0'));
    // Words 5 to 8 of the size hints are the smallest width and height, then the largest. A window
    // without hints gives an empty list.
    const look = async (id: number) => {
      const [hints, sizes] = await Promise.all([other.property(id, bar!), other.property(id, SIZE_HINTS!)]);
      const numbers = Array.from({ length: sizes.data.length >> 2 }, (_, at) => sizes.data.readUInt32LE(at * 4));
      return [hints.data.toString('hex'), numbers.slice(5, 9)];
    };
    // The 2 says that only the decorations field counts, and that field, the third, is 0: no bar
    // and no border.
    const bare = words([2, 0, 0, 0, 0]).toString('hex');

    const first = open();
    name(first);
    await look(first); // the server has it
    const painted = () => Promise.resolve();
    // `popup` reads this variable at each call, so assigning it later changes what the next call
    // answers.
    let size = { width: 820, height: 620 };
    await dressWindows(ours, BROWSER, {
      host: 'app.test',
      background: () => 0,
      smallest,
      popup: () => size,
      scale: async () => 1,
      painted,
    });
    await vi.waitFor(async () => assert.deepEqual(await look(first), [bare, [720, 480, 0, 0]]));

    const popup = open();
    // Still without a name, the window loses its bar at once, but gets no sizes yet.
    await vi.waitFor(async () => assert.deepEqual(await look(popup), [bare, []]));
    name(popup);
    await vi.waitFor(async () => assert.deepEqual(await look(popup), [bare, [820, 620, 820, 620]]));

    // `small` gets its first name after this change and takes 440 by 56. `popup` is named again
    // too, but must keep the 820 by 620 of its first naming.
    size = { width: 440, height: 56 };
    const small = open();
    for (const id of [small, popup]) name(id); // a page may change it at any time
    await vi.waitFor(async () => assert.deepEqual(await look(small), [bare, [440, 56, 440, 56]]));
    assert.deepEqual(await look(popup), [bare, [820, 620, 820, 620]]);
  });
});
