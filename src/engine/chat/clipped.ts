// Limits for what a conversation holds: an agent may print or write a file of any size, and all of it crosses to the page.
import type { ShownImage } from '../../shared/chat.ts';
import type { Fields } from '../../shared/validate.ts';

/** Characters of a tool's output. */
const MOST_OUTPUT = 60_000;
const MOST_INPUT = 1_000_000;
/** How long each text of an input may be, one limit after the other until the whole fits. */
const MOST_ARGUMENT = [100_000, 5000, 200];
const MOST_DEPTH = 8;
/** Of the pictures of one message together, as base64. */
const MOST_PICTURES = 4_000_000;

/** Its beginning and, where errors stand, its end. */
export function clipped(text: string, most = MOST_OUTPUT): string {
  if (text.length <= most) return text;
  const start = Math.floor(most / 3);
  const left = text.length - most;
  return `${text.slice(0, start)}\n[… ${left} …]\n${text.slice(start - most)}`;
}

/** What a tool was called with. */
export function clippedInput(input: Fields): Fields {
  for (const most of MOST_ARGUMENT) {
    const kept = clippedValue(input, most) as Fields;
    if (JSON.stringify(kept).length <= MOST_INPUT) return kept;
  }
  return {};
}

function clippedValue(value: unknown, most: number, depth = 0): unknown {
  if (typeof value === 'string') return clipped(value, most);
  if (typeof value !== 'object' || value === null) return value;
  if (depth > MOST_DEPTH) return '…';
  if (Array.isArray(value)) return value.map((item) => clippedValue(item, most, depth + 1));
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, clippedValue(item, most, depth + 1)]));
}

/** The page tells of pictures that do not fit. */
export function fittingPictures(pictures: readonly ShownImage[]): ShownImage[] {
  let left = MOST_PICTURES;
  return pictures.map(({ type, data = '' }) => {
    if (data === '' || data.length > left) return { type };
    left -= data.length;
    return { type, data };
  });
}
