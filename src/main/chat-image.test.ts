/*
 * Checks that chat pictures are fitted to 2000 pixels on their longer side, and that picked files
 * are told apart as pictures and others under a limit on their total size. The pictures are made
 * by sharp from random bytes, so they are real files that hardly compress.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { fitChatImage, fittedSize } from './chat-image.ts';
import { readPicked } from './picked-files.ts';

/** Nothing makes it smaller. */
const noise = (width: number, height: number): Promise<Buffer> =>
  sharp(randomBytes(width * height * 3), { raw: { width, height, channels: 3 } })
    .png()
    .toBuffer();

test('a large picture is shrunk, a small one and one that cannot be read stay as they are', async () => {
  const large = { mediaType: 'image/png', bytes: await noise(2400, 1200) };
  const fitted = await fitChatImage(large);
  expect(await sharp(fitted.bytes).metadata()).toMatchObject({ width: 2000, height: 1000, format: 'jpeg' });
  expect(fitted.mediaType).toBe('image/jpeg');
  // Two million zero bytes are no picture that sharp can read. `toBe` demands the very same object
  // back, not an equal one.
  for (const bytes of [await noise(20, 20), Buffer.alloc(2_000_000)]) {
    const picture = { mediaType: 'image/png', bytes };
    expect(await fitChatImage(picture)).toBe(picture);
  }
});

test('a photo that lies on its side is stood up', async () => {
  const photo = await sharp(await noise(2400, 1200))
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer();
  const { bytes } = await fitChatImage({ mediaType: 'image/jpeg', bytes: photo });
  // Orientation 6 means a quarter turn for viewing, so 2400 by 1200 is seen as 1200 by 2400 and
  // shrinks to 1000 by 2000.
  expect(await sharp(bytes).metadata()).toMatchObject({ width: 1000, height: 2000 });
});

test('sides are rounded and never vanish', () => {
  expect(fittedSize(4000, 3000)).toEqual({ width: 2000, height: 1500 });
  // The short side would be 0.2 and round to 0, so it is held at 1.
  expect(fittedSize(10_000, 1)).toEqual({ width: 2000, height: 1 });
  expect(fittedSize(0, 0)).toEqual({ width: 1, height: 1 });
});

test('picked pictures come as pictures, other files count towards the limit', async () => {
  const folder = mkdtempSync('/tmp/kp-');
  const [picture, file, huge] = ['a.png', 'b.txt', 'c.png'].map((name) => join(folder, name)) as [
    string,
    string,
    string,
  ];
  writeFileSync(picture, await noise(4, 4));
  writeFileSync(file, 'hello');
  writeFileSync(huge, '');
  truncateSync(huge, 60 * 1024 * 1024);
  // The folder among the picked paths is left out.
  expect((await readPicked([folder, picture, file], true)).files).toMatchObject([
    { kind: 'image', name: 'a.png', mediaType: 'image/png' },
    { kind: 'file', name: 'b.txt', size: 5, data: 'aGVsbG8=' },
  ]);
  // One file too many empties the whole answer; the sum is 60 MiB plus the five bytes of 'hello'.
  expect(await readPicked([file, huge], true)).toEqual({ files: [], tooBig: 60 * 1024 * 1024 + 5 });
  // Without contents asked for, the same huge file passes, with its path in place of data.
  expect((await readPicked([huge], false)).files).toEqual([
    { kind: 'file', path: huge, name: 'c.png', size: 62914560 },
  ]);
  rmSync(folder, { recursive: true });
});
