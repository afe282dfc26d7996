// Every conversation with a coding agent that is known: of cards on canvases, of closed cards, and those that were begun
// outside the app. Machines are searched when the person asks; what was found before is there at once.

import { agentTraits, codingAgent, type CodingAgent } from '../../shared/coding-agents.ts';
import type { Reopened, TailMessage } from '../../shared/history.ts';
import type { IntentOf } from '../../shared/intents.ts';
import { report } from '../../shared/report.ts';
import { LOCAL, machineKey, type Target } from '../../shared/target.ts';
import { newTabPlacement, showsTabs } from '../../shared/tabs.ts';
import type { Frame, Node, TerminalSpec, Workspace } from '../../shared/workspace.ts';
import type { CardConversations } from '../agents/card-conversations.ts';
import type { ConversationSearch, LocatedConversation } from '../agents/conversation-search.ts';
import { saidLine } from '../agents/json-text.ts';
import { fullPath } from '../full-path.ts';
import type { Events } from '../method.ts';
import type { Places } from '../terminals/places.ts';
import type { Workspaces } from '../workspaces/index.ts';
import type { ClosedCards } from './closed-cards.ts';
import { hasTerminal } from './farewells.ts';

export interface AllSessionsOptions {
  readonly workspaces: Workspaces;
  readonly closed: ClosedCards;
  readonly places: Places;
  readonly search: ConversationSearch;
  readonly known: CardConversations;
  /** The conversations of agents that the person has started in their terminals, by card. */
  byHand(target: Target): Promise<ReadonlyMap<string, string>>;
  readonly events: Events;
  /** The aliases of the person's servers, in their order. */
  servers(): readonly string[];
}

export interface Resuming extends Omit<IntentOf<'createTerminal'>, 'kind' | 'chat'> {
  readonly workspace: string;
  readonly conversation: string;
  /** It goes on as a chat. */
  readonly chat: boolean;
}

/** A card that has, or had, a conversation. */
interface Holder {
  readonly node: Node & { readonly terminal: TerminalSpec };
  readonly workspace: string;
  readonly status: 'open' | 'archived';
  readonly inArchivedWorkspace: boolean;
  /** When it was closed; for an open card now. */
  readonly at: number;
  readonly preview: string | null;
}

/** A frame holds some MB. */
const MOST_OUTSIDE = 5000;

const keyOf = (target: Target, agent: CodingAgent, id: string): string => `${machineKey(target)} ${agent} ${id}`;

export class AllSessions {
  private readonly options: AllSessionsOptions;
  /** As each machine was last searched. */
  private readonly found = new Map<string, readonly LocatedConversation[]>();
  private readonly byHand = new Map<string, ReadonlyMap<string, string>>();
  private readonly scanning = new Map<string, Target>();
  private readonly homes = new Map<string, string>();

  constructor(options: AllSessionsOptions) {
    this.options = options;
  }

  list(scan: boolean): object {
    const targets = [LOCAL, ...this.options.servers().map((alias): Target => ({ kind: 'host', alias }))];
    if (scan) for (const target of targets) this.scan(target);
    return { ...this.entries(), targets, scanning: [...this.scanning.values()] };
  }

  /** The end of one. */
  tail(which: Parameters<ConversationSearch['tail']>[1]): Promise<TailMessage[]> {
    return this.options.search.tail(this.options.places, which);
  }

  /** What the card's agent said last, in one line; empty when nobody can tell. */
  async lastWords({ id, terminal: { target } }: Holder['node']): Promise<string> {
    const { known, places } = this.options;
    const { account, agent, conversation } = known.get(id) ?? {};
    if (!agent || !conversation || !places.isConnected(target)) return '';
    const messages = await this.tail({ target, agent, account: account ?? undefined, id: conversation });
    return saidLine(messages.findLast(({ mine }) => !mine)?.text ?? '');
  }

  /** Goes on with a conversation in a new card, and answers where that is. */
  resume({ workspace, chat, ...card }: Resuming): Reopened {
    const { events, workspaces } = this.options;
    const { rev, workspace: now } = workspaces.open(workspace);
    const intent = { kind: 'createTerminal', ...card, ...(chat && { chat }), ...tabFor(now, card.frame) } as const;
    const { node } = workspaces.intent(workspace, rev, intent);
    events.send('history.sessions.changed', {});
    return { workspace, nodes: [node!] };
  }

  private scan(target: Target): void {
    const key = machineKey(target);
    if (this.scanning.has(key)) return;
    this.scanning.set(key, target);
    this.search(target)
      .then(
        (found) => this.found.set(key, found),
        (error: unknown) => target.kind === 'local' && report(error), // a server may be off
      )
      .finally(() => {
        this.scanning.delete(key);
        this.options.events.send('history.sessions.changed', {});
      });
  }

  private async search(target: Target): Promise<LocatedConversation[]> {
    const { byHand, places, search } = this.options;
    this.homes.set(machineKey(target), (await places.of(target)).home);
    const inTerminals = byHand(target).then((cards) => this.byHand.set(machineKey(target), cards));
    const [found] = await Promise.all([search.on(places, target), inTerminals.catch(report)]);
    return found;
  }

  /** `older`: how many are left out. */
  private entries(): { entries: object[]; older: number } {
    const conversations = new Map(
      [...this.found.values()]
        .flat()
        .map((conversation) => [keyOf(conversation.target, conversation.agent, conversation.id), conversation]),
    );
    const held = new Set<string>();
    const cards = this.holders().flatMap((holder): object[] => {
      const { id, title, terminal } = holder.node;
      const agent = codingAgent(terminal.agent);
      if (!agent) return [];
      const conversation = this.options.known.get(id)?.conversation ?? null;
      const key = keyOf(terminal.target, agent, conversation ?? '');
      held.add(key);
      const known = { folder: this.folderOf(terminal), title, updated: holder.at, ...conversations.get(key) };
      return [ofCard(holder, agent, conversation, known)];
    });
    const outside = [...conversations]
      .filter(([key, { title }]) => !held.has(key) && title !== '')
      .map(([, conversation]) => conversation)
      .toSorted((one, other) => other.updated - one.updated);
    const listed = outside.slice(0, MOST_OUTSIDE);
    const cardOf = new Map([...this.byHand.values()].flatMap((cards) => [...cards].map(([card, id]) => [id, card])));
    const others = listed.map((one) => ({ ...begunOutside(one), ...this.shownIn(cardOf.get(one.id)) }));
    return { entries: [...cards, ...others], older: outside.length - listed.length };
  }

  /** Nobody else may go on with a conversation while it goes on in a card. */
  private shownIn(node: string | undefined): object {
    const workspace = node === undefined ? null : this.options.workspaces.workspaceOf(node);
    return workspace === null ? {} : { status: 'open', workspace, node };
  }

  /** As conversations name it, as far as the machine has been searched. */
  private folderOf({ target, directory }: TerminalSpec): string | null {
    const home = this.homes.get(machineKey(target));
    return home ? fullPath(directory || '~', home) : (directory ?? null);
  }

  private holders(): Holder[] {
    const { workspaces, closed } = this.options;
    const now = Date.now();
    const listed = workspaces.list().map(({ id }) => ({ id, inArchivedWorkspace: false, at: now }));
    const archived = workspaces.archived().map(({ id, at }) => ({ id, inArchivedWorkspace: true, at }));
    return [...listed, ...archived].flatMap(({ id: workspace, inArchivedWorkspace, at }) => {
      const place = { workspace, inArchivedWorkspace };
      const status = inArchivedWorkspace ? 'archived' : 'open';
      const standing = workspaces.find(workspace)!.nodes.filter(hasTerminal);
      return [
        ...standing.map((node): Holder => ({ node, ...place, status, at, preview: null })),
        ...closed
          .of(workspace)
          .flatMap(({ node, closedAt, preview }): Holder[] =>
            hasTerminal(node) ? [{ node, ...place, status: 'archived', at: closedAt, preview }] : [],
          ),
      ];
    });
  }
}

/** In the tabs view a new card opens beside the tab that the person is in. */
function tabFor(workspace: Workspace, frame: Frame): Partial<IntentOf<'createTerminal'>> {
  if (!showsTabs(workspace)) return {};
  const { origin, ...place } = newTabPlacement(workspace, frame);
  return { ...place, frame: { ...frame, ...origin } };
}

/** The person knows it by the name of its card, once that has one of its own. Both can be searched for. */
function ofCard(
  { node, workspace, status, inArchivedWorkspace, preview }: Holder,
  agent: CodingAgent,
  conversation: string | null,
  { folder, title: said, updated }: { folder: string | null; title: string; updated: number },
): object {
  const { target, chat, account } = node.terminal;
  const named = node.title !== '' && !node.title.startsWith(agentTraits(agent).label);
  const [title, line] = named ? [node.title, said === node.title ? null : said] : [said || node.title, null];
  return {
    ...{ id: node.id, title, agent, target, folder, updated: new Date(updated).toISOString() },
    ...{ status, workspace, inArchivedWorkspace, node: node.id, conversation, preview: preview ?? line, chat },
    ...(account && { account }),
  };
}

function begunOutside({ id, title, agent, target, folder, updated, account }: LocatedConversation): object {
  return {
    ...{ id: keyOf(target, agent, id), title, agent, target, folder },
    updated: new Date(updated).toISOString(),
    ...{ status: 'outside', conversation: id },
    ...(account && { account }),
  };
}
