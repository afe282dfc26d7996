// One card's chat: between its page, which comes and goes, and its agent, which goes on.
import type { ChatConnection, ChatFn } from '../../shared/chat.ts';
import type { ChatMessage } from '../../shared/chat-messages.ts';
import { codingAgent } from '../../shared/coding-agents.ts';
import { attempt, report } from '../../shared/report.ts';
import type { WorkStatus } from '../../shared/attention.ts';
import { say } from '../../shared/said.ts';
import type { Ending, Sign } from '../attention/signs.ts';
import type { TerminalCard } from '../sessions/terminal-cards.ts';
import { AgentLink } from './agent-link.ts';
import { AgentTurns } from './agent-turns.ts';
import type { TurnEnd } from './driver.ts';
import { chatAgent } from './chat-agents.ts';
import { Conversation } from './conversation.ts';
import type { KeptChats } from './kept-chats.ts';
import type { Markup } from './markup.ts';
import type { LeftAgents } from './left-agents.ts';
import { isOrder, Outbox } from './outbox.ts';
import { PageOrders, type OrdersHost } from './page-orders.ts';
import { PageState } from './page-state.ts';
import { PageView } from './page-view.ts';
import type { Surroundings } from './surroundings.ts';

export interface CardChatOptions {
  readonly surroundings: Surroundings;
  readonly kept: KeptChats;
  readonly left: LeftAgents;
  /** Calls a function of the card's page. */
  call(fn: ChatFn, arg: unknown): void;
  /** The card is to show its chat. */
  isWanted(): boolean;
  /** What the agent does has changed. `last`: of one that is gone. */
  signed(last?: Sign): void;
  /** Its turn has ended, and nothing waits for it. */
  rested(): void;
  /** The agent did not open, and what the person wrote goes nowhere. */
  unsent(text: string): void;
}

/** Whoever has written in the page this recently stays in it: the rest of the sentence would go into the terminal. */
const WRITING_MS = 5000;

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
  private writing: NodeJS.Timeout | undefined;
  /** Its conversation goes on in the agent's own screen, until the person wants it here again. */
  isElsewhere = false;

  constructor(id: string, markup: Markup, options: CardChatOptions) {
    this.id = id;
    this.options = options;
    const { surroundings, kept } = options;
    const page = new PageState(markup, () => this.signed());
    this.page = page;
    this.turns = new AgentTurns(page);
    this.view = new PageView(page, {
      call: (fn, arg) => options.call(fn, arg),
      connection: () => this.link.connection,
      draft: () => kept.draft(id),
      pictures: () => kept.pictures(id),
      lost: () => kept.takeLost(id),
    });
    this.link = new AgentLink({
      isWanted: () => options.isWanted(),
      agentName: () => surroundings.agentName(this.card),
      place: (retry) => surroundings.place(this.card, retry),
      prepare: async (held, isCurrent) => {
        const unsent = (text: string): void => this.view.giveBack([{ text, images: [] }]);
        if (!(await surroundings.leaveTerminal(this.card, isCurrent, held, unsent))) return false;
        const isCutOff = await surroundings.endLeft(this.card);
        if (!this.isRead) {
          page.cutOff = isCutOff;
          await this.followMode().catch(report); // it starts with what was chosen here
        }
        return true;
      },
      read: (isCurrent) => this.read(isCurrent).catch(report),
      open: (place, events) => {
        this.needsRestart = false;
        return surroundings.open(this.card, place, { page, events, choices: this.orders.choicesAtStart() });
      },
      connected: (connection) => this.connected(connection),
      live: () => {
        if (this.tells) this.outbox.found(page.conversation, false);
        this.orders.catchUp();
        this.outbox.next();
      },
      turnBegan: () => this.began(),
      turnEnded: (how) => this.ended(how),
      exited: (code, isLost) => this.exited(code, isLost),
    });
    this.outbox = new Outbox(page, {
      agent: () => (!this.link.isLive ? 'away' : this.turns.isWorking ? 'working' : 'resting'),
      give: (messages) => {
        this.turns.work();
        const last = messages.at(-1)!;
        const heard = isOrder(last) ? [] : this.orders.commands.takeHeard();
        // behind the person's words, by which the conversation is known
        this.link.driver!.send([...messages, ...heard.map((text) => ({ id: last.id, text, images: [] }))]);
      },
      interrupt: () => this.link.driver?.interrupt(),
      keep: (unread) => kept.keepUnread(id, unread),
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
      giveBack: (messages) => view.giveBack(messages),
      work: () => turns.work(),
      startAgain: () => this.startAgain(),
      startAgainSoon: () => {
        if (this.isBusy) this.needsRestart = true;
        else this.startAgain();
      },
      goTo: (conversation) => this.goTo(conversation),
    };
  }

  /** Also while the agent asks, something waits to be read, or subagents work, who would end with their agent. */
  get isBusy(): boolean {
    const subagents = (this.page.status.background ?? []).some(({ kind }) => kind !== 'local_bash');
    return this.turns.isWorking || subagents || (this.link.isLive && !this.outbox.isEmpty);
  }

  get runs(): boolean {
    return this.link.driver !== null;
  }

  /** It runs, or is about to. */
  get isActive(): boolean {
    return this.runs || this.link.isOpening;
  }

  /** It has the conversation, or had it until its agent ended. */
  get isBegun(): boolean {
    return this.isActive || this.link.connection.state !== 'connecting';
  }

  /** Its page is there. */
  get isShown(): boolean {
    return this.view.isThere;
  }

  get sign(): Sign | null {
    return this.link.driver && this.turns.sign;
  }

  get status(): WorkStatus {
    return this.turns.status;
  }

  /** null: the person broke it off. */
  get ending(): Ending | null {
    return this.turns.ending;
  }

  get switchPending(): boolean {
    return this.view.switchPending;
  }

  get maySwitch(): boolean {
    return this.switchPending && !this.isBusy && this.writing === undefined;
  }

  attach(): void {
    this.view.come(this.isRead);
    this.open();
  }

  /**
   * The card shows its chat, which may become known only after its page has come. An agent that has ended by itself, or did not
   * open, waits for the person.
   */
  follow(): void {
    if (this.link.connection.state === 'connecting') this.open();
  }

  private open(): void {
    if (this.view.isThere && !this.isElsewhere) this.link.open();
  }

  detach(): void {
    this.view.go();
  }

  /** Throws for what cannot be done, so that the person's wish is not lost without a word. */
  take(message: ChatMessage): void {
    this.orders.take(message);
    this.page.flush();
    if (message.type === 'draft') this.written(message.text);
  }

  private written(draft: string): void {
    clearTimeout(this.writing);
    const rested = (): void => {
      this.writing = undefined;
      if (this.maySwitch) this.options.rested();
    };
    if (draft === '') rested();
    else this.writing = setTimeout(rested, WRITING_MS).unref();
  }

  holdSwitch(held: boolean): void {
    this.view.holdSwitch(held);
  }

  /** The card shows its terminal, or has gone. Resolves when the agent has ended. */
  leave(): Promise<void> {
    this.isElsewhere = false;
    this.holdSwitch(false);
    this.orders.commands.stopAll();
    this.keepMode();
    const ended = this.link.close();
    this.turns.gone('interrupted');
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
    this.link.rest(say('Esta conversa foi para a tela do agente. Feche essa tela antes de continuar aqui.'));
  }

  /** In another account, say. */
  restart(): void {
    this.isRead = false;
    this.startAgain();
  }

  /** The agent itself tells the conversation that it takes up. */
  private get tells(): boolean {
    return chatAgent(codingAgent(this.card.terminal.agent))?.tells === true;
  }

  private get card(): TerminalCard {
    return this.options.surroundings.card(this.id);
  }

  /** Once for each time that the agent starts after somebody else has written in its conversation. */
  private async read(isCurrent: () => boolean): Promise<void> {
    if (this.isRead) return;
    const { surroundings } = this.options;
    const { card, page } = this;
    const agent = codingAgent(card.terminal.agent);
    page.tell({ ...(agent && agent !== 'cursor' && { agent }) });
    const conversation = new Conversation();
    await surroundings.read(card, conversation).catch(report); // the agent can go on all the same
    if (!isCurrent()) return; // somebody else may go on with it already
    this.isRead = true;
    this.outbox.found(conversation, true);
    page.replace(conversation);
    if (!this.tells) this.view.looked();
  }

  private connected(connection: ChatConnection): void {
    if (connection.state === 'connecting') this.isElsewhere = false;
    if (connection.state === 'live' || connection.state === 'offline') this.view.looked();
    const unsent = connection.state === 'offline' ? this.outbox.fail() : null;
    if (connection.state === 'starting') this.page.report({ exitCode: undefined });
    this.page.flush(); // what has come before shows first
    this.view.call('connection', connection);
    this.options.signed();
    if (unsent !== null) this.options.unsent(unsent);
  }

  private began(): void {
    this.options.left.works(this.id, true);
    this.outbox.begun();
    this.turns.began();
    this.options.signed();
  }

  private ended(how: TurnEnd): void {
    this.options.left.works(this.id, false);
    this.keepMode();
    this.outbox.begun();
    this.turns.rest(how);
    this.outbox.next();
    this.options.signed(); // that it has finished is told before it starts again
    this.restartIfDue();
    if (!this.isBusy) this.options.rested();
  }

  /** What the agent does, asks, or has left running, has changed. */
  private signed(): void {
    this.options.signed();
    this.restartIfDue();
    if (this.maySwitch) this.options.rested();
  }

  private restartIfDue(): void {
    if (this.needsRestart && this.link.isLive && !this.isBusy) this.startAgain();
  }

  /** The agent changes it too, when a plan is approved. It holds when the agent starts again, also in the terminal. */
  private keepMode(): void {
    const { permissionMode: mode } = this.page.info;
    if (mode) attempt(() => this.options.kept.choose(this.id, { mode })); // said anew at the next end of a turn
  }

  /** The newest word on the mode counts, also one that was said in the terminal. */
  private async followMode(): Promise<void> {
    const { surroundings, kept } = this.options;
    const modes = await surroundings.modes(this.card);
    const last = modes.at(-1);
    if (!last) return;
    const { mode = modes[0]!.mode, modeAt = 0 } = kept.choices(this.id);
    if (last.mode !== mode && last.at > modeAt) kept.choose(this.id, { mode: last.mode });
  }

  /** `isLost`: with its server. It may go on there, unheard. */
  private exited(exitCode: number, isLost: boolean): void {
    this.options.signed({ ...this.turns.sign, doing: 'still' }); // the person is called when it was at work
    if (isLost) this.isRead = false;
    else this.options.left.works(this.id, false);
    this.outbox.fail();
    this.turns.gone('failed');
    this.page.report({ exitCode });
    this.options.signed();
    this.options.rested();
  }

  private startAgain(): void {
    this.link.reopen();
    this.outbox.lose();
    this.turns.gone('interrupted');
  }

  private goTo(conversation: string): void {
    this.options.left.works(this.id, false);
    this.outbox.fail();
    this.turns.gone('interrupted');
    void this.link.close().then(() => {
      this.options.surroundings.take(this.card, conversation);
      this.page.forget();
      this.isRead = false;
      this.link.open();
    });
  }
}
