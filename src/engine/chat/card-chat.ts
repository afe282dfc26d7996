// One card's chat: between its page, which comes and goes, and its agent, which goes on.
import { randomUUID } from 'node:crypto';
import type { ChatConnection, ChatFn } from '../../shared/chat.ts';
import type { ChatMessage } from '../../shared/chat-messages.ts';
import { codingAgent } from '../../shared/coding-agents.ts';
import { report } from '../../shared/report.ts';
import type { Ending, Sign } from '../attention/signs.ts';
import type { TerminalCard } from '../sessions/terminal-cards.ts';
import { AgentLink } from './agent-link.ts';
import { AgentTurns } from './agent-turns.ts';
import type { TurnEnd } from './driver.ts';
import { chatAgent } from './chat-agents.ts';
import { Conversation } from './conversation.ts';
import type { KeptChats } from './kept-chats.ts';
import type { Markup } from './markup.ts';
import { Outbox } from './outbox.ts';
import { PageOrders, type OrdersHost } from './page-orders.ts';
import { PageState } from './page-state.ts';
import { PageView } from './page-view.ts';
import type { Surroundings } from './surroundings.ts';

export interface CardChatOptions {
  readonly surroundings: Surroundings;
  readonly kept: KeptChats;
  /** Calls a function of the card's page. */
  call(fn: ChatFn, arg: unknown): void;
  /** The card is to show its chat. */
  isWanted(): boolean;
  /** What the agent does has changed. */
  signed(): void;
  /** Its turn has ended, and nothing waits for it. */
  rested(): void;
}

export class CardChat {
  readonly id: string;
  private readonly options: CardChatOptions;
  private readonly page: PageState;
  private readonly view: PageView;
  private readonly turns: AgentTurns;
  private readonly link: AgentLink;
  private readonly outbox: Outbox;
  private readonly orders: PageOrders;
  private isRead = false;
  private needsRestart = false;
  /** Its conversation goes on in the agent's own screen, until the person wants it here again. */
  isElsewhere = false;

  constructor(id: string, markup: Markup, options: CardChatOptions) {
    this.id = id;
    this.options = options;
    const { surroundings, kept } = options;
    const page = new PageState(markup, () => options.signed());
    this.page = page;
    this.turns = new AgentTurns(page);
    this.view = new PageView(page, {
      call: (fn, arg) => options.call(fn, arg),
      connection: () => this.link.connection,
      draft: () => kept.draft(id),
    });
    this.link = new AgentLink({
      agentName: () => surroundings.agentName(this.card),
      place: (retry) => surroundings.place(this.card, retry),
      prepare: async (held, wanted) => {
        const isWanted = (): boolean => wanted() && options.isWanted();
        if (!(await surroundings.leaveTerminal(this.card, isWanted, held))) return false;
        await this.read();
        return true;
      },
      open: (place, events) => surroundings.open(this.card, place, { page, events, choices: kept.choices(id) }),
      connected: (connection) => this.connected(connection),
      live: () => {
        page.report({ exitCode: undefined, background: [] }); // they ended with the agent before
        this.outbox.next();
      },
      turnBegan: () => this.began(),
      turnEnded: (how) => this.ended(how),
      exited: (code) => this.exited(code),
    });
    this.outbox = new Outbox(page, {
      agent: () => (!this.link.isLive ? 'away' : this.turns.isWorking ? 'working' : 'resting'),
      give: (messages) => {
        this.turns.work();
        const heard = this.orders.commands.takeHeard().map((text) => ({ id: randomUUID(), text, images: [] }));
        this.link.driver!.send([...heard, ...messages]);
      },
      interrupt: () => this.link.driver?.interrupt(),
    });
    this.orders = new PageOrders(this.host(), page);
  }

  private host(): OrdersHost {
    const { page, link, outbox, options, turns, view } = this;
    const card = (): TerminalCard => this.card;
    return {
      ...{ page, link, outbox, surroundings: options.surroundings, kept: options.kept },
      get isWorking() {
        return turns.isWorking;
      },
      get card() {
        return card();
      },
      call: (fn, arg) => view.call(fn, arg),
      work: () => turns.work(),
      startAgain: () => this.startAgain(),
      startAgainSoon: () => {
        if (this.isBusy) this.needsRestart = true;
        else this.startAgain();
      },
      goTo: (conversation) => this.goTo(conversation),
    };
  }

  /** Also while the agent asks, or something waits to be read. */
  get isBusy(): boolean {
    return this.turns.isWorking || (this.link.isLive && !this.outbox.isEmpty);
  }

  get runs(): boolean {
    return this.link.driver !== null;
  }

  /** It runs, or is about to. */
  get isActive(): boolean {
    return this.runs || this.link.isOpening;
  }

  get sign(): Sign | null {
    return this.link.driver && this.turns.sign;
  }

  /** null: the person broke it off. */
  get ending(): Ending | null {
    return this.turns.ending;
  }

  get switchPending(): boolean {
    return this.view.switchPending;
  }

  attach(): void {
    this.view.go();
    if (!this.isElsewhere) this.link.open();
    this.view.come(this.isRead);
  }

  /** The card's face has changed since its page came. */
  wake(): void {
    if (this.view.isShown && !this.isElsewhere) this.link.open();
  }

  detach(): void {
    this.view.go();
  }

  /** Throws for what cannot be done, so that the person's wish is not lost without a word. */
  take(message: ChatMessage): void {
    this.orders.take(message);
    this.page.flush();
  }

  holdSwitch(held: boolean): void {
    this.view.holdSwitch(held);
  }

  /** The card shows its terminal, or has gone. Resolves when the agent has ended. */
  leave(): Promise<void> {
    this.isElsewhere = false;
    this.holdSwitch(false);
    this.orders.commands.stopAll();
    const ended = this.link.close();
    this.turns.rest('interrupted');
    this.outbox.fail();
    // the conversation goes on elsewhere, and is read again afterwards
    this.isRead = false;
    this.options.signed();
    return ended;
  }

  async handOver(): Promise<void> {
    const ended = this.leave();
    this.isElsewhere = true;
    await ended;
    this.link.rest('Esta conversa foi para a tela do agente. Feche essa tela antes de continuar aqui.');
  }

  /** This program ends: what the agent has not read goes back into the message box. */
  keep(): void {
    const { kept } = this.options;
    const { unread } = this.outbox;
    if (unread.length > 0) kept.keepDraft(this.id, [...unread, kept.draft(this.id)].filter(Boolean).join('\n\n'));
  }

  /** In another account, say. */
  restart(): void {
    this.isRead = false;
    this.outbox.lose();
    this.turns.rest('interrupted');
    this.link.reopen();
  }

  private get card(): TerminalCard {
    return this.options.surroundings.card(this.id);
  }

  /** Once for each time that the agent starts after somebody else has written in its conversation. */
  private async read(): Promise<void> {
    if (this.isRead) return;
    const { surroundings } = this.options;
    const { card, page } = this;
    const agent = codingAgent(card.terminal.agent);
    page.tell({ ...(agent && agent !== 'cursor' && { agent }) });
    const conversation = new Conversation();
    await surroundings.read(card, conversation).catch(report); // the agent can go on all the same
    this.isRead = true;
    page.replace(conversation);
    if (!chatAgent(agent)?.tells) this.view.looked();
  }

  private connected(connection: ChatConnection): void {
    if (connection.state === 'connecting') this.isElsewhere = false;
    if (connection.state === 'live' || connection.state === 'offline') this.view.looked();
    this.page.flush(); // what has come before shows first
    this.view.call('connection', connection);
    this.options.signed();
  }

  private began(): void {
    this.outbox.begun();
    this.turns.began();
    this.options.signed();
  }

  private ended(how: TurnEnd): void {
    this.outbox.begun();
    this.turns.rest(how);
    if (this.needsRestart && this.outbox.isEmpty) {
      this.needsRestart = false;
      this.link.reopen();
    }
    this.outbox.next();
    this.options.signed();
    if (!this.isBusy) this.options.rested();
  }

  private exited(exitCode: number): void {
    this.outbox.fail();
    this.turns.rest('failed');
    this.page.report({ exitCode, background: [] });
    this.options.signed();
    this.options.rested();
  }

  private startAgain(): void {
    this.outbox.lose();
    this.turns.rest('interrupted');
    this.page.report({ exitCode: undefined });
    this.link.reopen();
  }

  private goTo(conversation: string): void {
    this.outbox.fail();
    this.turns.rest('interrupted');
    void this.link.close().then(() => {
      this.options.surroundings.take(this.card, conversation);
      this.page.forget();
      this.isRead = false;
      this.link.open();
    });
  }
}
