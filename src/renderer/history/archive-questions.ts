// What is asked before a workspace leaves the list, and before it goes for good.

import { t } from '../base/i18n.ts';
import { hicon, ICONS } from '../ui/icons.ts';
import { ask, type AskButton } from '../ui/sheet.ts';

/**
 * With five titles the text counts 5 agents, names the first three and ends in '…'.
 */
const MOST_NAMES = 3;

function workingText(working: readonly string[]): string {
  const names = working
    .slice(0, MOST_NAMES)
    .map((title) => t('"%@"', title))
    .join(', ');
  // The plural form would also take an empty list, so confirmArchive adds this text only when
  // something works.
  return working.length === 1
    ? t('%@ ainda está trabalhando.', names)
    : t('%lld agentes ainda estão trabalhando: %@%@.', working.length, names, working.length > MOST_NAMES ? '…' : '');
}

/** `working`: the titles of its cards that work now. null: nothing is to happen. */
export async function confirmArchive(
  name: string,
  working: readonly string[],
): Promise<'keep' | 'stop' | 'delete' | null> {
  const message = t(
    'O espaço sai da lista e vai para Arquivados, com o layout, as notas e o histórico. Dá para restaurar tudo depois, cada cartão retomando a sua conversa.',
  );
  // Each answer sits beside its button, so the position that ask returns can be turned back into
  // the answer whichever buttons are offered. With nothing at work there is nothing to keep, and
  // plain archiving is told as 'stop'.
  const choices: ['keep' | 'stop' | 'delete', AskButton][] =
    working.length > 0
      ? [
          ['keep', { label: t('Arquivar e deixar terminar'), kind: 'primary', name: 'keep' }],
          ['stop', { label: t('Arquivar e parar os agentes'), kind: 'secondary', name: 'stop' }],
        ]
      : [['stop', { label: t('Arquivar'), kind: 'primary', name: 'archive' }]];
  // Deleting comes last in both cases: position 2 when cards work, position 1 when none does.
  choices.push(['delete', { label: t('Excluir de vez…'), kind: 'danger-secondary', name: 'delete' }]);
  const chosen = await ask({
    icon: hicon('archive', 20, 1.6),
    title: t('Arquivar "%@"?', name),
    message: working.length > 0 ? `${message}\n\n${workingText(working)}` : message,
    name: 'archive-workspace',
    buttons: choices.map(([, button]) => button),
    cancel: t('Cancelar'),
  });
  // A position without an entry, as when no button was chosen, becomes null. The lookup must use
  // the same array, in the same order, as the buttons above.
  return choices[chosen]?.[0] ?? null;
}

/** `extra`: what else is to be chosen. */
export async function confirmDeleteForever(name: string, extra?: HTMLElement): Promise<boolean> {
  const chosen = await ask({
    icon: ICONS.warning,
    title: t('Excluir "%@" de vez?', name),
    message: t(
      'O layout, as notas e o histórico vão para a Lixeira e as sessões dele terminam. As conversas dos agentes continuam salvas nos servidores.',
    ),
    name: 'delete-workspace',
    danger: true,
    stacked: true,
    extra,
    buttons: [{ label: t('Excluir'), kind: 'danger', name: 'confirm' }],
    cancel: t('Cancelar'),
  });
  // There is one button, at position 0; whatever else comes back counts as a no.
  return chosen === 0;
}
