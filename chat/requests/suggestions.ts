/*
 * Words the standing permissions that an agent proposes along with a request. A label that comes
 * with the suggestion wins; otherwise the kind of change gives the words and the destination adds
 * where it holds. Null means that the suggestion is not to be offered, and callers must leave it
 * out.
 */
import type { ChatSuggestion } from '../../src/shared/chat.ts';
import { t } from '../texts.ts';
import { basename } from '../words.ts';

const PLACES: ReadonlyMap<string | undefined, () => string> = new Map([
  ['session', () => t('nesta sessão')],
  ['localSettings', () => t('neste projeto')],
  ['projectSettings', () => t('neste projeto (para todos)')],
  ['userSettings', () => t('sempre')],
]);

const CHANGES: ReadonlyMap<string | undefined, () => string> = new Map([
  ['acceptEdits', () => t('Aceitar edições')],
  ['plan', () => t('Mudar para o plano')],
  ['bypassPermissions', () => t('Pular permissões')],
  ['auto', () => t('Modo automático')],
  ['default', () => t('Pedir sempre')],
]);

/** The words of a standing permission that the agent proposes; none for what the person cannot be offered. */
export function suggestionLabel(suggestion: ChatSuggestion): string | null {
  if (suggestion.label) return suggestion.label;
  const words = wordsOf(suggestion);
  if (words === null) return null;
  // An unknown or missing destination only drops the place; the words stand alone.
  const place = PLACES.get(suggestion.destination)?.();
  return place ? `${words} ${place}` : words;
}

function wordsOf({ type, mode, behavior, rules = [], directories = [] }: ChatSuggestion): string | null {
  if (type === 'session') return t('Permitir nesta sessão');
  // A mode without words here is shown by its own value; only a missing one gives null.
  if (type === 'setMode') return CHANGES.get(mode)?.() ?? mode ?? null;
  if (type === 'addDirectories') return t('Liberar {0}', directories.map(basename).join(', '));
  if (type !== 'addRules' || behavior === 'deny') return null;
  // A rule for `Bash` with the content 'npm test' reads 'Bash(npm test)'; one without content is
  // just 'Bash'.
  const named = rules.map(({ toolName, ruleContent }) => (ruleContent ? `${toolName}(${ruleContent})` : toolName));
  return t('Sempre permitir {0}', named.join(', '));
}
