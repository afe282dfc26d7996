// How the key stands, beside its words.
import { drawing } from '../../ui/icons/drawing.ts';

/**
 * The shape is filled with the text colour and has no outline; the mark is stroked over it in the
 * cut colour. The mark must come second, or the shape would cover it.
 */
const filled = (shape: string, mark: string): string =>
  drawing(`<g fill="currentColor" stroke="none">${shape}</g><path d="${mark}" stroke="var(--icon-cut)"/>`, 14, {
    stroke: 2.4,
  });

export const OK_CIRCLE = filled('<circle cx="12" cy="12" r="10.5"/>', 'm7.4 12.4 3.1 3.1 6.1-6.6');
export const REFUSED = filled(
  '<path d="M7.7 1.5h8.6l6.2 6.2v8.6l-6.2 6.2H7.7l-6.2-6.2V7.7Z"/>',
  'm8.6 8.6 6.8 6.8m0-6.8-6.8 6.8',
);
/**
 * Drawn in lines only, without the filled shape of the two above.
 */
export const OFFLINE = drawing(
  '<path d="M2 9.2a14 14 0 0 1 15-3M5.4 13a9 9 0 0 1 9.4-2.1M8.8 16.7a4.2 4.2 0 0 1 4.6-.8M21 8v7M21 19h.01"/>',
  14,
  { stroke: 2 },
);
export const EXTERNAL = drawing('<path d="M6 18 18 6M8.5 6H18v9.5"/>', 10, { stroke: 2.6 });
