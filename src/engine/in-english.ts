// Agents are told everything in English, also what the engine words for people.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { format } from '../shared/format.ts';
import { reasonOf } from '../shared/protocol.ts';
import { attempt } from '../shared/report.ts';
import { inWords } from '../shared/said.ts';

type Texts = Readonly<Record<string, string>>;

let texts: Texts | undefined;

/** Read for the first failure. An answer in Portuguese is better than none, should the program's folder have gone. */
function translated(text: string): string {
  if (!texts) {
    texts = {};
    attempt(() => (texts = (JSON.parse(readFileSync(join(__dirname, '../strings.json'), 'utf8')) as { en: Texts }).en));
  }
  return texts[text] ?? text;
}

/** Why something did not work. */
export const inEnglish = (error: unknown): string =>
  inWords(reasonOf(error), (text, ...values) => format(translated(text), values));
