// Agents that start again in another account, while their cards stay as they are.
import { codingAgent } from '../../shared/coding-agents.ts';
import { changeNode, without } from '../../shared/draft.ts';
import { report } from '../../shared/report.ts';
import { paneIn } from '../sessions/held-pane.ts';
import type { TerminalCard, TerminalCards } from '../sessions/terminal-cards.ts';
import type { Place, Places } from '../terminals/places.ts';
import type { Workspaces } from '../workspaces/index.ts';
import type { Accounts } from './accounts.ts';
import type { AgentStarts } from './agent-starts.ts';
import type { CardConversations } from './card-conversations.ts';
import type { Conversations } from './conversations.ts';
import { machineFiles } from './local-files.ts';
import type { RunningAgents } from './running-agents.ts';

export interface RestartsOptions {
  readonly workspaces: Pick<Workspaces, 'change'>;
  readonly places: Places;
  readonly cards: TerminalCards;
  readonly accounts: Accounts;
  readonly starts: AgentStarts;
  readonly running: RunningAgents;
  readonly conversations: Conversations;
  readonly known: CardConversations;
  /** Starts the agent of a card's chat again, if there is one. */
  inChat(card: string): void;
}

export class Restarts {
  private readonly options: RestartsOptions;

  constructor(options: RestartsOptions) {
    this.options = options;
  }

  /** The card has been given another account; before, its agent ran in the account `from`. */
  async moved(id: string, from: string | undefined, carry: boolean): Promise<void> {
    const { cards, places, known } = this.options;
    const card = cards.get(id);
    const agent = codingAgent(card?.terminal.agent);
    if (!card || !agent) return;
    const place = await places.of(card.terminal.target);
    const conversation = carry ? await this.carried(card, from, place) : null;
    known.set(id, { agent, account: card.terminal.account ?? null, conversation });
    await this.restart(card, place);
  }

  /** The cards of an account go back to the main one, with their conversations: nobody finds them in a forgotten folder. */
  async leave(account: string): Promise<void> {
    const { cards, workspaces } = this.options;
    for (const { id, workspace } of [...cards.all()].filter(({ terminal }) => terminal.account === account)) {
      workspaces.change(workspace, (draft) => {
        changeNode(draft, id, (node) => ({ ...node, terminal: without(node.terminal!, 'account') }));
      });
      // a server that cannot be reached now starts it there later
      await this.moved(id, account, true).catch(report);
    }
  }

  /** Copies the conversation into the new account's folder; null when there is none. */
  private async carried(card: TerminalCard, from: string | undefined, place: Place): Promise<string | null> {
    const { accounts, running, conversations, known } = this.options;
    const [before, after] = [accounts.find(from), accounts.find(card.terminal.account)];
    const agents = (await running.on(card.terminal.target)).filter((one) => one.card.id === card.id);
    const was = { ...card, terminal: { ...card.terminal, account: from } } as TerminalCard;
    const found = await running.conversations(agents.map((one) => ({ ...one, card: was })));
    const id = found.get(card.id) ?? known.get(card.id)?.conversation;
    const path = id && (await conversations.fileOf(place, 'claude', before, id));
    if (!path || before?.id === after?.id) return path ? id : null;
    const folder = await conversations.rootOf(place, 'claude', after);
    return (await machineFiles(place.machine).carry(path, folder)) ? id : null;
  }

  private async restart({ id, terminal }: TerminalCard, place: Place): Promise<void> {
    const { starts, running } = this.options;
    const agent = (await running.on(terminal.target)).find(({ card }) => card.id === id);
    if (!agent) return this.options.inChat(id); // without one, it starts in its new account when somebody opens it
    const start = await starts.start(id, terminal, place);
    if (start) await paneIn(place, agent.session.server, agent.running.pane).restart(start);
  }
}
