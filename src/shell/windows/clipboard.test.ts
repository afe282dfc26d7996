/*
 * Sends sample contents through `toSystem` and back through `fromSystem`, and turns small bitmaps,
 * built here byte by byte, into PNGs whose pixels sharp reads back. Bytes alone are converted; the
 * clipboard itself is not touched.
 */
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { fromSystem, toSystem } from './clipboard.ts';

const formats: [format: string, content: string][] = [
  ['text/plain', 'duas\nlinhas ✓'],
  ['text/uri-list', 'file:///C:/Users/Ana%20Maria/%C3%A1rea.txt\r\nfile://server/share/b.txt'],
  ['application/x-own', '{"clip":"a"}'],
];

test.each(formats)('%s comes back as it was written', async (format, content) => {
  const [own, bytes] = toSystem(format, content);
  expect(Buffer.from(await fromSystem(own, bytes)).toString()).toBe(content);
});

/** Two rows of two pixels, the lower one first: blue and green below red and white. */
function bitmap(bits: 24 | 32, packing: 0 | 3): Buffer {
  // The head still gives its own size as 40, so the 12 bytes of masks lie after it and the pixels
  // begin at 52.
  const head = Buffer.alloc(packing ? 52 : 40);
  head.writeUInt32LE(40, 0);
  head.writeInt32LE(2, 4);
  head.writeInt32LE(2, 8);
  head.writeUInt16LE(bits, 14);
  head.writeUInt32LE(packing, 16);
  const rest = bits === 32 ? [0] : [];
  // A row's length is a multiple of 4: two pixels of 24 bits take 6 bytes and get 2 more.
  const end = bits === 24 ? [0, 0] : [];
  const row = (...pixels: number[][]): number[] => [...pixels.flatMap((pixel) => [...pixel, ...rest]), ...end];
  return Buffer.concat([head, Buffer.from([...row([255, 0, 0], [0, 255, 0]), ...row([0, 0, 255], [255, 255, 255])])]);
}

test.each([
  [24, 0],
  [32, 0],
  [32, 3],
] as const)('a picture of the screen with %s bits, packed as %s, becomes a PNG', async (bits, packing) => {
  const png = await fromSystem(8, bitmap(bits, packing));
  const pixels = await sharp(png).raw().toBuffer();
  expect([...pixels]).toEqual([255, 0, 0, 255, 255, 255, 0, 0, 255, 0, 255, 0]);
});
