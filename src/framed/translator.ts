// The texts of a framed page, in the language that its address asks for. Each is written in Portuguese where it is used;
// "{0}", "{1}"… stand for what is put in.

/** A text and its translations, in the order of `LANGUAGES`. */
export type TextTable = Readonly<Record<string, readonly string[]>>;

const LANGUAGES: readonly string[] = ['en', 'es'];

const asked = new URLSearchParams(location.search).get('lang') ?? '';
const language = LANGUAGES.indexOf(asked);

/** For numbers and dates. */
export const LOCALE = language < 0 ? 'pt-BR' : asked;

export function translator(table: TextTable): (text: string, ...values: readonly unknown[]) => string {
  const translated = (text: string): string =>
    (language >= 0 && Object.hasOwn(table, text) && table[text]![language]) || text;
  return (text, ...values) => {
    if (values.length === 0) return translated(text);
    return translated(text).replace(/\{(\d+)\}/g, (place, index) => String(values[Number(index)] ?? place));
  };
}
