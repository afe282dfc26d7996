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

/** The width of a line of text in the window's typeface, `font` being its weight and size ("600 14px"). */
export function textWidth(text: string, font: string): number {
  const key = `${font} ${text}`;
  const known = widths.get(key);
  if (known !== undefined) return known;
  context ??= typeof document === 'undefined' ? null : document.createElement('canvas').getContext('2d');
  if (context) context.font = `${font} ${FAMILY}`;
  const width = context ? context.measureText(text).width : text.length * 7;
  if (widths.size > MOST) widths.clear();
  widths.set(key, width);
  return width;
}
