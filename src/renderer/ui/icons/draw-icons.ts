// Icons of drawing cards. Each has a view box of its own, so its height follows from its width.

export interface DrawnIcon {
  /**
   * Four numbers with one space between them; `svg2` splits the text there.
   */
  viewBox: string;
  body: string;
}

export function svg2({ viewBox, body }: DrawnIcon, width: number, stroke: number): string {
  const [, , w, h] = viewBox.split(' ').map(Number) as [number, number, number, number];
  // Rounded to a tenth. At a width of 17.5, a box of 16 by 11.4 gives 12.46875, which becomes
  // 12.5.
  const height = Math.floor(((width * h) / w) * 10 + 0.5) / 10;
  return (
    `<svg viewBox="${viewBox}" width="${width}" height="${height}" fill="none" stroke="currentColor" ` +
    `stroke-width="${stroke}" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${body}</svg>`
  );
}

/**
 * The tip of the pencil is a filled shape without a stroke; the rest is lines.
 */
export const PENCIL_AND_SCRIBBLE: DrawnIcon = {
  viewBox: '0 0 16 11.4',
  body:
    '<path d="M.8 8.6C2 5.2 3.7 3.2 4.6 3.9S2.5 8.6 4 9.1s2-3.3 3.4-2.9c1 .3-.1 2.3.6 2.9"/>' +
    '<path d="m9.9 7.4 4.3-5.9a1 1 0 0 1 1.5 1.2l-4.3 5.9-2 1.4Z"/>' +
    '<path fill="currentColor" stroke="none" d="m9.55 8.9 1 .7-1.4 1Z"/>',
};

export const SCRIBBLE: DrawnIcon = {
  viewBox: '0 0 16 15.5',
  body: '<path d="M1 11.5C2.8 6 5.6 1.6 7.3 2.7S3.5 10.9 6.2 12s3.6-6 6-5.3-.6 5.3 2.8 5.1"/>',
};

/**
 * The line below the pencil has butt ends, unlike the round ones set on the whole drawing.
 */
export const PENCIL_LINE: DrawnIcon = {
  viewBox: '0 0 16 15.4',
  body:
    '<path d="m3.3 9 7-7.2a1.4 1.4 0 0 1 2 2l-7 7.2-2.7.7Z"/>' +
    '<path fill="currentColor" stroke="none" d="m2.95 10.3.95.95-1.55.4Z"/>' +
    '<path stroke-linecap="butt" d="M1.5 14.2h13"/>',
};

/**
 * Made once, on loading. The stroke counts in units of the view box and grows with the width: 1 at
 * a width of 17.5 is about 1.1 pixels, and 0.9 at 24.5 about 1.4.
 */
export const DRAW_TAB_ICON = svg2(PENCIL_AND_SCRIBBLE, 17.5, 1);
export const DRAW_TOOL_ICON = svg2(PENCIL_AND_SCRIBBLE, 24.5, 0.9);
export const DRAW_FOOT_SKETCH = svg2(SCRIBBLE, 15.5, 1);
export const DRAW_FOOT_CLEAN = svg2(PENCIL_LINE, 15.5, 1);
