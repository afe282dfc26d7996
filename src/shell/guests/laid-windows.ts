// On an X11 desktop a page's own window lies inside the app's window, over its card, so nothing has to be sent or drawn a
// second time. It only shows: mouse and keyboard go through it to the app's page, and from there to the guest as ever.
import { setTimeout as pause } from 'node:timers/promises';
import type { Disposer } from '../../shared/disposers.ts';
import type { Frame, Size } from '../../shared/frame.ts';
import { STRUCTURE_NOTIFY, SUBSTRUCTURE_NOTIFY, type XDisplay, type XShape } from '../x-display.ts';

/** The browsers also have windows that never show. */
const HELPER = 10;
/** A new window has its process's number before it shows, but not at once. */
const WRITTEN_MS = 2000;
const MAP_MS = 200;
const TRIES = 200;
const LINE = 500;
const STEP_MS = 10;

/** The app's window, into which the guests' windows go. */
export interface GuestScreen {
  readonly display: XDisplay;
  readonly shape: XShape;
  readonly window: number;
  /** Of the window until its page has painted, as 0xRRGGBB. */
  readonly background: number;
}

/** `app`: the process of the app's own browser. */
export async function guestScreen(display: XDisplay, app: number, background: number): Promise<GuestScreen> {
  const [shape, window] = await Promise.all([display.shape(), windowOf(display, app)]);
  return { display, shape, window, background };
}

/** Whatever shows stays until the window below or above has been painted. */
const NO_BACKGROUND = { backgroundPixmap: 0 } as const;

export class LaidWindows {
  private readonly screen: GuestScreen;
  private readonly guests: number;
  /** Nobody has asked for them yet. */
  private readonly free = new Map<number, LaidWindow>();
  private readonly small = new Set<number>();
  /** The browser has gone. */
  readonly stop: Disposer;

  /** Lays every window that the guests' browser opens from now on into the app's window. `guests` is its process. */
  constructor(screen: GuestScreen, guests: number) {
    this.screen = screen;
    this.guests = guests;
    const { display } = screen;
    this.stop = display.events.on(({ name, wid }) => {
      if (name === 'CreateNotify')
        this.take(wid).catch(() => {}); // many live only a moment
      else if (name === 'DestroyNotify') [this.free, this.small].forEach((known) => known.delete(wid));
      else if (this.small.has(wid)) this.lay(wid).catch(() => {});
    });
    display.client.ChangeWindowAttributes(display.root, { eventMask: SUBSTRUCTURE_NOTIFY });
  }

  /** The window that the browser has just given this width: it does not tell the number that the desktop knows it by. */
  async find(width: number): Promise<LaidWindow | null> {
    for (const [id, window] of this.free) {
      if ((await sizeOf(this.screen.display, id).catch(() => null))?.width !== width) continue;
      this.free.delete(id);
      return window;
    }
    return null;
  }

  /** Before the window manager hears of it: the window never shows by itself, and takes no keyboard. */
  private async take(id: number): Promise<void> {
    const { guests, screen } = this;
    const { display } = screen;
    let process = await processOf(display, id);
    for (const end = Date.now() + WRITTEN_MS; !process && Date.now() < end; await pause(1)) {
      process = await processOf(display, id);
    }
    if (process !== guests) return;
    display.client.ChangeWindowAttributes(id, { overrideRedirect: 1 });
    this.small.add(id);
    await this.lay(id);
  }

  /** Some get their size only before they show, and some never do. */
  private async lay(id: number): Promise<void> {
    if ((await sizeOf(this.screen.display, id)).width <= HELPER || !this.small.delete(id)) return;
    this.free.set(id, new LaidWindow(this.screen, id));
  }
}

/** A guest's window behind an opening in the app's window. The opening is ours: the browser changes the outline of its own. */
export class LaidWindow {
  private readonly screen: GuestScreen;
  private readonly id: number;
  private readonly opening: number;
  private fitted = '';
  /** Whoever shows by it now. */
  front: object | null = null;

  constructor(screen: GuestScreen, id: number) {
    const { display, window } = screen;
    const { client } = display;
    this.screen = screen;
    this.id = id;
    this.opening = client.AllocID();
    client.ChangeWindowAttributes(id, { ...NO_BACKGROUND, overrideRedirect: 1, eventMask: STRUCTURE_NOTIFY });
    client.CreateWindow(this.opening, window, this.corner, 0, 1, 1);
    this.cut('Set', 'Input', []); // the mouse goes through it
    client.ReparentWindow(id, this.opening, 0, 0);
    client.MapWindow(this.opening);
    // The browser stands still until its window is mapped. A window manager that was asked to do it, and then finds the
    // window taken, never does.
    setTimeout(() => client.MapWindow(id), MAP_MS);
    const stop = display.events.on(({ name, wid }) => {
      if (name !== 'DestroyNotify' || wid !== id) return;
      stop();
      client.DestroyWindow(this.opening);
    });
  }

  /** Along the upper edge, each has a place of its own, so that none is covered. */
  private get corner(): number {
    return this.id % LINE;
  }

  // All measures are pixels of the screen.

  /** `bars`: what the browser draws around the page, which is not the same for each. */
  fits(size: Size, bars: Size): boolean {
    return this.fitted === JSON.stringify([size, bars]);
  }

  /** Gives the page this size. */
  fit(size: Size, bars: Size): void {
    const side = bars.w / 2;
    this.fitted = JSON.stringify([size, bars]);
    this.screen.display.client.MoveResizeWindow(this.id, -side, side - bars.h, size.w + bars.w, size.h + bars.h);
  }

  /** `at`: in the app's window. `covers`: what the app shows over it, measured there too. */
  show(at: Frame, covers: readonly Frame[]): void {
    const [x, y, w, h] = [near(at.x), near(at.y), near(at.w), near(at.h)];
    this.change(() => {
      this.screen.display.client.MoveResizeWindow(this.opening, x, y, w, h);
      this.cut('Set', 'Bounding', [[0, 0, w, h]]);
      const holes = covers.map((cover) => [cover.x - x, cover.y - y, cover.w, cover.h].map(near));
      if (holes.length) this.cut('Subtract', 'Bounding', holes);
    });
  }

  /** The card shows pictures. One pixel stays, where nobody sees it: a window that is wholly out of view does not draw. */
  hide(): void {
    const { client } = this.screen.display;
    this.change(() => {
      this.cut('Set', 'Bounding', [[0, 0, 1, 1]]);
      client.MoveResizeWindow(this.opening, this.corner, 0, 1, 1);
      client.RaiseWindow(this.opening); // over the pages of other cards
    });
  }

  /** Nobody sees the card: its page stops drawing, and goes on when it shows again. */
  sleep(): void {
    this.change(() => this.cut('Set', 'Bounding', []));
  }

  /** The desktop paints what comes to light in the app's window, which would flash until the app itself has painted it. */
  private change(run: () => void): void {
    const { background: backgroundPixel, display, window } = this.screen;
    display.client.ChangeWindowAttributes(window, NO_BACKGROUND);
    run();
    display.client.ChangeWindowAttributes(window, { backgroundPixel });
  }

  private cut(how: 'Set' | 'Subtract', kind: 'Bounding' | 'Input', rectangles: readonly (readonly number[])[]): void {
    const { Kind, Op, Rectangles } = this.screen.shape;
    Rectangles(Op[how], Kind[kind], this.opening, 0, 0, rectangles);
  }
}

/** Measures of the desktop have 16 bits, and a card may be far away. */
const near = (value: number): number => Math.max(-16_000, Math.min(16_000, value));

const sizeOf = (display: XDisplay, window: number): Promise<{ width: number; height: number }> =>
  display.ask((reply) => display.client.GetGeometry(window, reply));

async function processOf(display: XDisplay, window: number): Promise<number> {
  const { data } = await display.property(window, await display.atom('_NET_WM_PID'));
  return data.length === 4 ? data.readUInt32LE() : 0;
}

/** The first window that the app's browser opened. With a window manager it lies in a frame of that. */
async function windowOf(display: XDisplay, app: number): Promise<number> {
  const find = async (parent: number, depth: number): Promise<number[]> => {
    const { children } = await display.ask<{ children: number[] }>((reply) => display.client.QueryTree(parent, reply));
    const found = children.map(async (window) => {
      const process = await processOf(display, window).catch(() => 0);
      if (process === app && (await sizeOf(display, window)).width > HELPER) return [window];
      return depth > 0 && process !== app ? find(window, depth - 1).catch(() => []) : [];
    });
    return (await Promise.all(found)).flat();
  };
  for (let tries = 0; tries < TRIES; tries++, await pause(STEP_MS)) {
    const found = await find(display.root, 2);
    if (found.length) return Math.min(...found); // numbers grow
  }
  throw new Error('the window of the app is not on this screen');
}
