/**
 * Fills printf-style placeholders in order or by number, and leaves one as written when no
 * argument answers it.
 */
export const SPECIFIER = /%%|%(?:(\d+)\$)?(@|lld|ld|lu|llu|d|i|u|(?:\.(\d+))?f)/g;

/** Fills placeholders. Without arguments nothing changes, not even `%%`. */
export function format(text: string, args: readonly unknown[]): string {
  if (args.length === 0) return text;
  let next = 0;
  return text.replace(SPECIFIER, (written: string, position?: string, _kind?: string, decimals?: string) => {
    if (written === '%%') return '%';
    // A numbered placeholder does not advance `next`: in `%2$@ %@` the second still takes argument
    // 0.
    const index = position === undefined ? next++ : Number(position) - 1;
    if (index < 0 || index >= args.length) return written;
    const value = args[index];
    return decimals !== undefined && typeof value === 'number' ? value.toFixed(Number(decimals)) : String(value);
  });
}
