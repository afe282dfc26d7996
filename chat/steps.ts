// What an agent's steps are called: the one under way, and those that are done.
import type { ChatActivity, ChatSteps } from '../src/shared/chat.ts';
import { capital } from '../src/shared/capital.ts';
import { t } from './texts.ts';

/**
 * The subject's meaning depends on the kind: a file name, a command, or for the failures the
 * number of the attempt. `think` and `answer` ignore it.
 */
const NOW: Readonly<Record<ChatActivity['kind'], (subject: string) => string>> = {
  think: () => t('Pensando'),
  answer: () => t('Escrevendo'),
  silent: (count) => t('A API não respondeu: tentativa {0}', count),
  limit: (count) => t('Limite de uso atingido: tentativa {0}', count),
  account: (count) => t('A conta não foi aceita: tentativa {0}', count),
  overloaded: (count) => t('O serviço está sobrecarregado: tentativa {0}', count),
  network: (count) => t('Sem conexão com o serviço: tentativa {0}', count),
  read: (name) => t('Lendo {0}', name),
  look: (name) => t('Vendo {0}', name),
  edit: (name) => t('Editando {0}', name),
  write: (name) => t('Escrevendo {0}', name),
  run: (command) => t('Rodando {0}', command),
  search: (wanted) => t('Buscando {0}', wanted),
  open: (page) => t('Abrindo {0}', page),
  use: (tool) => t('Usando {0}', tool),
};

/** What the agent does now. */
export function activityWords({ kind, subject }: ChatActivity): string {
  // The fallback to `think` serves kinds that the type doesn't list but that may arrive at run
  // time.
  const words = NOW[kind] ?? NOW.think; // a newer engine may know more
  // Without a subject the ellipsis fills the place, and the space before it goes: 'Lendo {0}'
  // becomes 'Lendo …' and then 'Lendo…'.
  return subject === undefined ? words('…').replace(' …', '…') : words(subject);
}

/**
 * For files, a subject wins over the count: the name is told if there is one, else the number. The
 * other kinds ignore the subject and have a text of their own for one, since the translator is
 * given whole phrases and not word endings.
 */
const DONE: Readonly<Record<ChatSteps['kind'], (count: number, subject?: string) => string>> = {
  read: (count, name) => (name ? t('Leu {0}', name) : t('Leu {0} arquivos', count)),
  look: (count) => (count === 1 ? t('Viu 1 imagem') : t('Viu {0} imagens', count)),
  edit: (count, name) => (name ? t('Editou {0}', name) : t('Editou {0} arquivos', count)),
  write: (count, name) => (name ? t('Escreveu {0}', name) : t('Escreveu {0} arquivos', count)),
  run: (count) => (count === 1 ? t('Rodou 1 comando') : t('Rodou {0} comandos', count)),
  search: (count) => (count === 1 ? t('Fez 1 busca') : t('Fez {0} buscas', count)),
  open: (count) => (count === 1 ? t('Abriu 1 página') : t('Abriu {0} páginas', count)),
  use: (count) => (count === 1 ? t('Usou 1 ferramenta') : t('Usou {0} ferramentas', count)),
};

/** For the middle of a sentence. */
export const small = (text: string): string => text.charAt(0).toLowerCase() + text.slice(1);

/** One phrase for all of them. */
export function doneWords(steps: readonly ChatSteps[]): string {
  // Each phrase starts small because it may land in the middle of the sentence; `capital` restores
  // the first letter at the end. An unknown kind is told as the use of tools.
  const parts = steps.map(({ kind, count, subject }) => small((DONE[kind] ?? DONE.use)(count, subject)));
  // Taking the last phrase out leaves those that commas join. 'leu 2 arquivos', 'rodou 1 comando'
  // and 'fez 1 busca' become 'Leu 2 arquivos, rodou 1 comando e fez 1 busca'. A single phrase
  // stands without 'e', and no steps at all give an empty text to `capital`.
  const last = parts.pop() ?? '';
  return capital(parts.length === 0 ? last : t('{0} e {1}', parts.join(', '), last));
}
