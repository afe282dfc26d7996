// The words that a transcription and a polish must get right.
import { letters, trim } from './text.ts';

/** The service takes no more in one request. */
export const VOCABULARY_LIMIT = 100;
const LONGEST_TERM = 80;

/** The person's own terms, as written. */
export function customVocabulary({ vocabulary }: { vocabulary: string }): string[] {
  return vocabulary
    .split(/[\n\r\u0085\u2028\u2029,]/)
    .map((term) => term.replace(/^[ \t]+|[ \t]+$/g, ''))
    .filter(Boolean);
}

/** The first terms that can be sent: each once, whatever its case. */
export function cleanVocabulary(terms: readonly string[]): string[] {
  const taken = new Map<string, string>();
  for (const given of terms) {
    if (taken.size === VOCABULARY_LIMIT) break;
    const term = trim(given);
    const key = term.toLowerCase();
    if (term && !taken.has(key) && letters(term) <= LONGEST_TERM) taken.set(key, term);
  }
  return [...taken.values()];
}
