/*
 * Builds the line with a dot and a short text that both the rows of the list and the detail show
 * for a conversation.
 */
import type { SessionEntry } from '../../shared/history.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';

/** Where a conversation stands: in a card, in a history, or outside the app. */
export function statusLine(
  { status, workspace, inArchivedWorkspace }: SessionEntry,
  host: { workspaceName(id: string): string },
): HTMLElement {
  const name = workspace === null ? '' : host.workspaceName(workspace);
  const el = h('div', 'talk-status');
  // Functions, so that just the text for this status is made.
  const text = {
    open: () => t('Aberta · %@', name),
    archived: () => (inArchivedWorkspace ? t('Espaço arquivado · %@', name) : t('Arquivada · %@', name)),
    outside: () => t('Começou fora do Kestrun'),
  }[status];
  // An open one borrows the class of a running machine; the others are styled by their status.
  el.append(h('span', status === 'open' ? 'dot running' : `dot ${status}`), h('span', 'cut', text()));
  return el;
}
