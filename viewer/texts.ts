// The page's own texts.
import { LOCALE, translator } from '../src/framed/translator.ts';
import texts from './texts.json';

export { LOCALE };

export const t = translator(texts);

/**
 * Zero takes the plural text too; only there is the number formatted for the locale.
 */
export const lineCount = (count: number): string =>
  count === 1 ? t('{0} linha', count) : t('{0} linhas', count.toLocaleString(LOCALE));
