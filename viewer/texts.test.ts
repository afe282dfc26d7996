// Every text of the page stands in its table, in both other languages and with the same places.
import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import texts from './texts.json';

/**
 * Ends with a slash, so file names can be appended directly.
 */
const folder = new URL('.', import.meta.url).pathname;
const { textsOf } = (await import(`${folder}../scripts/check-texts.mjs`)) as {
  textsOf(source: string): { text: string }[];
};

test('every text is translated with its places, and none that nobody uses', () => {
  const files = readdirSync(folder).filter((name) => name.endsWith('.ts') && !name.endsWith('.test.ts'));
  const written = files.flatMap((name) => textsOf(readFileSync(folder + name, 'utf8')).map(({ text }) => text));
  // The set folds texts used more than once. Equality fails both for a text missing from the table
  // and for an unused entry.
  expect([...new Set(written)].toSorted()).toEqual(Object.keys(texts).toSorted());
  // Sorted, since a translation may order its places differently: '<b>A</b> ({0})' gives
  // '</b>,<b>,{0}'. A place that occurs twice counts twice.
  const places = (text: string) => (text.match(/\{\d\}|<\/?b>/g) ?? []).toSorted().join();
  const broken = Object.entries(texts).filter(([text, all]) => all.some((other) => places(other) !== places(text)));
  expect(broken).toEqual([]);
});
