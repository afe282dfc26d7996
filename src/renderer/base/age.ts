import { currentLanguage, t } from './i18n.ts';

const UNITS: readonly [unit: Intl.RelativeTimeFormatUnit, seconds: number][] = [
  ['year', 31_536_000],
  ['month', 2_592_000],
  ['week', 604_800],
  ['day', 86_400],
  ['hour', 3600],
  ['minute', 60],
];

/** How long ago a time was, in one short unit; empty for something that is no time. */
export function age(time: string, now = Date.now()): string {
  const seconds = (now - Date.parse(time)) / 1000;
  return Number.isNaN(seconds) ? '' : inOneUnit(seconds, (count) => -Math.round(-count)); // half an hour more is one hour
}

/** The same of a moment in milliseconds, in units that are over. */
export const conversationAge = (since: number, now = Date.now()): string =>
  inOneUnit(Math.round((now - since) / 1000), Math.floor);

/** How long something has waited for the person: in days, however many. */
export const waitingAge = (since: number, now = Date.now()): string =>
  inOneUnit(Math.round((now - since) / 1000), Math.floor, UNITS.slice(3));

function inOneUnit(seconds: number, whole: (count: number) => number, units = UNITS): string {
  const unit = units.find(([, length]) => length <= seconds);
  if (!unit) return t('agora');
  const format = new Intl.RelativeTimeFormat(currentLanguage(), { style: 'short', numeric: 'always' });
  return format.format(-whole(seconds / unit[1]), unit[0]);
}
