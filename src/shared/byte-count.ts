/**
 * Writes a byte count as a short label, climbing by thousands and rounding.
 */
const UNITS = ['KB', 'MB', 'GB', 'TB'];

/** A size for people, in thousands. */
export function byteCount(bytes: number, language: 'pt-BR' | 'en' | 'es' = 'pt-BR'): string {
  if (bytes <= 0) return 'Zero KB';
  if (bytes < 1000) return `${bytes} bytes`;
  let value = bytes / 1000;
  let unit = 0;
  for (; value >= 1000 && unit < UNITS.length - 1; unit++) value /= 1000;
  // One decimal from MB up while under 100: 1540000 gives 1,5 MB, but 1540 gives 2 KB.
  const scale = unit > 0 && value < 100 ? 10 : 1;
  const text = String(Math.round(value * scale) / scale);
  return `${language === 'en' ? text : text.replace('.', ',')} ${UNITS[unit]}`;
}
