// Elements as agents read and write them: what a person would tell of them, in a few fields.

import type { ShortElement } from '../src/shared/drawings.ts';
import type { Element } from './elements.ts';

const SHAPES = ['rectangle', 'ellipse', 'diamond'] as const;
const LINES = ['arrow', 'line'] as const;
const TYPES: readonly string[] = [...SHAPES, ...LINES, 'text'];

/**
 * Takes any string, since elements of the scene may have types that agents cannot write, such as
 * pictures.
 */
export const isShape = (type: string): boolean => (SHAPES as readonly string[]).includes(type);
export const isLine = (type: string): boolean => (LINES as readonly string[]).includes(type);

const words = (value: unknown): value is string => typeof value === 'string';
/**
 * NaN and the infinities are numbers to typeof, but no place or size in a drawing.
 */
const size = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

/**
 * One check for each field but the type: a field added to ShortElement does not compile until it
 * has one here.
 */
const FIELDS: Readonly<Record<Exclude<keyof ShortElement, 'type'>, (value: unknown) => boolean>> = {
  ...{ id: words, text: words, from: words, to: words, color: words, background: words },
  ...{ x: size, y: size, w: size, h: size },
};

/** Checks what an agent wrote: a mistake is told, never guessed at. `typed`: new elements must say what they are. */
export function parseShort(given: unknown, typed: boolean): readonly ShortElement[] {
  if (!Array.isArray(given)) throw new Error('elements: a list is needed');
  // Stops at the first mistake and names its place: an x of "12" in the second element gives
  // "elements[1].x: has the wrong form".
  return given.map((element: Readonly<Record<string, unknown>>, index) => {
    const at = `elements[${index}]`;
    if (typed && !TYPES.includes(String(element.type))) {
      throw new Error(`${at}.type: one of ${TYPES.join(', ')} is needed`);
    }
    if (!typed && !words(element.id)) throw new Error(`${at}.id: the id of an element is needed`);
    for (const [field, fits] of Object.entries(FIELDS)) {
      // Fields that are missing or null are not checked, nor are those that FIELDS does not know.
      if (element[field] != null && !fits(element[field])) throw new Error(`${at}.${field}: has the wrong form`);
    }
    // The same object, not a copy; only its type is new.
    return element as unknown as ShortElement;
  });
}

/**
 * To one decimal: 12.345 becomes 123.45, then 123, then 12.3.
 */
const rounded = (value: number): number => Math.round(value * 10) / 10;

/** A text inside a shape or on an arrow is told with that one. */
export function shortElements(elements: readonly Element[]): ShortElement[] {
  // From the holder's id to its words, as they were written and without the line breaks that
  // fitting them in has added.
  const texts = new Map(
    elements.flatMap((element) =>
      element.type === 'text' && element.containerId ? [[element.containerId, element.originalText] as const] : [],
    ),
  );
  return elements.flatMap((element) => {
    if (element.type === 'text' && element.containerId) return [];
    const { backgroundColor, height, id, strokeColor, type, width, x, y } = element;
    const text = element.type === 'text' ? element.originalText : texts.get(id);
    // For anything but an arrow the list is empty, so from and to are undefined and left out
    // below. An arrow with one free end tells only the other.
    const joined = element.type === 'arrow' ? [element.startBinding, element.endBinding] : [];
    const [from, to] = joined.map((binding) => binding?.elementId);
    // What has no value gets no key, and a transparent background counts as none. The colour is
    // always told.
    return {
      ...{ id, type, x: rounded(x), y: rounded(y), w: rounded(width), h: rounded(height) },
      ...(text && { text }),
      ...(from && { from }),
      ...(to && { to }),
      color: strokeColor,
      ...(backgroundColor !== 'transparent' && { background: backgroundColor }),
    };
  });
}
