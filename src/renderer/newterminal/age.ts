import { currentLanguage, t } from '../i18n.ts';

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
  const seconds = (Date.parse(time) - now) / 1000;
  if (Number.isNaN(seconds)) return '';
  const unit = UNITS.find(([, length]) => length <= -seconds);
  if (!unit) return t('agora');
  const format = new Intl.RelativeTimeFormat(currentLanguage(), { style: 'short', numeric: 'always' });
  return format.format(Math.round(seconds / unit[1]), unit[0]);
}
