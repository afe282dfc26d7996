// What the chat page asks for, by the type of its message. What cannot be done throws, so that no wish is lost without a word;
// what fails later is told in the conversation.
import { randomUUID } from 'node:crypto';
import type { ChatFn, ChatTaskOutput } from '../../shared/chat.ts';
import type { ChatMessage, ChatUnread } from '../../shared/chat-messages.ts';
import { reasonOf } from '../../shared/protocol.ts';
import { isKnownRefusal } from '../../shared/refusals.ts';
import { report } from '../../shared/report.ts';
import { say } from '../../shared/said.ts';
import { shownChoices, type Choices } from '../agents/choices.ts';
import { told } from '../method.ts';
import type { TerminalCard } from '../sessions/terminal-cards.ts';
import type { AgentLink } from './agent-link.ts';
import type { ChatDriver, RequestAnswer } from './driver.ts';
import { FolderFiles } from './folder-files.ts';
import type { KeptChats } from './kept-chats.ts';
import type { Outbox } from './outbox.ts';
import type { PageState } from './page-state.ts';
import { ShellCommands } from './shell-commands.ts';
import { SideQuestion } from './side-question.ts';
import type { Surroundings } from './surroundings.ts';

/**
 * What `PageOrders` reaches of the chat around it. The fields are read anew with each order, so a
 * changed value counts from the next order on.
 */
export interface OrdersHost {
  readonly page: PageState;
  readonly link: AgentLink;
  readonly outbox: Outbox;
  readonly surroundings: Surroundings;
  readonly kept: KeptChats;
  readonly isWorking: boolean;
  readonly card: TerminalCard;
  /**
   * Goes straight to the page, for answers that are no part of the gathered changes: earlier items
   * and the list of conversations.
   */
  call(fn: ChatFn, arg: unknown): void;
  /** Into the message box. */
  giveBack(messages: readonly ChatUnread[]): void;
  /** A turn begins that no message of the person began. */
  work(): void;
  startAgain(): void;
  /** Like that, as soon as the agent rests. */
  startAgainSoon(): void;
  goTo(conversation: string): void;
}

/** They go to the page with every change of the status. */
const MOST_OUTPUTS = 6;

const NO_MODEL = 'Isso não é o id de um modelo.';

/**
 * Carries out the page's orders through the outbox, the driver and the surroundings. An order that
 * is refused at once throws out of `take`; work that goes on is passed to `later`, which turns its
 * failure into a notice. Around a start, `choicesAtStart` must come before `catchUp`, since the
 * first empties what the second sends.
 */
export class PageOrders {
  readonly commands: ShellCommands;
  private readonly host: OrdersHost;
  private readonly aside: SideQuestion;
  private readonly files = new FolderFiles();
  /** Chosen since the agent began to start. */
  private late: Choices = {};
  /** The conversations that the page was told of. */
  private offered = new Set<string>();

  /**
   * Stores `host` without reading its fields; the page that the commands and the side question
   * write to comes as an argument of its own.
   */
  constructor(host: OrdersHost, page: PageState) {
    this.host = host;
    this.commands = new ShellCommands(page);
    this.aside = new SideQuestion(page);
  }

  take(message: ChatMessage): void {
    const { page, outbox, link, kept, surroundings, card } = this.host;
    switch (message.type) {
      case 'ready':
        return;
      case 'needReset':
        return page.reset();
      case 'earlier':
        return this.host.call('update', { prepend: page.before(message.before) });
      case 'draft':
        return kept.keepDraft(card.id, message.text);
      case 'pictures':
        return kept.keepPictures(card.id, message.images);

      // The link is opened before the message goes in. If the agent does not rest yet, the outbox
      // holds the message until a later `next`.
      case 'send':
        link.open();
        return outbox.add(message.text, message.images, message.now);
      case 'sendNow':
        return must(outbox.hurry(message.id), 'Esta mensagem não espera mais.');
      case 'resend':
        link.open();
        return must(outbox.again(message.id), 'Esta mensagem não falhou.');
      // What waits is dropped before the interrupt, or the outbox would hand it over as soon as
      // the agent rests. Without a driver the words still come back.
      case 'interrupt':
        this.host.giveBack(outbox.drop());
        return link.driver?.interrupt();
      case 'compact':
        return this.compact();

      case 'allow':
        return this.answer(message.id, { kind: 'allow', suggestion: message.suggestion });
      case 'deny':
        return this.answer(message.id, { kind: 'deny', message: message.message });
      case 'answer':
        return this.answer(message.id, { kind: 'answer', answers: message.answers });

      case 'shell':
        return this.run(message.command);
      case 'shellStop':
        return must(this.commands.stop(message.id), 'Este comando já terminou.');
      case 'taskOutput':
        return this.later(this.readOutput(message.id));
      // The empty report sends the status again whether stopping worked or not, so the page hears
      // something in both cases.
      case 'stopTask':
        return this.later(this.driver.stopTask(message.id).finally(() => page.report({})));

      case 'btw':
        return this.aside.ask(message.question, surroundings.aside(card, message.question));
      case 'btwClose':
        return this.aside.close();
      case 'conversations':
        return this.later(this.offer());
      // Takes an id from the latest list that `offer` sent; before the first list the set is empty
      // and each id is refused.
      case 'resume':
        must(this.offered.has(message.id), 'Esta conversa não está na lista.');
        return this.host.goTo(message.id);
      case 'files':
        return this.later(this.find(message.query));

      case 'model':
        must(/^\S{1,200}$/.test(message.value), NO_MODEL);
        return this.choose({ model: message.value });
      case 'fast':
        return this.choose({ fast: message.on });
      case 'effort':
        return this.choose({ effort: message.value });
      case 'mode':
        return this.choose({ mode: message.value });
      case 'usage':
        return this.later(this.driver.readUsage());
      // A restart needs no running agent, but reading the models does: `driver` throws without
      // one.
      case 'models':
        if (!message.reload || page.info.modelsReload !== 'restart') return this.later(this.driver.readModels());
        return this.host.startAgainSoon();
      case 'retry':
      case 'restart':
        return this.host.startAgain(); // also an agent that works: it has fallen silent
    }
  }

  /**
   * `kept` already holds all that was chosen so far, so `late` starts empty and gathers what is
   * chosen from here until the agent is live.
   */
  choicesAtStart(): Choices {
    const { kept, card } = this.host;
    this.late = {};
    return kept.choices(card.id);
  }

  /** The agent has started, and may not know yet of what was chosen meanwhile. */
  catchUp(): void {
    // The link must be live by now, or `choose` would just put these back into `late`. They stay
    // there until the next `choicesAtStart`.
    if (Object.keys(this.late).length > 0) this.choose(this.late);
  }

  /**
   * Throws before any promise exists, so a missing agent is a refusal to the caller of `take` and
   * not a notice from `later`.
   */
  private get driver(): ChatDriver {
    const { link } = this.host;
    if (!link.isLive) throw told('refused', 'O agente não está rodando.');
    return link.driver!;
  }

  /** The agent's own folder; before it has told it, the card's. */
  private get folder(): string {
    return this.host.page.info.cwd ?? this.host.card.terminal.directory ?? '~';
  }

  /**
   * The driver is fetched first: without an agent this refuses before `work` marks a turn that
   * nothing would carry out.
   */
  private compact(): void {
    const { driver } = this;
    must(!this.host.isWorking, 'O agente ainda trabalha.');
    this.host.work();
    driver.compact();
  }

  private answer(id: string, answer: RequestAnswer): void {
    const request = this.host.page.requests.find((one) => one.id === id);
    if (!request) throw told('refused', 'Isso não espera mais uma resposta.');
    // A denial fits any request, answers fit a question, and permission fits the rest. Allowing a
    // question compares false with true and is refused.
    const fits = answer.kind === 'deny' || (answer.kind === 'answer') === (request.kind === 'question');
    must(fits, 'Isso não responde ao que o agente pediu.');
    this.driver.answer(request, answer);
    const text = answer.kind === 'deny' && answer.message;
    // The reason for a denial stands in the conversation as the person's words, unless it is a
    // known refusal. `received` keeps it from counting as unread and being carried into another
    // conversation.
    if (text && !isKnownRefusal(text)) this.host.page.put({ kind: 'user', id: randomUUID(), text, received: true });
  }

  private run(command: string): void {
    const { surroundings, card } = this.host;
    void this.commands.run(command, () => surroundings.shell(card, this.folder, command)).catch(report);
  }

  /**
   * Without a live agent the choice is kept at once. With one, the driver must accept it first: if
   * it rejects, nothing is kept and `later` tells why.
   */
  private choose(choices: Choices): void {
    const { kept, link, page, card } = this.host;
    if (!link.isLive) {
      // A later choice wins over an earlier one of the same name: model a, then fast, then model b
      // leaves model b and fast.
      this.late = { ...this.late, ...choices };
      kept.choose(card.id, choices);
      return page.tell(shownChoices(choices, page.info)); // it starts with them
    }
    const chosen = link.driver!.choose(choices).then((left) => {
      // Kept before the restart below, because the new start reads its choices from `kept`. What
      // comes back in `left` is what calls for that restart.
      kept.choose(card.id, choices);
      if (Object.keys(left).length === 0) return;
      page.tell(left);
      this.host.startAgainSoon();
    });
    this.later(chosen);
  }

  private async offer(): Promise<void> {
    const { surroundings, card } = this.host;
    const others = await surroundings.others(card, this.folder).catch((error: unknown) => {
      report(error);
      return []; // the page waits for a list
    });
    // Replaces the set before the page gets the list, so each conversation it shows can be resumed
    // at once and those of an older list cannot.
    this.offered = new Set(others.map(({ id }) => id));
    this.host.call('conversations', others);
  }

  /**
   * Tells the page of each step through the status: "loading", then "read" or "missing". A failed
   * read counts as missing and makes no notice.
   */
  private async readOutput(id: string): Promise<void> {
    const { page, link, surroundings, card } = this.host;
    const put = (output: ChatTaskOutput): void => {
      // Takes this output out and puts it last, so the oldest falls off. With a to f there and g
      // new, `slice(-5)` keeps b to f, and g makes six.
      const others = Object.entries(page.status.outputs ?? {}).filter(([other]) => other !== id);
      page.report({ outputs: Object.fromEntries([...others.slice(1 - MOST_OUTPUTS), [id, output]]) });
    };
    const path = link.driver?.outputFile(id) ?? null;
    if (path === null) return put({ state: 'missing' });
    // What an earlier read found stays beside "loading" until the new result replaces it.
    put({ ...page.status.outputs?.[id], state: 'loading' });
    const found = await surroundings.output(card, path).catch(() => null);
    put(found ? { state: 'read', ...found } : { state: 'missing' });
  }

  /**
   * The query goes back with its files, so an answer can be matched to what was typed. A failure
   * to reach the machine or to search gives an empty list.
   */
  private async find(query: string): Promise<void> {
    const { page, surroundings, card } = this.host;
    const { folder } = this;
    const found = surroundings.place(card).then(({ machine }) => this.files.find(machine, folder, query));
    page.tell({ fileQuery: query, files: await found.catch(() => []) }, true); // one is asked for with each letter
  }

  /**
   * Does not wait, so `take` returns while the work goes on. An `Error` is told in the
   * conversation; anything else thrown goes to `report` alone.
   */
  private later(work: Promise<unknown>): void {
    work.catch((error: unknown) => {
      if (!(error instanceof Error)) return report(error);
      const said = say('Não deu: %@', reasonOf(error));
      this.host.page.put({ kind: 'notice', id: randomUUID(), level: 'error', text: '', said });
    });
  }
}

/**
 * The condition is worked out before the call, so `must(outbox.hurry(id), …)` does the work and
 * then throws if there was nothing to do.
 */
function must(holds: boolean, otherwise: string): void {
  if (!holds) throw told('refused', otherwise);
}
