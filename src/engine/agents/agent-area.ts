// What the window asks about coding agents: their conversations, those started by hand, and names for their cards.
import { conversationID } from '../../shared/agent-command.ts';
import { PRINCIPAL } from '../../shared/agent-accounts.ts';
import { codingAgent, type CodingAgent } from '../../shared/coding-agents.ts';
import type { ConversationLocation, SavedConversation } from '../../shared/conversations.ts';
import { changeNode, without } from '../../shared/draft.ts';
import type { RecordOf } from '../../shared/record.ts';
import { parseTarget } from '../../shared/target.ts';
import { bool, optStr, ProtocolError, str } from '../../shared/validate.ts';
import { newsFromApp } from '../chat/from-agent.ts';
import { method, noParams, params, told, type EngineArea } from '../method.ts';
import type { TerminalCard, TerminalCards } from '../sessions/terminal-cards.ts';
import type { Places } from '../terminals/places.ts';
import type { Workspaces } from '../workspaces/index.ts';
import type { Accounts, StoredAccount } from './accounts.ts';
import type { AgentStarts } from './agent-starts.ts';
import type { AgentWatch } from './agent-watch.ts';
import type { CardConversations } from './card-conversations.ts';
import type { Conversations } from './conversations.ts';
import type { Conversions } from './conversions.ts';
import type { Messages } from './messages.ts';
import type { RunningAgents } from './running-agents.ts';

export interface AgentAreaOptions {
  readonly workspaces: Pick<Workspaces, 'change'>;
  readonly places: Places;
  readonly cards: TerminalCards;
  readonly accounts: Accounts;
  readonly conversations: Conversations;
  readonly known: CardConversations;
  readonly running: RunningAgents;
  readonly watch: AgentWatch;
  readonly conversions: Conversions;
  readonly messages: Messages;
  readonly starts: Pick<AgentStarts, 'briefing'>;
  /** Makes a title of what the person wrote. */
  title(prompts: readonly string[]): Promise<string>;
}

const FEATURES = ['agents', 'moreAgents', 'terminalOptions', 'resumeSessions', 'convert', 'chatNaming'];

export function parseAgent(value: unknown, path: string): CodingAgent {
  const agent = codingAgent(value);
  if (agent) return agent;
  throw new ProtocolError(`${path}: agente desconhecido`);
}

export function parseConversation(value: unknown, path: string): string {
  const id = conversationID(str(value, path));
  if (id) return id;
  throw new ProtocolError(`${path}: não é o id de uma conversa`);
}

/** Where conversations are looked for. */
const PLACE = { agent: parseAgent, target: parseTarget, directory: str, account: optStr };

type Asked = RecordOf<typeof PLACE>;

export class AgentArea {
  readonly area: EngineArea;
  private readonly options: AgentAreaOptions;
  /** Cards that are being named by themselves, or could not be. */
  private readonly naming = new Set<string>();

  constructor(options: AgentAreaOptions) {
    this.options = options;
    const { watch } = options;
    this.area = {
      features: FEATURES,
      methods: this.methods(),
      greet: () => watch.start(),
      clientGone: () => watch.stop(),
      dispose: () => watch.stop(),
    };
  }

  /** Names a new card after its first message, unless the person has done so. */
  async nameByItself({ id, terminal, workspace }: TerminalCard): Promise<void> {
    if (!terminal.autoName || this.naming.has(id)) return;
    this.naming.add(id); // after a failure it stays there: no agent is asked over and over
    const title = await this.titleOf(id);
    if (!title) this.naming.delete(id);
    else if (this.options.cards.get(id)?.terminal.autoName) this.rename(workspace, id, title);
  }

  /** The card's title is settled. */
  keepTitle(workspace: string, id: string): void {
    this.options.workspaces.change(workspace, (draft) => {
      changeNode(draft, id, (node) =>
        node.terminal ? { ...node, terminal: without(node.terminal, 'autoName') } : node,
      );
    });
  }

  private methods(): EngineArea['methods'] {
    const { watch, conversions } = this.options;
    return {
      'conversations.list': method(params({ ...PLACE, untitled: bool }), async (asked) => ({
        conversations: await this.list(asked, asked.untitled),
      })),
      'conversations.locate': method(params({ ...PLACE, id: parseConversation }), (asked) =>
        this.locate(asked, asked.id),
      ),
      'agents.external': method(noParams, () => watch.state),
      'terminal.external': method(params({ node: str }), ({ node }) => conversions.look(node)),
      'terminal.convert': method(params({ node: str, waitForIdle: bool }), ({ node, waitForIdle }) =>
        conversions.start(node, waitForIdle),
      ),
      'terminal.send': method(params({ workspace: str, node: str, text: str }), ({ node, text }) =>
        this.options.messages.send(node, text),
      ),
      'terminal.brief': method(params({ node: str }), async ({ node }) => {
        const { cards, messages, starts } = this.options;
        const card = cards.get(node);
        const text = card && (await starts.briefing(card.terminal));
        if (text) await messages.send(node, newsFromApp(text));
      }),
      'terminal.name': method(params({ node: str }), async ({ node: id }) => {
        const card = this.options.cards.get(id);
        const title = card && (await this.titleOf(id));
        if (!title) throw told('empty', 'Ainda não há mensagens suas neste cartão para dar um nome.');
        this.rename(card.workspace, id, title);
        return { title };
      }),
    };
  }

  private accountFor({ agent, account }: Asked): StoredAccount | undefined {
    if (!account || account === PRINCIPAL) return undefined;
    const found = this.options.accounts.get(account);
    if (found.agent !== agent) throw told('refused', 'Esta conta é de outro agente.');
    return found;
  }

  private async list(asked: Asked, untitled: boolean): Promise<SavedConversation[]> {
    const { places, conversations, running } = this.options;
    const place = await places.of(asked.target);
    const kept = await conversations.list(place, asked.agent, this.accountFor(asked), asked.directory);
    const { target, agent } = asked;
    const owners = kept.length > 0 ? await running.owners(target, agent) : new Map<string, TerminalCard>();
    return kept
      .filter(({ title }) => untitled || title !== '')
      .map(({ id, title, updated }) => {
        const card = owners.get(id);
        const owner = card && { owner: { title: card.title, workspace: card.workspace, node: card.id } };
        return { id, title, updated: new Date(updated).toISOString(), ...owner };
      });
  }

  /** An agent that keeps its conversations to itself tells the person when there is no such one. */
  private async locate(asked: Asked, id: string): Promise<ConversationLocation> {
    const { places, conversations } = this.options;
    const place = await places.of(asked.target);
    const here = await conversations.realPath(place, asked.directory);
    if (!conversations.canRead(asked.agent)) return { reached: true, folder: here ?? asked.directory, inFolder: true };
    const folder = await conversations.folderOf(place, asked.agent, this.accountFor(asked), id);
    return { reached: true, ...(folder && { folder }), inFolder: folder !== null && folder === here };
  }

  /** null when nothing has been said in the card yet. */
  private async titleOf(id: string): Promise<string | null> {
    const { cards, known, places, conversations, accounts, running } = this.options;
    const card = cards.get(id);
    if (!card) return null;
    const agents = (await running.on(card.terminal.target)).filter((one) => one.card.id === id);
    const found = (await running.conversations(agents)).get(id) ?? known.get(id)?.conversation;
    const agent = agents[0]?.running.agent ?? codingAgent(card.terminal.agent);
    if (!found || !agent) return null;
    const place = await places.of(card.terminal.target);
    const prompts = await conversations.prompts(place, agent, accounts.find(card.terminal.account), found);
    return prompts.length > 0 ? this.options.title(prompts) : null;
  }

  private rename(workspace: string, id: string, title: string): void {
    this.options.workspaces.change(workspace, (draft) => {
      changeNode(draft, id, (node) => ({
        ...node,
        title,
        ...(node.terminal && { terminal: without(node.terminal, 'autoName') }),
      }));
    });
  }
}
