// A picture above all other windows, in the lower right corner of the screen that the person works on. It never takes the
// keyboard, and presses go through it.
import {
  createDrawing,
  createPixels,
  createWindow,
  deleteDrawing,
  deletePixels,
  draw,
  drawInto,
  frontWindow,
  readScreen,
  screenOf,
  showWindow,
  sizesOfThread,
  write,
} from './functions.ts';

/** Above all, not in the taskbar, never active, seen as it is drawn and not felt. */
const LOOK = 0x8 | 0x80 | 0x8000000 | 0x80000 | 0x20;
const BARE = 0x80000000;
const [HIDDEN, SHOWN] = [0, 4] as const;
const NEAREST = 2;
const OPAQUE = 4;
/** Windows would else blow the picture up on screens with small pixels. */
const REAL_PIXELS = -4;
/** From the edges, for a picture of the usual size. */
const GAP = 24;
const USUAL_HEIGHT = 56;

const pair = (x: number, y: number): Buffer => {
  const bytes = Buffer.alloc(8);
  bytes.writeInt32LE(x, 0);
  bytes.writeInt32LE(y, 4);
  return bytes;
};

/** As the system lays it out: BITMAPINFOHEADER. The first row is at the top. */
function head(width: number, height: number): Buffer {
  const bytes = Buffer.alloc(40);
  bytes.writeUInt32LE(bytes.length, 0);
  bytes.writeInt32LE(width, 4);
  bytes.writeInt32LE(-height, 8);
  bytes.writeUInt16LE(1, 12);
  bytes.writeUInt16LE(32, 14);
  return bytes;
}

export class PictureWindow {
  private window = 0;

  /** `pixels`: blue, green, red and a byte that does not count. */
  show(pixels: Uint8Array, width: number, height: number): void {
    const before = sizesOfThread(REAL_PIXELS);
    this.window ||= createWindow(LOOK, 'STATIC', '', BARE, 0, 0, 0, 0, 0, 0, 0, 0);
    const drawing = createDrawing(0);
    const place = Buffer.alloc(8);
    const picture = createPixels(drawing, head(width, height), 0, place, 0, 0);
    write(Number(place.readBigInt64LE()), pixels);
    const old = drawInto(drawing, picture);
    draw(this.window, 0, this.corner(width, height), pair(width, height), drawing, pair(0, 0), 0, null, OPAQUE);
    drawInto(drawing, old);
    deletePixels(picture);
    deleteDrawing(drawing);
    showWindow(this.window, SHOWN);
    sizesOfThread(before);
  }

  hide(): void {
    if (this.window) showWindow(this.window, HIDDEN);
  }

  private corner(width: number, height: number): Buffer {
    const screen = Buffer.alloc(40);
    screen.writeUInt32LE(screen.length);
    readScreen(screenOf(frontWindow(), NEAREST), screen);
    const gap = Math.round((GAP * height) / USUAL_HEIGHT);
    return pair(screen.readInt32LE(28) - width - gap, screen.readInt32LE(32) - height - gap);
  }
}
