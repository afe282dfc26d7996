// What the desktop must know of this program's windows: their pages draw the title bar themselves, the first window has a
// smallest size, and those that it opens have a fixed one. They also get their colour before the first picture comes.
import { PROPERTY_CHANGE, SUBSTRUCTURE_NOTIFY, words, type XDisplay } from './x-display.ts';

/** Flags, functions, decorations, input mode, status: the flag says that only the decorations count, and there are none. */
const BARE = words([2, 0, 0, 0, 0]);

// These atoms are the same on every server.
const SIZE_HINTS = { name: 40, type: 41, words: 18 };
const WINDOW_CLASS = 67;
/** Than any screen. */
const LARGER = 16_384;
/** Where a pixel tells how opaque it is. */
const OPAQUE = 0xff000000;
/** With a window manager a window lies in so many others. */
const FRAMES = 2;
const SMALLEST = 1 << 4;
const LARGEST = 1 << 5;

export interface WindowSize {
  readonly width: number;
  readonly height: number;
}

export interface Dress {
  /** Of the pages: the browser names their windows after it, and no others. */
  readonly host: string;
  background(): number;
  readonly smallest: WindowSize;
  /** The fixed size of the window that a page has opened last; null when it has none. */
  popup(): WindowSize | null;
  /** Pixels of the screen for each of these sizes. */
  scale(): Promise<number>;
  /** The first window's page has drawn itself. */
  painted(): Promise<unknown>;
}

/** A window's own hints with these limits; both are the same for a window of fixed size. */
export function limited(hints: Buffer, smallest: WindowSize, largest: WindowSize | null): Buffer {
  const limits = Buffer.alloc(SIZE_HINTS.words * 4);
  hints.copy(limits);
  limits.writeUInt32LE((limits.readUInt32LE() & ~LARGEST) | SMALLEST | (largest ? LARGEST : 0));
  [smallest, ...(largest ? [largest] : [])].forEach(({ width, height }, index) => {
    limits.writeUInt32LE(width, 20 + 8 * index);
    limits.writeUInt32LE(height, 24 + 8 * index);
  });
  return limits;
}

/** `browser`: the id of the process whose windows they are, also those that it opens later. */
export async function dressWindows(display: XDisplay, browser: number, dress: Dress): Promise<void> {
  const { client, root } = display;
  const [process, hints] = await Promise.all([display.atom('_NET_WM_PID'), display.atom('_MOTIF_WM_HINTS')]);
  const ours = new Set<number>();
  /** Not the browser's menus and tools. */
  const pages: number[] = [];
  /** Of all but the first. */
  const sizes = new Map<number, WindowSize | null>();

  const limit = async (window: number): Promise<void> => {
    if (!pages.includes(window)) {
      if (!String((await display.property(window, WINDOW_CLASS)).data).startsWith(dress.host)) return;
      if (!pages.includes(window) && pages.push(window) === 1) void cover(window);
    }
    const scale = await dress.scale(); // by now the browser has told which page opened it
    const isFirst = window === pages[0];
    if (!isFirst && !sizes.has(window)) sizes.set(window, dress.popup());
    const size = isFirst ? dress.smallest : sizes.get(window);
    if (!size) return;
    const smallest = { width: Math.round(size.width * scale), height: Math.round(size.height * scale) };
    const { data } = await display.property(window, SIZE_HINTS.name);
    const wanted = limited(data, smallest, isFirst ? null : smallest);
    if (!data.equals(wanted)) client.ChangeProperty(0, window, SIZE_HINTS.name, SIZE_HINTS.type, 32, wanted);
  };

  /** Before the page the browser shows a blank one in the desktop's colours, often white: it stays behind this. */
  const cover = async (window: number): Promise<void> => {
    const id = client.AllocID();
    client.CreateWindow(id, window, 0, 0, LARGER, LARGER, 0, 0, 0, 0, { backgroundPixel: OPAQUE + dress.background() });
    client.MapWindow(id);
    await dress.painted().catch(() => {});
    client.DestroyWindow(id);
  };
  const strip = async (window: number): Promise<void> => {
    const { data } = await display.property(window, hints);
    if (!data.equals(BARE)) client.ChangeProperty(0, window, hints, hints, 32, BARE);
  };
  const look = async (window: number): Promise<void> => {
    const { data } = await display.property(window, process);
    if (ours.has(window) || data.length !== 4 || data.readUInt32LE() !== browser) return;
    ours.add(window);
    client.ChangeWindowAttributes(window, { eventMask: PROPERTY_CHANGE, backgroundPixel: dress.background() });
    await strip(window);
    await limit(window);
  };
  const unless = (gone: Promise<void>): void => void gone.catch(() => {}); // many windows live only a moment

  display.events.on(({ name, wid, atom }) => {
    if (name === 'CreateNotify' || name === 'MapNotify' || name === 'ReparentNotify') unless(look(wid));
    else if (name === 'DestroyNotify') {
      ours.delete(wid);
      sizes.delete(wid);
      if (pages.includes(wid)) pages.splice(pages.indexOf(wid), 1);
    }
    // The browser asks for its bar again when the window is shown, and when it leaves full screen.
    else if (name === 'PropertyNotify' && atom === hints && ours.has(wid)) unless(strip(wid));
    else if (name === 'PropertyNotify' && (atom === SIZE_HINTS.name || atom === WINDOW_CLASS) && ours.has(wid))
      unless(limit(wid));
  });
  client.ChangeWindowAttributes(root, { eventMask: SUBSTRUCTURE_NOTIFY });
  for (const window of await windowsIn(display, root, FRAMES)) unless(look(window)); // the browser may have been faster
}

async function windowsIn(display: XDisplay, parent: number, depth: number): Promise<number[]> {
  const { children } = await display.ask<{ children: number[] }>((reply) => display.client.QueryTree(parent, reply));
  const below = depth > 0 ? children.map((window) => windowsIn(display, window, depth - 1).catch(() => [])) : [];
  return [...children, ...(await Promise.all(below)).flat()];
}
