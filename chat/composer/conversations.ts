// The menu of "/resume": the saved conversations of the agent's folder.
import type { ChatConversation } from '../../src/shared/chat.ts';
import { byId } from '../element.ts';
import { post } from '../link.ts';
import { openMenu } from '../menus/menu.ts';
import { LOCALE, t } from '../texts.ts';

const DATE = new Intl.DateTimeFormat(LOCALE, { dateStyle: 'short', timeStyle: 'short' });

let awaited = false;

const show = (list: readonly ChatConversation[], empty: string): void =>
  openMenu(
    byId('field'),
    list.map(({ id, title, updated }) => ({ name: title, detail: DATE.format(updated), value: id })),
    (id) => post({ type: 'resume', id }),
    { list: true, empty },
  );

export function awaitConversations(): void {
  awaited = true;
  show([], t('Procurando conversas…'));
}

/** The list came. One that nobody asked for is left aside. */
export function showConversations(list: readonly ChatConversation[]): void {
  if (!awaited) return;
  awaited = false;
  show(list, t('Nenhuma outra conversa salva nesta pasta'));
}
