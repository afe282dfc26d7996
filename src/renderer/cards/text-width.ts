import type { Size } from '../../shared/frame.ts';
import { Signal } from '../../shared/signal.ts';

// Widths of short texts without laying anything out. Texts measured before the window's fonts came are measured again.

const FAMILY = 'Geist, system-ui, sans-serif';
const MOST = 500;

const widths = new Map<string, number>();
let context: CanvasRenderingContext2D | null | undefined;

/** The fonts arrived: what was measured before is wrong. */
export const fontsLoaded = new Signal<void>();

if (typeof document !== 'undefined') {
  document.fonts?.addEventListener('loadingdone', () => {
    widths.clear();
    fontsLoaded.emit();
  });
}

const pen = () =>
  (context ??= typeof document === 'undefined' ? null : document.createElement('canvas').getContext('2d'));

/** How wide and high a letter is in a font of even widths. */
export function letterSize(font: string): Size {
  const context = pen()!;
  context.font = font;
  const { fontBoundingBoxAscent: above, fontBoundingBoxDescent: below, width } = context.measureText('W');
  return { w: width, h: above + below };
}

/** The width of a line of text in the window's typeface, `font` being its weight and size ("600 14px"). */
export function textWidth(text: string, font: string): number {
  const key = `${font} ${text}`;
  const known = widths.get(key);
  if (known !== undefined) return known;
  const context = pen();
  if (context) context.font = `${font} ${FAMILY}`;
  const width = context ? context.measureText(text).width : text.length * 7;
  if (widths.size > MOST) widths.clear();
  widths.set(key, width);
  return width;
}
