// One card's chat: between its page, which comes and goes, and its agent, which goes on.
import { randomUUID } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import type { ChatConnection, ChatFn } from '../../shared/chat.ts';
import type { ChatMessage } from '../../shared/chat-messages.ts';
import { codingAgent } from '../../shared/coding-agents.ts';
import { report } from '../../shared/report.ts';
import { titleOf } from '../agents/json-text.ts';
import type { Ending, Sign } from '../attention/signs.ts';
import type { TerminalCard } from '../sessions/terminal-cards.ts';
import { AgentLink } from './agent-link.ts';
import type { TurnEnd } from './driver.ts';
import { chatAgent } from './chat-agents.ts';
import { Conversation } from './conversation.ts';
import type { KeptChats } from './kept-chats.ts';
import type { Markup } from './markup.ts';
import { Outbox } from './outbox.ts';
import { PageOrders, type OrdersHost } from './page-orders.ts';
import { PageState } from './page-state.ts';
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

/** A page that opens on nothing and then jumps looks broken; one that shows nothing for long, too. */
const FIRST_LOOK_MS = 400;
/** An agent that does not begin is shown as working, so that its silence is noticed. */
const BEGIN_MS = 10_000;

export class CardChat {
  readonly id: string;
  switchPending = false;
  private readonly options: CardChatOptions;
  private readonly page: PageState;
  private readonly link: AgentLink;
  private readonly outbox: Outbox;
  private readonly orders: PageOrders;
  /** The view that is being shown: a newer one takes its place. */
  private view = 0;
  private isShown = false;
  private isRead = false;
  private readonly readers: (() => void)[] = [];
  private isWorking = false;
  private begins: NodeJS.Timeout | undefined;
  private turns = 0;
  private lastEnd: TurnEnd = 'done';
  private needsRestart = false;

  constructor(id: string, markup: Markup, options: CardChatOptions) {
    this.id = id;
    this.options = options;
    const { surroundings, kept } = options;
    const page = new PageState(markup, () => options.signed());
    this.page = page;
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
      agent: () => (!this.link.isLive ? 'away' : this.isWorking ? 'working' : 'resting'),
      give: (messages) => {
        this.work();
        const heard = this.orders.commands.takeHeard().map((text) => ({ id: randomUUID(), text, images: [] }));
        this.link.driver!.send([...heard, ...messages]);
      },
      interrupt: () => this.link.driver?.interrupt(),
    });
    this.orders = new PageOrders(this.host(), page);
  }

  private host(): OrdersHost {
    const { page, link, outbox, options } = this;
    const isWorking = (): boolean => this.isWorking;
    const card = (): TerminalCard => this.card;
    return {
      ...{ page, link, outbox, surroundings: options.surroundings, kept: options.kept },
      get isWorking() {
        return isWorking();
      },
      get card() {
        return card();
      },
      call: (fn, arg) => this.call(fn, arg),
      work: () => this.work(),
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
    return this.isWorking || (this.link.isLive && !this.outbox.isEmpty);
  }

  get runs(): boolean {
    return this.link.driver !== null;
  }

  /** It runs, or is about to. */
  get isActive(): boolean {
    return this.runs || this.link.isOpening;
  }

  get sign(): Sign | null {
    if (!this.link.driver) return null;
    const [request] = this.page.requests;
    const isBehind = (this.page.status.background ?? []).length > 0;
    const doing = request ? 'asking' : this.isWorking ? 'working' : isBehind ? 'behind' : 'still';
    return {
      doing,
      turn: `${this.turns} ${request?.id ?? ''}`,
      reason: request?.kind === 'question' ? 'Perguntou' : 'Pediu permissão',
    };
  }

  /** null: the person broke it off. */
  get ending(): Ending | null {
    if (this.lastEnd === 'interrupted') return null;
    for (const item of this.page.conversation.backwards()) {
      if (item.kind !== 'text' || item.parent !== undefined) continue;
      return { reason: this.lastEnd === 'failed' ? 'Parou: erro da API' : 'Terminou', text: titleOf(item.source) };
    }
    return { reason: 'Terminou', text: '' };
  }

  attach(): void {
    const view = ++this.view;
    this.isShown = false;
    this.page.hide();
    this.link.open();
    const read = this.isRead ? null : new Promise<void>((resolve) => this.readers.push(resolve));
    // the answer to the window's question goes first
    void Promise.race([read, pause(FIRST_LOOK_MS, null, { ref: false })]).then(() =>
      setImmediate(() => view === this.view && this.show()),
    );
  }

  /** The card's face has changed since its page came. */
  wake(): void {
    if (this.isShown) this.link.open();
  }

  detach(): void {
    this.view++;
    this.isShown = false;
    this.page.hide();
  }

  /** Throws for what cannot be done, so that the person's wish is not lost without a word. */
  take(message: ChatMessage): void {
    this.orders.take(message);
    this.page.flush();
  }

  holdSwitch(held: boolean): void {
    if (this.switchPending === held) return;
    this.switchPending = held;
    this.call('switchPending', held);
  }

  /** The card shows its terminal, or has gone. Resolves when the agent has ended. */
  leave(): Promise<void> {
    this.holdSwitch(false);
    this.orders.commands.stopAll();
    const ended = this.link.close();
    this.rest('interrupted');
    this.outbox.fail();
    // the conversation goes on elsewhere, and is read again afterwards
    this.isRead = false;
    this.options.signed();
    return ended;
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
    this.rest('interrupted');
    this.link.reopen();
  }

  private get card(): TerminalCard {
    return this.options.surroundings.card(this.id);
  }

  private call(fn: ChatFn, arg: unknown): void {
    if (this.isShown) this.options.call(fn, arg);
  }

  private show(): void {
    this.isShown = true;
    this.page.show((fn, payload) => this.call(fn, payload));
    this.call('connection', this.link.connection);
    if (this.switchPending) this.call('switchPending', true);
    const draft = this.options.kept.draft(this.id);
    if (draft) this.call('draft', draft);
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
    if (!chatAgent(agent)?.tells) this.looked();
  }

  /** There is something to see, or there will not be. */
  private looked(): void {
    for (const tell of this.readers.splice(0)) tell();
  }

  private connected(connection: ChatConnection): void {
    if (connection.state === 'live' || connection.state === 'offline') this.looked();
    this.page.flush(); // what has come before shows first
    this.call('connection', connection);
    this.options.signed();
  }

  private work(): void {
    clearTimeout(this.begins);
    this.isWorking = true;
    this.begins = setTimeout(() => this.page.report({ busy: true }), BEGIN_MS);
  }

  private began(): void {
    clearTimeout(this.begins);
    this.isWorking = true;
    this.turns++;
    this.outbox.begun();
    this.page.report({ busy: true });
    this.options.signed();
  }

  private ended(how: TurnEnd): void {
    this.outbox.begun();
    this.rest(how);
    if (this.needsRestart && this.outbox.isEmpty) {
      this.needsRestart = false;
      this.link.reopen();
    }
    this.outbox.next();
    this.options.signed();
    if (!this.isBusy) this.options.rested();
  }

  private rest(how: TurnEnd): void {
    clearTimeout(this.begins);
    this.isWorking = false;
    this.lastEnd = how;
    this.page.settleTools();
    this.page.report({ busy: false, activity: undefined, compacting: undefined });
  }

  private exited(exitCode: number): void {
    this.outbox.fail();
    this.rest('failed');
    this.page.report({ exitCode, background: [] });
    this.options.signed();
    this.options.rested();
  }

  private startAgain(): void {
    this.outbox.lose();
    this.rest('interrupted');
    this.page.report({ exitCode: undefined });
    this.link.reopen();
  }

  private goTo(conversation: string): void {
    this.outbox.fail();
    this.rest('interrupted');
    void this.link.close().then(() => {
      this.options.surroundings.take(this.card, conversation);
      this.page.forget();
      this.isRead = false;
      this.link.open();
    });
  }
}
