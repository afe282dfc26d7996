// Sentences on their way to a person. They travel as a Portuguese template with its values; whoever shows one says it in
// the person's language.
import { format } from './format.ts';
import { list, obj, str } from './validate.ts';

export type Translate = (text: string, ...values: readonly string[]) => string;

/** `%@` stands for each value, which may be a sentence itself. */
export interface Said {
  readonly text: string;
  readonly values: readonly (string | Said)[];
}

export const say = (text: string, ...values: Said['values']): Said => ({ text, values });

/** What another program has printed stays in its words. */
export const asPrinted = (text: string): Said => say('%@', text);

export const inWords = ({ text, values }: Said, t: Translate): string =>
  t(text, ...values.map((value) => (typeof value === 'string' ? value : inWords(value, t))));

/** For logs, agents and programs. */
export const inPortuguese = (said: Said): string => inWords(said, (text, ...values) => format(text, values));

export function parseSaid(value: unknown, path: string): Said {
  if (typeof value === 'string') return asPrinted(value);
  const { text, values } = obj(value, path);
  return {
    text: str(text, `${path}.text`),
    values: list(values, `${path}.values`, (one, at) => (typeof one === 'string' ? one : parseSaid(one, at))),
  };
}
