// Some agents cannot learn by themselves what stands around their card. The window says so when it matters, and offers to tell
// them: only the person sees whether the agent takes a message now.

import { agentTraits, canBeginWith, codingAgent, mustBeTold, type CodingAgent } from '../../../shared/coding-agents.ts';
import { report } from '../../../shared/report.ts';
import { api } from '../../base/api.ts';
import { has } from '../../base/features.ts';
import { t } from '../../base/i18n.ts';
import type { Board } from '../../canvas/board.ts';
import type { ToastAction } from '../../ui/toasts.ts';
import type { Parts } from '../parts.ts';

type Told = Parts<'intents' | 'toasts'>;
type Made = Parameters<Parameters<Told['intents']['made']['on']>[0]>[0];

export function tellAgents(app: Told): void {
  app.intents.made.on((made) => {
    for (const card of concerned(made)) {
      const agent = unaware(made.board, card);
      if (agent) app.toasts.show(news(made, agentTraits(agent).label), 'info', telling(app, made.board, card));
    }
  });
}

/** The cards whose agents would have to know of the change. */
function concerned({ board, created, intent }: Made): readonly string[] {
  switch (intent.kind) {
    case 'createTerminal': {
      const agent = codingAgent(intent.agent);
      return intent.maestro && agent && !canBeginWith(agent) ? created : [];
    }
    case 'setRole':
      return intent.role === null ? [] : [intent.node];
    case 'connectNodes': {
      const { connections } = board.store.view;
      const isFirst = (card: string) => connections.filter(({ from, to }) => from === card || to === card).length === 1;
      return [intent.from, intent.to].filter(isFirst);
    }
    default:
      return [];
  }
}

function news({ intent }: Made, agent: string): string {
  if (intent.kind === 'createTerminal') return t('O %@ ainda não sabe que é o Maestro.', agent);
  if (intent.kind === 'setRole') return t('O %@ ainda não sabe do seu papel.', agent);
  return t('O %@ ainda não sabe que pode usar os cartões ligados.', agent);
}

function unaware(board: Board, card: string): CodingAgent | null {
  const agent = codingAgent(board.cards.get(card)?.node.terminal?.agent);
  return has('agentCommands') && agent && mustBeTold(agent) ? agent : null;
}

/** Undefined for agents that learn it by themselves. */
export function telling({ toasts }: Pick<Told, 'toasts'>, board: Board, node: string): ToastAction | undefined {
  const tell = async (): Promise<void> => {
    const reply = await api.request('terminal.brief', { node });
    if ('err' in reply) toasts.show(reply.err.msg, 'error');
  };
  return unaware(board, node) ? { label: t('Contar a ele'), run: () => void tell().catch(report) } : undefined;
}
