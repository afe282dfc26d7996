/*
 * Puts a moment into words relative to now, such as “ontem”, in the largest unit that the distance
 * fills.
 */
import { currentLanguage } from '../base/i18n.ts';

const MINUTE = 60;
const DAY = 24 * 60 * MINUTE;
const UNITS: readonly (readonly [Intl.RelativeTimeFormatUnit, number])[] = [
  ['year', 365 * DAY],
  ['month', 30 * DAY],
  ['week', 7 * DAY],
  ['day', DAY],
  ['hour', 60 * MINUTE],
  ['minute', MINUTE],
  ['second', 1],
];

/** `seconds` since 1970; empty when it is not known. */
export function relativeTime(seconds: number | null, now = Date.now() / 1000): string {
  // 0 counts as not known too.
  if (!seconds) return '';
  const distance = seconds - now;
  // Under a second no unit fits, so the last one, seconds, is used.
  const [unit, length] = UNITS.find(([, least]) => Math.abs(distance) >= least) ?? UNITS.at(-1)!;
  return new Intl.RelativeTimeFormat(currentLanguage(), { numeric: 'auto' }).format(
    Math.round(distance / length) || 0,
    unit,
  );
}
