// Texts of the main process. It keeps no language of its own, so a changed setting holds at the next text.
import { format } from '../shared/format.ts';

export type TextTables = Readonly<Record<'en' | 'es', Readonly<Record<string, string>>>>;

/** The text in the language in force, with its placeholders filled. */
export type Translate = (source: string, ...args: readonly unknown[]) => string;

export function translate(key: string, language: string, tables: TextTables): string {
  if (language !== 'en' && language !== 'es') return key;
  const table = tables[language];
  return Object.hasOwn(table, key) ? table[key]! : key;
}

/** The tables are read for the first text in another language: a start needs none of them. */
export function translator(read: () => TextTables, language: () => string): Translate {
  let tables: TextTables | undefined;
  return (source, ...args) => {
    const now = language();
    return format(now === 'pt-BR' ? source : translate(source, now, (tables ??= read())), args);
  };
}
