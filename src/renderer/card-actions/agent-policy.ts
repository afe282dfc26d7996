import { effectivePolicy, isShellNode } from '../../shared/maestro.ts';
import type { AgentPolicy, Node } from '../../shared/workspace.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import type { Board } from '../canvas/board.ts';
import type { Intents } from '../canvas/intents.ts';
import type { ServerBook } from '../machines/book.ts';
import { CardIcon, cardIcon } from '../ui/icons/card-icons.ts';
import type { MenuEntry } from '../ui/menu.ts';

const labels = (): [AgentPolicy, string][] => [
  ['free', t('Livre')],
  ['ask', t('Perguntar')],
  ['blocked', t('Bloqueado')],
];

/** Whether agents may run commands in a shell. */
export function policyEntries(
  board: Board,
  node: Node,
  { intents, servers }: { readonly intents: Intents; readonly servers: Pick<ServerBook, 'servers'> },
): MenuEntry[] {
  if (!has('agentCommands') || !isShellNode(node)) return [];
  const now = effectivePolicy(node, servers.servers);
  const choose = (policy: AgentPolicy) => intents.send(board, { kind: 'setAgentCommands', node: node.id, policy });
  return [
    {
      label: t('Comandos de agentes'),
      icon: cardIcon(now === 'free' ? CardIcon.terminal : 'lock.shield'),
      name: 'agent-commands',
      submenu: () => labels().map(([policy, label]) => ({ label, checked: policy === now, run: () => choose(policy) })),
    },
  ];
}
