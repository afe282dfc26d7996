// The page's own texts. Each is written in Portuguese where it is used; "{0}", "{1}"… stand for what is put in.
import texts from './texts.json';

const ALL: Readonly<Record<string, readonly string[]>> = texts;
/** The place of each language in the table. */
const LANGUAGES: readonly string[] = ['en', 'es'];

const asked = new URLSearchParams(location.search).get('lang') ?? '';
const language = LANGUAGES.indexOf(asked);

/** For numbers. */
export const LOCALE = language < 0 ? 'pt-BR' : asked;

/** A place whose value is missing stays as written. */
export function t(text: string, ...values: readonly unknown[]): string {
  const translated = (language >= 0 && Object.hasOwn(ALL, text) && ALL[text]![language]) || text;
  return translated.replace(/\{(\d+)\}/g, (place, index) => String(values[Number(index)] ?? place));
}

export const lineCount = (count: number): string =>
  count === 1 ? t('{0} linha', count) : t('{0} linhas', count.toLocaleString(LOCALE));
