/*
 * Builds the menu entries that move a terminal card to another agent account, and carries out the
 * choice. Picking an entry opens a question, and its answer becomes one setTerminalAccount intent
 * for the card. Cancelling sends nothing. Whether the question offers to take the conversation
 * along depends on the agent in the card's terminal.
 */
import { PRINCIPAL, type AgentAccount } from '../../../shared/agent-accounts.ts';
import { report } from '../../../shared/report.ts';
import { t } from '../../base/i18n.ts';
import type { Board } from '../../canvas/board.ts';
import type { TerminalCard } from '../../terminals/card.ts';
import { ICONS } from '../../ui/icons.ts';
import type { MenuEntry } from '../../ui/menu.ts';
import { ask, type AskButton } from '../../ui/sheet.ts';
import type { Parts } from '../parts.ts';

/** The accounts that the card's agent can run in on its machine; none when there is only the main one. */
export function accountEntries(app: Parts<'accounts' | 'intents'>, board: Board, card: TerminalCard): MenuEntry[] {
  const { accounts } = app;
  const spec = card.node.terminal;
  const offered = accounts.enabled ? accounts.of(spec?.agent, card.target) : [];
  if (offered.length === 0) return [];
  const current = accounts.byId(spec?.account);
  const entry = (label: string, account: AgentAccount | null): MenuEntry => ({
    label,
    checked: account === current,
    run: () => void switchAccount(app, board, card, account).catch(report),
  });
  // Here null stands for the main account; it becomes PRINCIPAL only in the intent.
  return [entry(t('Principal'), null), ...offered.map((account) => entry(account.name, account))];
}

/** The agent starts again in the other account. Only Claude Code's conversations can go along. */
async function switchAccount(
  { intents }: Parts<'intents'>,
  board: Board,
  card: TerminalCard,
  account: AgentAccount | null,
): Promise<void> {
  const carries = card.node.terminal?.agent === 'claude';
  // The sheet has one primary button: carry where it is offered, otherwise this one.
  const fresh: AskButton = { label: t('Começar uma nova'), kind: carries ? 'secondary' : 'primary', name: 'fresh' };
  const carry: AskButton = { label: t('Levar a conversa'), kind: 'primary', name: 'carry' };
  const buttons = carries ? [carry, fresh] : [fresh];
  const chosen = await ask({
    icon: ICONS.computer,
    title: t('Passar este cartão para a conta “%@”?', account?.name ?? t('Principal')),
    message: carries
      ? t(
          'O agente recomeça na outra conta. Levar a conversa copia a conversa atual para a pasta dessa conta e continua nela.',
        )
      : t('O agente recomeça na outra conta, numa conversa nova (o Codex não leva a conversa entre contas).'),
    name: 'account-switch',
    buttons,
    cancel: t('Cancelar'),
  });
  // The answer is an index into buttons. One that fits no button, as after a cancel, gives
  // undefined, and the card stays as it is.
  const button = buttons[chosen];
  if (!button) return;
  intents.send(board, {
    kind: 'setTerminalAccount',
    node: card.id,
    account: account?.id ?? PRINCIPAL,
    ...(button === carry && { carry: true }),
  });
}
