// What a group's steps did, in one phrase.
import type { ChatSteps } from '../../src/shared/chat.ts';
import { t } from '../texts.ts';

/** `subject`: of a single step. */
type Words = (count: number, subject?: string) => string;

/**
 * A count above 1 gives the number and ignores the subject. A single step names its file where the
 * kind allows it and there is one, and otherwise says "1".
 */
const WORDS: Readonly<Record<ChatSteps['kind'], Words>> = {
  read: (count, file) => (count > 1 ? t('Leu {0} arquivos', count) : file ? t('Leu {0}', file) : t('Leu 1 arquivo')),
  look: (count) => (count > 1 ? t('Viu {0} imagens', count) : t('Viu 1 imagem')),
  edit: (count, file) =>
    count > 1 ? t('Editou {0} arquivos', count) : file ? t('Editou {0}', file) : t('Editou 1 arquivo'),
  write: (count, file) =>
    count > 1 ? t('Escreveu {0} arquivos', count) : file ? t('Escreveu {0}', file) : t('Escreveu 1 arquivo'),
  run: (count) => (count > 1 ? t('Rodou {0} comandos', count) : t('Rodou 1 comando')),
  search: (count) => (count > 1 ? t('Fez {0} buscas', count) : t('Fez 1 busca')),
  open: (count) => (count > 1 ? t('Abriu {0} páginas', count) : t('Abriu 1 página')),
  use: (count) => (count > 1 ? t('Usou {0} ferramentas', count) : t('Usou 1 ferramenta')),
};

/**
 * Only the first letter changes, so file names later in the phrase keep their capitals.
 */
export const lower = (text: string): string => text.charAt(0).toLowerCase() + text.slice(1);

export function stepsText(steps: readonly ChatSteps[]): string {
  // An unknown kind is told as a used tool. No steps at all give an empty string.
  const [first = '', ...others] = steps.map(({ kind, count, subject }) => (WORDS[kind] ?? WORDS.use)(count, subject));
  const parts = [first, ...others.map(lower)];
  const last = parts.pop()!;
  // Three parts become "Leu 2 arquivos, rodou 1 comando e editou x.txt": commas between all but
  // the last.
  return parts.length === 0 ? last : t('{0} e {1}', parts.join(', '), last);
}
