// Every text of the page stands in its tables, in both other languages and with the same places.
import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

const folder = new URL('.', import.meta.url).pathname;
/**
 * The path is put together at run time, so the import has no type of its own and the cast supplies
 * it.
 */
const { textsOf } = (await import(`${folder}../scripts/check-texts.mjs`)) as {
  textsOf(source: string): { text: string }[];
};
const read = (name: string): string => readFileSync(folder + name, 'utf8');
const files = readdirSync(folder, { recursive: true }) as string[];

/**
 * Kept as a list of entries, not merged into one object, so that a text standing in two tables
 * still shows up twice.
 */
const tables = files
  .filter((name) => name.startsWith('texts/'))
  .flatMap((name) => Object.entries(JSON.parse(read(name)) as Record<string, [string, string]>));
/**
 * Tests are left out, as their strings are not texts of the page.
 */
const written = files
  .filter((name) => name.endsWith('.ts') && !name.endsWith('.test.ts'))
  .flatMap((name) => textsOf(read(name)).map(({ text }) => text));
const inPage = [...read('index.html').matchAll(/data-t="([^"]+)"/g)].map(([, text]) => text!);

test('every text is translated, and no table holds one that is not used', () => {
  // Uses are made unique but table entries are not, so this also fails for a text that two tables
  // hold.
  expect([...new Set([...written, ...inPage])].toSorted()).toEqual(tables.map(([text]) => text).toSorted());
});

test('translations have the places of their text', () => {
  // Sorted, because a translation may put its places in another order: '{1} {0}' matches '{0}
  // {1}', but a lost or doubled place doesn't.
  const places = (text: string): string => (text.match(/\{\d\}/g) ?? []).toSorted().join();
  const broken = tables.filter(
    ([text, all]) => all.length !== 2 || all.some((other) => places(other) !== places(text)),
  );
  expect(broken).toEqual([]);
});
