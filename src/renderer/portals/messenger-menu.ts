/*
 * Makes the menu entries that let agents use the messenger in a portal and set how freely they may
 * send. The present values come from the node's record when the entries are made, and a pick hands
 * `set` just the one field that changes.
 */
import type { Node } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import { CardIcon, cardIcon } from '../ui/icons/card-icons.ts';
import type { MenuEntry } from '../ui/menu.ts';
import type { PortalFields } from './host.ts';

/** What agents may do with the WhatsApp that a portal shows. */
export function messengerEntries({ browser }: Node, set: (fields: PortalFields) => void): MenuEntry[] {
  const allowed = browser?.whatsapp === true;
  // A record without a choice counts as 'ask', so that entry has the check mark.
  const now = browser?.agentSend ?? 'ask';
  const choice = (agentSend: typeof now, label: string): MenuEntry => {
    return { label, checked: agentSend === now, run: () => set({ agentSend }) };
  };
  const sending: MenuEntry = {
    label: t('Envio pelos agentes'),
    icon: cardIcon(CardIcon.send),
    name: 'agent-send',
    submenu: () => [choice('free', t('Livre')), choice('ask', t('Perguntar')), choice('blocked', t('Bloqueado'))],
  };
  return [
    {
      label: t('Deixar agentes ligados usarem este WhatsApp'),
      icon: cardIcon(CardIcon.whatsApp),
      checked: allowed,
      run: () => set({ whatsapp: !allowed }),
    },
    ...(allowed ? [sending] : []),
  ];
}
