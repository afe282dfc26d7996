import { currentLanguage } from '../base/i18n.ts';

const SPANS = [
  ['week', 7 * 86_400],
  ['day', 86_400],
  ['hour', 3600],
  ['minute', 60],
  ['second', 1],
] as const;

/** Whole months of the calendar; a month that is shorter ends with its last day. */
function monthsBetween(from: Date, to: Date): number {
  const months = (to.getFullYear() - from.getFullYear()) * 12 + to.getMonth() - from.getMonth();
  const moved = new Date(from);
  moved.setMonth(from.getMonth() + months, 1);
  const lastDay = new Date(moved.getFullYear(), moved.getMonth() + 1, 0).getDate();
  moved.setDate(Math.min(from.getDate(), lastDay));
  return months > 0 && moved > to ? months - 1 : months;
}

/** How long ago a time was, in words where the language has them: “yesterday”. */
export function paletteAge(time: number, now: number, language = currentLanguage()): string {
  const format = new Intl.RelativeTimeFormat(language, { numeric: 'auto' });
  const from = Math.min(time, now);
  const months = monthsBetween(new Date(from), new Date(now));
  if (months >= 12) return format.format(-Math.floor(months / 12), 'year');
  if (months > 0) return format.format(-months, 'month');
  const seconds = Math.floor((now - from) / 1000);
  const [unit, length] = SPANS.find(([, least]) => seconds >= least) ?? SPANS.at(-1)!;
  return format.format(-Math.floor(seconds / length), unit);
}
