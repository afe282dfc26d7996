/*
 * Tries the two functions of the text checker on small samples. `forgotten` gets a piece of source
 * with a table of known texts and must return just those that would be shown untranslated;
 * `placeholders` must make a text and a sound translation come out equal.
 */
import { expect, test } from 'vitest';

const script = new URL('../scripts/check-texts.mjs', import.meta.url).pathname;
const { forgotten, placeholders } = (await import(script)) as {
  forgotten(source: string, table: object, isWindow: boolean): { text: string }[];
  placeholders(text: string): string;
};

const KNOWN = { Renomear: '', 'Não deu.': '', 'A pasta %@ sumiu.': '' };

/**
 * Keys have to match exactly: `a pasta %@ sumiu` lacks the capital and the full stop of the known
 * one and is found, while the next row passes.
 */
const sources: [source: string, isWindow: boolean, found: string[]][] = [
  ["title = 'Não achei';", true, ['Não achei']],
  ["title = 'Case Sensitive';", true, ['Case Sensitive']],
  ["title = 'Não deu.';", true, ['Não deu.']], // in the table, but shown as it is
  ["title = t(ok ? 'Renomear' : 'Não deu.');", true, []],
  ['title = `A pasta ${name} não abriu.`;', true, [' não abriu.']],
  ["throw told('refused', 'a pasta %@ sumiu', name);", false, ['a pasta %@ sumiu']],
  ["throw told('refused', 'A pasta %@ sumiu.', name);", false, []],
  ["throw new EngineError('refused', 'Não pode.');", false, ['Não pode.']],
  ["throw new EngineError('lost', 'a conexão caiu');", false, []],
  ["reject(new Error('o portal foi fechado'));", false, ['o portal foi fechado']],
  ["throw new Error('The portal was closed');", false, []],
  ["this.fail(say('Não deu.'));", true, []],
  ["log('não gravou', { title: 'Não deu' });", false, []],
];

test.each(sources)('%s', (source, isWindow, found) => {
  expect(forgotten(source, KNOWN, isWindow).map(({ text }) => text)).toEqual(found);
});

test('a translation may put its values in another order, but leaves none out', () => {
  // The first translation numbers its values and so keeps their kinds by position. The second has
  // text where the number belongs, the third lacks the last value.
  const [text, ...translations] = ['Traz %@ de %lld para %@', '%3$@: %2$lld, %1$@', '%@ %@ %lld', '%1$@ %2$lld'].map(
    placeholders,
  );
  expect(translations.map((one) => one === text)).toEqual([true, false, false]);
});
