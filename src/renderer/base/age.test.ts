import { expect, test } from 'vitest';
import { age, conversationAge, waitingAge } from './age.ts';

const DAY = 86_400;
const ages: [seconds: number, shown: string][] = [
  [-500, 'agora'],
  [59, 'agora'],
  [90 * 60, 'há 1 h'],
  [29 * DAY, 'há 4 sem.'],
  [30 * DAY, 'há 1 mês'],
];

test('the age of a conversation is one short unit', () => {
  const now = Date.parse('2026-03-01T12:00:00Z');
  const shown = ages.map(([seconds]) => age(new Date(now - seconds * 1000).toISOString(), now));
  expect(shown).toEqual(ages.map(([, text]) => text));
  expect(age('ontem', now)).toBe('');
  expect([100, 6.9 * DAY, 364 * DAY].map((seconds) => conversationAge(now - seconds * 1000, now))).toEqual([
    'há 1 min.',
    'há 6 dias',
    'há 12 meses',
  ]);
  expect(waitingAge(now - 9 * DAY * 1000, now)).toBe('há 9 dias');
});
