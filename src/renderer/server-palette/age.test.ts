/*
 * Holds the wording of paletteAge in English to the points where the unit changes.
 */
import { expect, test } from 'vitest';
import { paletteAge } from './age.ts';

/**
 * The first pair lies in the future and counts as now. From 31 January, a month is full on 28
 * February at 10:00; a minute earlier, 27 whole days make 3 weeks.
 */
const ages: [told: string, from: string, to: string][] = [
  ['now', '2026-03-01T10:00:10', '2026-03-01T10:00:00'],
  ['59 seconds ago', '2026-03-01T10:00:00', '2026-03-01T10:00:59'],
  ['yesterday', '2026-03-01T10:00:00', '2026-03-02T11:00:00'],
  ['last week', '2026-03-01T10:00:00', '2026-03-08T10:00:00'],
  ['3 weeks ago', '2026-01-31T10:00:00', '2026-02-28T09:59:00'],
  ['last month', '2026-01-31T10:00:00', '2026-02-28T10:00:00'],
  ['11 months ago', '2025-03-02T10:00:00', '2026-03-01T10:00:00'],
  ['last year', '2025-03-01T10:00:00', '2026-03-01T10:00:00'],
];

test.each(ages)('%s: from %s to %s', (told, from, to) => {
  expect(paletteAge(Date.parse(from), Date.parse(to), 'en')).toBe(told);
});
