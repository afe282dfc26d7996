// Takes the desktop's title bar off this program's windows, whose pages draw their own, and gives them their colour before
// the first picture comes.
import { PROPERTY_CHANGE, SUBSTRUCTURE_NOTIFY, words, type XDisplay } from './x-display.ts';

/** Flags, functions, decorations, input mode, status: the flag says that only the decorations count, and there are none. */
const BARE = words([2, 0, 0, 0, 0]);

/** `browser`: the id of the process whose windows they are, also those that it opens later. */
export async function dressWindows(display: XDisplay, browser: number, background: number): Promise<void> {
  const { client, root } = display;
  const [process, hints] = await Promise.all([display.atom('_NET_WM_PID'), display.atom('_MOTIF_WM_HINTS')]);
  const ours = new Set<number>();

  const strip = async (window: number): Promise<void> => {
    const { data } = await display.property(window, hints);
    if (!data.equals(BARE)) client.ChangeProperty(0, window, hints, hints, 32, BARE);
  };
  const look = async (window: number): Promise<void> => {
    const { data } = await display.property(window, process);
    if (ours.has(window) || data.length !== 4 || data.readUInt32LE() !== browser) return;
    ours.add(window);
    client.ChangeWindowAttributes(window, { eventMask: PROPERTY_CHANGE, backgroundPixel: background });
    await strip(window);
  };
  const unless = (gone: Promise<void>): void => void gone.catch(() => {}); // many windows live only a moment

  display.events.on(({ name, wid, atom }) => {
    if (name === 'CreateNotify' || name === 'MapNotify' || name === 'ReparentNotify') unless(look(wid));
    else if (name === 'DestroyNotify') ours.delete(wid);
    // The browser asks for its bar again when the window is shown, and when it leaves full screen.
    else if (name === 'PropertyNotify' && atom === hints && ours.has(wid)) unless(strip(wid));
  });
  client.ChangeWindowAttributes(root, { eventMask: SUBSTRUCTURE_NOTIFY });
}
