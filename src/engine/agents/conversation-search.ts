// All conversations that the coding agents of a machine keep, whatever their folder and account.
import type { AccountAgent } from '../../shared/agent-accounts.ts';
import type { CodingAgent } from '../../shared/coding-agents.ts';
import type { TailMessage } from '../../shared/history.ts';
import type { Target } from '../../shared/target.ts';
import type { Places } from '../terminals/places.ts';
import type { Accounts } from './accounts.ts';
import type { Conversations } from './conversations.ts';
import type { FoundConversation } from './kept-conversation.ts';

const AGENTS: readonly AccountAgent[] = ['claude', 'codex'];

/**
 * Carries agent, machine and account along with what was found, which are the things `tail` needs
 * to reach the conversation again.
 */
export interface LocatedConversation extends FoundConversation {
  readonly agent: AccountAgent;
  readonly target: Target;
  /** null: the main one. */
  readonly account: string | null;
}

/**
 * Asks each agent's reader once per account and marks every result with where it came from.
 */
export class ConversationSearch {
  private readonly accounts: Accounts;
  private readonly conversations: Conversations;

  constructor(accounts: Accounts, conversations: Conversations) {
    this.accounts = accounts;
    this.conversations = conversations;
  }

  /**
   * All searches run at the same time, and one that fails makes the whole call fail. The results
   * stay grouped by agent and account, not sorted by time.
   */
  async on(places: Places, target: Target): Promise<LocatedConversation[]> {
    const place = await places.of(target);
    const searches = AGENTS.flatMap((agent) =>
      [undefined, ...this.accounts.of(agent, target)].map(async (account) => {
        const found = await this.conversations.all(place, agent, account);
        return found.map((one) => ({ ...one, agent, target, account: account?.id ?? null }));
      }),
    );
    return (await Promise.all(searches)).flat();
  }

  /**
   * Here the main account is one left out, where a found conversation has null.
   */
  async tail(
    places: Places,
    { target, agent, account, id }: { target: Target; agent: CodingAgent; account?: string | undefined; id: string },
  ): Promise<TailMessage[]> {
    return this.conversations.tail(await places.of(target), agent, this.accounts.find(account), id);
  }
}
