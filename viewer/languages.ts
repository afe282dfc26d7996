// The grammar of a file by its name. Each is a file of its own for the browser, read when the first such file is shown.
import { LanguageDescription, type LanguageSupport } from '@codemirror/language';
import { languages } from '@codemirror/language-data';

export interface Grammar {
  /** Empty when no grammar knows the file. */
  readonly name: string;
  /** At once when it was read before. */
  readonly now: LanguageSupport | null;
  readonly later: Promise<LanguageSupport | null>;
}

const NONE: Grammar = { name: '', now: null, later: Promise.resolve(null) };

export function grammarOf(fileName: string): Grammar {
  const found = LanguageDescription.matchFilename(languages, fileName);
  if (!found) return NONE;
  // a grammar that does not load leaves the text without its colours
  const later = found.load().catch(() => null);
  return { name: found.name, now: found.support ?? null, later };
}
