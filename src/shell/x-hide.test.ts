/*
 * Hides a window on an X server and brings it back, over two connections: one runs hideWindows,
 * the other makes the windows, acts for the desktop and reads back what came of it. Two windows
 * differ only in their process id, so the second shows that those of other processes stay. Where
 * hasXServer is false, the suite is skipped.
 */
import assert from 'node:assert/strict';
import { afterAll, beforeAll, describe, test, vi } from 'vitest';
import { hasXServer, startXServer, type XServer } from '../../test/x-server.ts';
import { words, XDisplay } from './x-display.ts';
import { hideWindows } from './x-hide.ts';

const BROWSER = 4711;

describe.skipIf(!hasXServer)('a window on an X11 desktop', () => {
  let server: XServer;
  let ours: XDisplay;
  /** Plays the browser and the desktop. */
  let other: XDisplay;

  beforeAll(async () => {
    server = await startXServer();
    process.env.DISPLAY = server.display;
    [ours, other] = [await XDisplay.connect(), await XDisplay.connect()];
  });
  // The server is undefined when it could not start.
  afterAll(() => server?.stop());

  test('leaves it, knows that nobody sees it, and comes back as it was', async () => {
    const { client, root } = other;
    const [list, pid, state, hidden, wide] = await Promise.all(
      ['_NET_CLIENT_LIST', '_NET_WM_PID', '_NET_WM_STATE', '_NET_WM_STATE_HIDDEN', '_NET_WM_STATE_MAXIMIZED_HORZ'].map(
        (name) => other.atom(name),
      ),
    );
    const [window, stranger] = [BROWSER, 1].map((process) => {
      const id = client.AllocID();
      client.CreateWindow(id, root, 0, 0, 10, 10);
      client.ChangeProperty(0, id, pid!, 6, 32, words([process]));
      client.ChangeProperty(0, id, state!, 4, 32, words([wide!]));
      client.MapWindow(id);
      return id;
    });
    client.ChangeProperty(0, root, list!, 33, 32, words([window!, stranger!]));
    const asked = client as unknown as {
      GetWindowAttributes(id: number, reply: (error: unknown, value: { mapState: number }) => void): void;
    };
    // Gives whether the window is mapped, and the first atom of its state, or false when the
    // property is empty.
    const look = async (id: number) => {
      const { mapState } = await other.ask<{ mapState: number }>((reply) => asked.GetWindowAttributes(id, reply));
      const { data } = await other.property(id, state!);
      return [mapState > 0, data.length > 0 && data.readUInt32LE()];
    };
    // These answers also mean that the server has handled the requests before them, so the other
    // connection finds the list and the properties.
    assert.deepEqual(await look(window!), [true, wide]);

    const back = await hideWindows(ours, BROWSER);
    client.DeleteProperty(window!, state!); // as desktops do with a window that has left
    // The mark comes back only after hideWindows has heard of the deletion, hence the repeated
    // look.
    await vi.waitFor(async () => assert.deepEqual(await look(window!), [false, hidden]));
    assert.deepEqual(await look(stranger!), [true, wide]);
    back();
    await vi.waitFor(async () => assert.deepEqual(await look(window!), [true, wide]));
  });
});
