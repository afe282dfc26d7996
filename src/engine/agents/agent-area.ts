// What the window asks about coding agents: their conversations, those started by hand, and names for their cards.
import { conversationID } from '../../shared/agent-command.ts';
import { PRINCIPAL } from '../../shared/agent-accounts.ts';
import { codingAgent, type CodingAgent } from '../../shared/coding-agents.ts';
import type { ConversationLocation, SavedConversation } from '../../shared/conversations.ts';
import { changeNode, without } from '../../shared/draft.ts';
import { parseTarget, type Target } from '../../shared/target.ts';
import { bool, obj, optStr, ProtocolError, str } from '../../shared/validate.ts';
import { EngineError, method, type EngineArea } from '../method.ts';
import type { TerminalCard, TerminalCards } from '../sessions/terminal-cards.ts';
import type { Places } from '../terminals/places.ts';
import type { Workspaces } from '../workspaces/index.ts';
import type { Accounts, StoredAccount } from './accounts.ts';
import type { AgentWatch } from './agent-watch.ts';
import type { CardConversations } from './card-conversations.ts';
import type { Conversations } from './conversations.ts';
import type { Conversions } from './conversions.ts';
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
  /** Makes a title of what the person wrote. */
  title(prompts: readonly string[]): Promise<string>;
}

interface Asked {
  readonly agent: CodingAgent;
  readonly target: Target;
  readonly directory: string;
  readonly account: string | null;
}

const FEATURES = ['agents', 'moreAgents', 'terminalOptions', 'resumeSessions', 'convert', 'chatNaming'];

/** The window knows this sentence. */
const NOTHING_SAID = 'Ainda não há mensagens suas neste cartão para dar um nome.';

const parseCard = (value: unknown): string => str(obj(value, 'params').node, 'params.node');

function parseAsked(value: unknown): Asked {
  const { agent: name, target, directory, account } = obj(value, 'params');
  const agent = codingAgent(name);
  if (!agent) throw new ProtocolError('params.agent: agente desconhecido');
  const place = { target: parseTarget(target, 'params.target'), directory: str(directory, 'params.directory') };
  return { agent, ...place, account: optStr(account, 'params.account') };
}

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
      'conversations.list': method(
        (value) => ({ ...parseAsked(value), untitled: obj(value, 'params').untitled === true }),
        async (asked) => ({ conversations: await this.list(asked, asked.untitled) }),
      ),
      'conversations.locate': method(
        (value) => {
          const id = conversationID(str(obj(value, 'params').id, 'params.id'));
          if (!id) throw new ProtocolError('params.id: não é o id de uma conversa');
          return { ...parseAsked(value), id };
        },
        (asked) => this.locate(asked, asked.id),
      ),
      'agents.external': method(
        () => null,
        () => watch.state,
      ),
      'terminal.external': method(parseCard, (card) => conversions.look(card)),
      'terminal.convert': method(
        (value) => ({
          card: parseCard(value),
          waitForIdle: bool(obj(value, 'params').waitForIdle, 'params.waitForIdle'),
        }),
        ({ card, waitForIdle }) => conversions.start(card, waitForIdle),
      ),
      'terminal.name': method(parseCard, async (id) => {
        const card = this.options.cards.get(id);
        const title = card && (await this.titleOf(id));
        if (!title) throw new EngineError('refused', NOTHING_SAID);
        this.rename(card.workspace, id, title);
        return { title };
      }),
    };
  }

  private accountFor({ agent, account }: Asked): StoredAccount | undefined {
    if (!account || account === PRINCIPAL) return undefined;
    const found = this.options.accounts.get(account);
    if (found.agent !== agent) throw new EngineError('refused', 'Esta conta é de outro agente.');
    return found;
  }

  private async list(asked: Asked, untitled: boolean): Promise<SavedConversation[]> {
    const { places, conversations } = this.options;
    const place = await places.of(asked.target);
    const kept = await conversations.list(place, asked.agent, this.accountFor(asked), asked.directory);
    const owners = kept.length > 0 ? await this.owners(asked) : new Map<string, TerminalCard>();
    return kept
      .filter(({ title }) => untitled || title !== '')
      .map(({ id, title, updated }) => {
        const card = owners.get(id);
        const owner = card && { owner: { title: card.title, workspace: card.workspace, node: card.id } };
        return { id, title, updated: new Date(updated).toISOString(), ...owner };
      });
  }

  /** The cards in which conversations of this agent are open now. */
  private async owners({ target, agent }: Asked): Promise<Map<string, TerminalCard>> {
    const { running } = this.options;
    const agents = (await running.on(target)).filter((one) => one.running.agent === agent);
    const found = await running.conversations(agents);
    return new Map(agents.flatMap(({ card }) => (found.has(card.id) ? [[found.get(card.id)!, card]] : [])));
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
