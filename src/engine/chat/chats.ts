// The chats of all cards. A card shows its agent in a terminal or in a chat, never in both: the agent ends in one and goes on
// with the same conversation in the other.
import { parseChatMessage, parsePageMessage } from '../../shared/chat-messages.ts';
import { changeNode } from '../../shared/draft.ts';
import type { Intent } from '../../shared/intents.ts';
import { report } from '../../shared/report.ts';
import { str } from '../../shared/validate.ts';
import { within } from '../../shared/within.ts';
import { titleOf } from '../agents/json-text.ts';
import type { Attention } from '../attention/index.ts';
import type { Sign } from '../attention/signs.ts';
import { EngineError, method, params, told, type EngineArea, type Events } from '../method.ts';
import type { TerminalCard, TerminalCards } from '../sessions/terminal-cards.ts';
import type { Terminals } from '../terminals/index.ts';
import type { Keeper } from '../terminals/session.ts';
import type { Workspaces } from '../workspaces/index.ts';
import { CardChat } from './card-chat.ts';
import { chatAgent } from './chat-agents.ts';
import type { KeptChats } from './kept-chats.ts';
import { loadMarkup } from './markup.ts';
import { Surroundings, type SurroundingsOptions } from './surroundings.ts';

export interface ChatsOptions extends SurroundingsOptions {
  readonly kept: KeptChats;
  readonly events: Events;
  readonly cards: TerminalCards;
  readonly workspaces: Pick<Workspaces, 'change' | 'changed' | 'listed'>;
  readonly attention: Pick<Attention, 'followChat' | 'leaveChat' | 'missed'>;
  /** Something has been said in the card. */
  inConversation(card: TerminalCard): void;
}

const parsePost = params({ node: str, message: parsePageMessage });

/** The window shows the change before it tells of it, and may ask for the terminal first. */
const FACE_MS = 3000;

export class Chats {
  readonly area: EngineArea;
  private readonly options: ChatsOptions;
  private readonly surroundings: Surroundings;
  private readonly kept: KeptChats;
  private readonly chats = new Map<string, CardChat>();
  /** Chats whose agents are ending, by card. */
  private readonly leaving = new Map<string, Promise<void>>();

  constructor(options: ChatsOptions) {
    this.options = options;
    this.surroundings = new Surroundings(options);
    this.kept = options.kept;
    // nobody heard of an agent that went on while its card was away, by itself or with its workspace
    options.workspaces.changed.on(({ come }) => {
      this.follow();
      for (const { id } of come) this.signed(id);
    });
    options.workspaces.listed.on(() => [...this.chats.keys()].forEach((id) => this.signed(id)));
    this.area = {
      features: ['chat'],
      methods: {
        'chat.attach': method(params({ workspace: str, node: str }), async ({ node }) =>
          (await this.of(node)).attach(),
        ),
        'chat.detach': method(params({ node: str }), ({ node }) => this.chats.get(node)?.detach()),
        'chat.post': method(parsePost, async ({ node, message }) => {
          const known = parseChatMessage(message);
          if (!known) throw new EngineError('unsupported', `este motor não conhece a mensagem ${message.type}`);
          (await this.of(node)).take(known);
        }),
      },
      clientGone: () => {
        for (const chat of this.chats.values()) chat.detach();
      },
      dispose: async () => {
        this.kept.write();
        await Promise.all([...this.chats.values()].map((chat) => chat.leave()));
      },
    };
  }

  /** Whether a wish must wait: the agent works, and its terminal opens when it has finished. */
  holds(intent: Intent): boolean {
    if (intent.kind !== 'setChatMode') return false;
    const agent = this.options.cards.get(intent.node)?.terminal.agent;
    if (intent.chat && !chatAgent(agent)) throw told('refused', 'Este agente não tem chat.');
    const chat = this.chats.get(intent.node);
    const isHeld = !intent.chat && chat?.isBusy === true && this.showsChat(intent.node);
    chat?.holdSwitch(isHeld);
    return isHeld;
  }

  /** Resolves when the card's terminal may start. */
  async terminalMayStart(card: string): Promise<void> {
    if (this.showsChat(card) && !(await this.faceChanges(card))) {
      throw told('refused', 'O terminal abre quando o agente terminar.');
    }
    await this.end(card);
  }

  /** Ends the card's chat, and answers the line that goes on with its conversation in any terminal of its machine. */
  async lineElsewhere(card: string): Promise<string | null> {
    if (!this.showsChat(card)) return null;
    const chat = await this.of(card);
    const line = await this.surroundings.lineElsewhere(this.surroundings.card(card));
    if (line !== '') await chat.handOver();
    return line;
  }

  /** A message that was written elsewhere. False: the card shows its terminal. */
  async say(card: string, text: string): Promise<boolean> {
    if (!this.showsChat(card)) return false;
    (await this.of(card)).take({ type: 'send', text, images: [], now: false });
    return true;
  }

  /** What the agent of a card's chat does; null when none runs. */
  signOf(card: string): Sign | null {
    return this.chats.get(card)?.sign ?? null;
  }

  /** The agent of an account that has changed. */
  restart(card: string): void {
    const chat = this.chats.get(card);
    if (chat?.isActive || (chat?.isShown && !chat.isElsewhere)) chat.restart();
  }

  async end(card: string): Promise<void> {
    const chat = this.chats.get(card);
    if (chat?.isActive) this.leave(chat);
    await this.leaving.get(card);
    if (this.options.cards.get(card) || !this.chats.delete(card)) return;
    this.kept.lose(card); // all is read anew if the card comes back
  }

  /** For whoever ends the sessions of cards: an agent in a chat is one too. */
  sessions(terminals: Terminals): Pick<Terminals, 'end' | 'keeperFor' | 'places'> {
    return {
      places: terminals.places,
      end: async (card) => {
        await this.end(card.id);
        await terminals.end(card);
      },
      keeperFor: async (card) => {
        const keeper = await terminals.keeperFor(card);
        const runs: Keeper['runs'] = (id) => (this.chats.get(id)?.runs ? Promise.resolve(true) : keeper.runs(id));
        return Object.assign(Object.create(keeper) as Keeper, { runs });
      },
    };
  }

  private async of(id: string): Promise<CardChat> {
    const markup = await loadMarkup();
    const known = this.chats.get(id);
    if (known) return known;
    const { terminal } = this.surroundings.card(id);
    if (!chatAgent(terminal.agent)) throw told('refused', 'Este agente não tem chat.');
    if (this.chats.size === 0) this.kept.clean();
    const { options } = this;
    const { events } = options;
    const chat: CardChat = new CardChat(id, markup, {
      ...{ surroundings: this.surroundings, kept: this.kept, left: options.left },
      call: (fn, arg) => events.send('chat.call', { node: id, fn, arg }),
      isWanted: () => this.chats.get(id) === chat && this.showsChat(id),
      signed: (last) => this.signed(id, last),
      rested: () => this.rested(chat),
      unsent: (text) => options.attention.missed(id, 'Mensagem não enviada', titleOf(text)),
    });
    this.chats.set(id, chat);
    return chat;
  }

  private showsChat(id: string): boolean {
    const terminal = this.options.cards.get(id)?.terminal;
    return terminal?.chat === true && chatAgent(terminal.agent) !== undefined;
  }

  private faceChanges(card: string): Promise<boolean> {
    return within(FACE_MS, this.options.workspaces.changed, () => !this.showsChat(card));
  }

  /** A card that has left the canvas keeps its agent until its session is ended. */
  private follow(): void {
    for (const chat of this.chats.values()) {
      const card = this.options.cards.get(chat.id);
      if (!card) continue;
      if (card.terminal.chat) chat.follow();
      else if (chat.isBegun) this.leave(chat);
    }
  }

  private leave(chat: CardChat): void {
    const ended = chat.leave().catch(report);
    this.leaving.set(chat.id, ended);
    void ended.then(() => {
      if (this.leaving.get(chat.id) === ended) this.leaving.delete(chat.id);
    });
  }

  private signed(id: string, last?: Sign): void {
    const chat = this.chats.get(id);
    if (!chat) return;
    const { attention, cards } = this.options;
    const card = cards.get(id);
    const sign = last ?? chat.sign;
    if (!sign) attention.leaveChat(id);
    else if (card) attention.followChat(card, sign, () => chat.ending, chat.status);
  }

  private rested(chat: CardChat): void {
    const card = this.options.cards.get(chat.id);
    if (!card) return;
    this.options.inConversation(card);
    if (!chat.maySwitch) return;
    chat.holdSwitch(false);
    this.options.workspaces.change(card.workspace, (draft) => {
      changeNode(draft, card.id, (node) =>
        node.terminal ? { ...node, terminal: { ...node.terminal, chat: false } } : node,
      );
    });
  }
}
