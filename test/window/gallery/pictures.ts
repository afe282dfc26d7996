// The folder of pictures, and a sheet for each screen that shows its looks beside each other.
import { mkdtempSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright';
import sharp from 'sharp';
import { isLocator } from './parts.ts';

/** Around the part that a sheet shows. */
const MARGIN = 16;
/**
 * Added to the right of and below each look, so the last column and row have it too.
 */
const GAP = 12;
/** As wide as is comfortable to look at. */
const WIDEST = 3000;

/**
 * Takes pictures one by one and keeps a cropped copy of each in memory by screen. The sheets are
 * drawn from these copies, so they show just the looks whose `take` has finished.
 */
export class Pictures {
  readonly folder = mkdtempSync('/tmp/gallery-');
  private readonly looks = new Map<string, Buffer[]>();

  async take(screen: string, look: string, page: Page, part: Locator | Page | void): Promise<void> {
    const picture = await page.screenshot({ path: join(this.folder, `${screen}.${look}.png`) });
    // With a page or nothing as the part there is no box, and the whole picture is kept.
    const box = isLocator(part) ? await part.boundingBox() : null;
    const { width = 0, height = 0 } = await sharp(picture).metadata();
    // A box at x 100.4 starts the cut at 84; one at x 10 would start at -6 and is held at 0, since
    // a cut may not begin outside the picture.
    const left = Math.max(0, Math.floor((box?.x ?? 0) - MARGIN));
    const top = Math.max(0, Math.floor((box?.y ?? 0) - MARGIN));
    // Boxes are in CSS pixels and the cut in pixels of the image, so the two agree at a device
    // scale factor of 1. A box 300.2 wide gives 301 + 32 = 333, or less where the picture ends
    // sooner.
    const area = {
      left,
      top,
      width: box ? Math.min(width - left, Math.ceil(box.width) + 2 * MARGIN) : width,
      height: box ? Math.min(height - top, Math.ceil(box.height) + 2 * MARGIN) : height,
    };
    const seen = this.looks.get(screen) ?? [];
    // `seen` was read before this wait, so the looks of one screen must be taken one after
    // another: of two at once, one would be lost.
    this.looks.set(screen, [...seen, await sharp(picture).extract(area).png().toBuffer()]);
  }

  /** Writes the sheets; answers their files. */
  async sheets(): Promise<string[]> {
    return Promise.all([...this.looks].map(([screen, looks]) => this.sheet(screen, looks)));
  }

  private async sheet(screen: string, looks: readonly Buffer[]): Promise<string> {
    const sizes = await Promise.all(looks.map((look) => sharp(look).metadata()));
    const width = Math.max(...sizes.map((size) => size.width)) + GAP;
    const height = Math.max(...sizes.map((size) => size.height)) + GAP;
    // Each cell is as large as the largest look plus the gap. Looks 1000 wide make cells of 1012,
    // so two fit into 3000 and five looks take three rows. A look wider than the limit still gets
    // its one column.
    const columns = Math.max(1, Math.min(looks.length, Math.floor(WIDEST / width)));
    const file = join(this.folder, `${screen}.png`);
    const background = '#808080';
    await sharp({
      create: { width: width * columns, height: height * Math.ceil(looks.length / columns), channels: 3, background },
    })
      .composite(
        looks.map((input, index) => ({
          input,
          left: (index % columns) * width,
          top: Math.floor(index / columns) * height,
        })),
      )
      .png()
      .toFile(file);
    return file;
  }
}
