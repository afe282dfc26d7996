/*
 * Passes changes in accounts, servers, preferences and theme on to what displays them. Terminal
 * labels get their account badge through a hook that looks the account up on each call, so an
 * account change only has to tell the labels to look again. The settings are refreshed along with
 * them.
 */
import { machinesChanged } from '../../agents/machine-pickers.ts';
import { t } from '../../base/i18n.ts';
import { machineChoices } from '../../machines/choices.ts';
import { allTerminals } from '../../terminals/all-terminals.ts';
import { accountBadgeHook, type TerminalBadge } from '../../terminals/badges.ts';
import type { Parts } from '../parts.ts';

/** Cards, sheets and settings show the agents' accounts and their machines as they are now. */
export function followAccounts(
  app: Parts<'accounts' | 'engineSettings' | 'preferences' | 'servers' | 'settings' | 'theme'>,
): void {
  const { accounts, engineSettings, preferences, servers, settings, theme } = app;
  const accountsPage = () => settings.currentPage === 'agents' && settings.refresh();

  accountBadgeHook.badge = ({ terminal }) =>
    terminal?.account && accounts.enabled ? badge(app, terminal.account) : null;
  accounts.onChange(() => {
    for (const terminal of allTerminals) terminal.labels.externalChanged();
    accountsPage();
  });

  // Holds the last machine choices as text. Even an empty list is written `[]`, so the first
  // server change always differs from this start value.
  let known = '';
  servers.onChange(() => {
    const machines = JSON.stringify(machineChoices(servers));
    // Server changes that leave the choices the same stop here, sparing the pickers and the
    // settings page a rebuild.
    if (machines === known) return;
    known = machines;
    machinesChanged();
    accountsPage();
  });

  preferences.changed.on(() => settings.refresh());
  engineSettings.answered.on(() => settings.refresh());
  theme.changed.on(() => settings.retheme());
}

function badge({ accounts }: Parts<'accounts'>, id: string): TerminalBadge | null {
  const account = accounts.byId(id);
  // Before the accounts are known, a failed lookup proves nothing, so no badge is shown rather
  // than one for a missing account.
  if (!accounts.known) return null;
  if (!account) {
    const detail = t('A conta deste cartão não existe neste computador: o agente abre na conta Principal.');
    return { text: t('Conta ausente'), icon: 'account', color: 'waiting', detail };
  }
  const { name, folder } = account;
  return { text: name, icon: 'account', color: 'teal', detail: t('Conta do agente: %@ (%@)', name, folder) };
}
