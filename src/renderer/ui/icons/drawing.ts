// How an icon is drawn: markup text, to be put in through `markup`. It takes the colour of the text around it.

export interface IconOptions {
  stroke?: number;
  /** Degrees about the drawing's centre. */
  rotate?: number;
  className?: string;
  /** The units across: 24 by default. */
  grid?: number;
}

/** One drawing around its inner markup. */
export function drawing(body: string, size: number, options: IconOptions = {}): string {
  const { stroke = 1.75, rotate, className, grid = 24 } = options;
  const named = className ? ` class="${className}"` : '';
  const turned = rotate ? ` style="transform: rotate(${rotate}deg)"` : '';
  return (
    `<svg${named} viewBox="0 0 ${grid} ${grid}" width="${size}" height="${size}" fill="none" stroke="currentColor" ` +
    `stroke-width="${stroke}" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true"${turned}>${body}</svg>`
  );
}

/** A table that outside text may be looked up in: it has no inherited members. */
export function iconTable(bodies: Readonly<Record<string, string>>): ReadonlyMap<string, string> {
  return new Map(Object.entries(bodies));
}
