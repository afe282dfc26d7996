// Takes a browser's windows off the desktop, also out of its lists of open ones, and puts them back as they were. The
// browser has no command for it.
import { PROPERTY_CHANGE, SUBSTRUCTURE_NOTIFY, SUBSTRUCTURE_REDIRECT, words, type XDisplay } from './x-display.ts';

const UNMAP_NOTIFY = 18;
const ATOM = 4;

const numbers = (data: Buffer): number[] =>
  Array.from({ length: data.length / 4 }, (_, at) => data.readUInt32LE(at * 4));

/** What the desktop hears when a window is to leave it, also a minimised one. */
function withdrawal(root: number, window: number): Buffer {
  const event = Buffer.alloc(32);
  event.writeUInt8(UNMAP_NOTIFY, 0);
  event.writeUInt32LE(root, 4);
  event.writeUInt32LE(window, 8);
  return event;
}

/** `browser`: the id of the process whose windows they are. Answers the way back. */
export async function hideWindows(display: XDisplay, browser: number): Promise<() => void> {
  const { client, root } = display;
  const names = ['_NET_CLIENT_LIST', '_NET_WM_PID', '_NET_WM_STATE', '_NET_WM_STATE_HIDDEN'];
  const [list, process, state, hidden] = (await Promise.all(names.map((name) => display.atom(name)))) as [
    ...[number, number, number, number],
  ];
  const read = async (window: number, name: number): Promise<number[]> =>
    numbers((await display.property(window, name)).data);
  const write = (window: number, states: readonly number[]): void =>
    client.ChangeProperty(0, window, state, ATOM, 32, words(states));

  const before = new Map<number, number[]>();
  for (const window of await read(root, list)) {
    if ((await read(window, process))[0] === browser) before.set(window, await read(window, state));
  }
  // By this the browser tells its pages that nobody sees them. The desktop clears it when the window has left.
  const mark = async (window: number): Promise<void> => {
    if ((await read(window, state))[0] !== hidden && before.has(window)) write(window, [hidden]);
  };
  const stop = display.events.on(({ name, wid, atom }) => {
    if (name === 'PropertyNotify' && atom === state && before.has(wid)) mark(wid).catch(() => {}); // it has gone
  });
  for (const window of before.keys()) {
    client.ChangeWindowAttributes(window, { eventMask: PROPERTY_CHANGE });
    client.UnmapWindow(window);
    client.SendEvent(root, false, SUBSTRUCTURE_NOTIFY | SUBSTRUCTURE_REDIRECT, withdrawal(root, window));
    await mark(window);
  }
  return () => {
    stop();
    const windows = [...before];
    before.clear();
    for (const [window, states] of windows) {
      write(
        window,
        states.filter((one) => one !== hidden),
      );
      client.MapWindow(window);
    }
  };
}
