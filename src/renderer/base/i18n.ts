// Every text is written in Portuguese where it is used, and that very text is its key in the translation table.
import { format } from '../../shared/format.ts';

export { format };

export type Language = 'pt-BR' | 'en' | 'es';
export type TextTables = Readonly<Record<'en' | 'es', Readonly<Record<string, string>>>>;

const none: TextTables = { en: {}, es: {} };

let current: Language = 'pt-BR';
let tables = none;

/** Called once, before any text is built; the language then holds for the window's life. */
export function setLanguage(lang: string | null | undefined, texts: TextTables = none): void {
  current = lang === 'en' || lang === 'es' ? lang : 'pt-BR';
  tables = texts;
  if (typeof document !== 'undefined') document.documentElement.lang = current;
}

export function currentLanguage(): Language {
  return current;
}

/** The text in the window's language, with its placeholders filled. */
export function t(source: string, ...args: readonly unknown[]): string {
  if (current === 'pt-BR') return format(source, args);
  const table = tables[current];
  const text = format(Object.hasOwn(table, source) ? table[source]! : source, args);
  const here = table['Este computador'];
  return here !== undefined && args.includes(here) ? withinSentence(text, here) : text;
}

/** Servers have names, but this computer is called by words: "New terminal on this computer". */
function withinSentence(text: string, here: string): string {
  const at = text.indexOf(here);
  return /\p{Ll} $/u.test(text.slice(0, at)) ? text.slice(0, at) + text[at]!.toLowerCase() + text.slice(at + 1) : text;
}

/** For texts that stay Portuguese in every language. */
export function pt(source: string, ...args: readonly unknown[]): string {
  return format(source, args);
}
