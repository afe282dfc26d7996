/*
 * Turns an activity of the agent into a short phrase for the page, by looking up its kind in a
 * table of functions and handing the chosen one the subject.
 */
import type { ChatActivity } from '../../src/shared/chat.ts';
import { t } from '../texts.ts';

/**
 * Typed by the kinds of ChatActivity: a kind added there without words here does not compile.
 */
const WORDS: Readonly<Record<ChatActivity['kind'], (subject: string) => string>> = {
  think: () => t('Pensando'),
  answer: () => t('Escrevendo'),
  retry: (count) => t('A API não respondeu: tentativa {0}', count),
  read: (name) => t('Lendo {0}', name),
  look: (name) => t('Vendo {0}', name),
  edit: (name) => t('Editando {0}', name),
  write: (name) => t('Escrevendo {0}', name),
  run: (command) => t('Rodando {0}', command),
  search: (wanted) => t('Buscando {0}', wanted),
  open: (page) => t('Abrindo {0}', page),
  use: (tool) => t('Usando {0}', tool),
};

/** What the agent does now, in the page's language. */
export function activityWords({ kind, subject }: ChatActivity): string {
  const words = WORDS[kind] ?? WORDS.think; // a newer engine may know more
  // Without a subject the ellipsis takes its place, and the space before it goes: "Lendo …"
  // becomes "Lendo…". Phrases that take no subject stay as they are.
  return subject === undefined ? words('…').replace(' …', '…') : words(subject);
}
