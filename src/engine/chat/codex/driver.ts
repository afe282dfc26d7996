// Codex without a terminal: its own server for other programs, on its standard input and output. Messages and fields that are
// not known here are passed over.
import { randomUUID } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import type { ChatItem, ChatRequest, ChatTool } from '../../../shared/chat.ts';
import type { ServiceFault } from '../../../shared/chat-status.ts';
import { reasonOf } from '../../../shared/protocol.ts';
import { inPortuguese, say } from '../../../shared/said.ts';
import { fieldsOf, type Fields } from '../../../shared/validate.ts';
import { isCodexMode, shownChoices, type Choices } from '../../agents/choices.ts';
import { serviceFault } from '../../agents/service-fault.ts';
import { AgentChild } from '../agent-child.ts';
import { clipped } from '../clipped.ts';
import type { Conversation } from '../conversation.ts';
import {
  type Opening,
  AgentError,
  type ChatDriver,
  type DriverEvents,
  type PersonMessage,
  type RequestAnswer,
  type TurnEnd,
} from '../driver.ts';
import { records, text } from '../loose.ts';
import type { PageState } from '../page-state.ts';
import { PendingRequests } from '../pending-requests.ts';
import { SignsOfLife } from '../signs-of-life.ts';
import { AGENT, under, type Speaker } from '../speaker.ts';
import { activityOf } from '../steps.ts';
import { answerFor, answersAsText, QUESTIONS, requestOf, type Asked } from './approvals.ts';
import { conversationOf } from './history.ts';
import { CODEX_INFO, limitsIn, modelsIn, threadInfo, threadParams, turnParams } from './info.ts';
import { codexItem } from './items.ts';
import { Rpc } from './rpc.ts';
import { CodexSubagents } from './subagents.ts';

/**
 * So long may a turn take to end after the person stops it; then it is finished here without word
 * from Codex.
 */
const STOP_MS = 10_000;
/** Codex's own server keeps the conversation of a terminal for a minute after that has ended. */
const KEPT_MS = 90_000;
/**
 * The pause between two tries to resume, which makes about 45 pauses at most within KEPT_MS.
 */
const KEPT_LOOK_MS = 2000;
const CLIENT = { name: 'kestrun', title: 'Kestrun', version: '1' };

/**
 * Drives one Codex process over Rpc. What the person does goes out as requests, what Codex tells
 * comes back through told, and what it asks comes through request. `turn` ties them together: null
 * when nothing runs, empty from the moment a turn is asked for, and its id once Codex has named
 * it. The ways in which a turn can end meet in finish.
 */
export class CodexDriver implements ChatDriver {
  /**
   * Settles when the thread is open and, for an old conversation, its history is on the page;
   * rejects when that fails.
   */
  readonly ready: Promise<void>;
  private readonly page: PageState;
  private readonly events: DriverEvents;
  private readonly child: AgentChild;
  private readonly rpc: Rpc;
  private readonly requests: PendingRequests<Asked>;
  private readonly subagents: CodexSubagents;
  private readonly life: SignsOfLife;
  private choices: Choices;
  /** The turn that runs; empty while its name is not known. */
  private turn: string | null = null;
  /**
   * When the turn began, in milliseconds; 0 until Codex says so, and then the result carries no
   * duration.
   */
  private began = 0;
  /** The person asked for the summary that is being made. */
  private isOrdered = false;
  /** How often it has tried to reach its service in this turn. */
  private tries = 0;
  /**
   * Set from the person's wish to stop until finish. That it is set also makes begun repeat the
   * wish.
   */
  private stopping: NodeJS.Timeout | undefined;
  /**
   * Lets resume give up its tries when the process is gone.
   */
  private hasEnded = false;

  constructor({ child, page, events, choices, conversation }: Opening) {
    this.page = page;
    this.events = events;
    this.choices = choices;
    this.requests = new PendingRequests(page);
    this.subagents = new CodexSubagents(page);
    // These callbacks use `rpc` and `life`, which are set further down: they read the fields when
    // a record comes, not while the child is being made.
    this.child = new AgentChild(child, {
      record: (record) => {
        this.rpc.heard(record);
        // Each record counts as a sign of life, whatever it says.
        this.life.heard();
      },
      exited: (code, errors) => {
        this.hasEnded = true;
        this.life.stop();
        clearTimeout(this.stopping);
        this.rpc.close();
        this.requests.clear();
        events.exited(code, errors);
      },
    });
    this.rpc = new Rpc((record) => this.child.send(record), {
      told: (method, params) => this.told(method, params),
      asked: (id, method, params) => this.request({ id, method, params }),
    });
    this.life = new SignsOfLife(page, () => this.rpc.ask('thread/loaded/list'));
    // Stands last because begin sends its first request at once and needs `rpc` for it.
    this.ready = this.begin(conversation);
  }

  send(messages: readonly PersonMessage[]): void {
    const input = messages.flatMap(inputsOf);
    // This message takes the place of an answer to the questions that still stand open. Approvals
    // are not picked out by this test.
    this.requests.clear(({ method }) => method === QUESTIONS);
    // Set before the request goes out, so that interrupt and add already see a turn while Codex
    // has not named it.
    this.turn = '';
    this.rpc.ask('turn/start', { threadId: this.thread, input, ...turnParams(this.choices) }).then(
      ({ turn }) => {
        // The turn/started message may have come before this answer, or the turn may be over
        // already; a name is filled in just where it is still awaited.
        if (this.turn === '') this.turn = text(fieldsOf(turn).id);
      },
      (error: Error) => {
        this.complain(error);
        // A start that was refused brings no turn/completed, so the turn is ended here.
        this.finish('failed');
      },
    );
  }

  interrupt(): void {
    // Nothing runs, or a stop is already under way; a second timer would take the place of the
    // first, which could then not be cleared.
    if (this.turn === null || this.stopping) return;
    this.askToStop();
    this.stopping = setTimeout(() => this.finish('interrupted'), STOP_MS);
  }

  private askToStop(): void {
    this.rpc.ask('turn/interrupt', { threadId: this.thread, turnId: this.turn }).catch(() => {}); // the time tells
  }

  answer({ id }: ChatRequest, answer: RequestAnswer): void {
    // The request is taken out, so a second answer to the same card finds nothing and sends
    // nothing.
    const asked = this.requests.take(id);
    // Questions read from the history or from an item have no open call to answer, so the reply
    // goes as the person's words. Refusing one just takes its card away.
    if (asked?.method === QUESTIONS) {
      if (answer.kind === 'answer') this.reply(id, answersAsText(answer.answers));
    } else if (asked) {
      this.rpc.answer(asked.id, answerFor(asked, answer));
      // a refusal itself carries no words
      if (answer.kind === 'deny' && answer.message) this.add(answer.message);
    }
  }

  /** They go with the next message. */
  choose(choices: Choices): Promise<Choices> {
    const { mode, fast } = choices;
    // Both checks come before anything is stored, so a refused choice leaves the earlier ones as
    // they were.
    if (fast !== undefined) return Promise.reject(new AgentError(say('o Codex não tem um modo rápido aqui')));
    if (mode !== undefined && !isCodexMode(mode))
      return Promise.reject(new AgentError(say('o Codex não conhece este modo')));
    // Merged, so a change of the model keeps the mode chosen before; send reads them through
    // turnParams. The empty answer says that nothing has to wait for a new start.
    this.choices = { ...this.choices, ...choices };
    this.page.tell(shownChoices(choices, this.page.info));
    return Promise.resolve({});
  }

  async readModels(): Promise<void> {
    const { data } = await this.rpc.ask('model/list', { limit: 100 });
    this.page.tell({ models: modelsIn(data) }, true);
  }

  async readUsage(): Promise<void> {
    // A failed request counts as an empty answer, which is why begin can leave this call without a
    // catch of its own.
    this.page.tell(limitsIn(await this.rpc.ask('account/rateLimits/read').catch(() => ({}))), true);
  }

  compact(): void {
    // A summary runs as a turn of its own, so it can be interrupted and ends through finish like
    // the others.
    this.turn = '';
    this.isOrdered = true;
    this.rpc.ask('thread/compact/start', { threadId: this.thread }).catch((error: Error) => {
      this.complain(error);
      this.finish('failed');
    });
  }

  async stopTask(id: string): Promise<boolean> {
    // The task's id is the id of the subagent's thread. Without a turn to name, there is nothing
    // to interrupt and the answer is false.
    const turnId = this.subagents.turnOf(id);
    if (turnId === undefined) return false;
    await this.rpc.ask('turn/interrupt', { threadId: id, turnId });
    return true;
  }

  outputFile(): null {
    return null;
  }

  end(): Promise<void> {
    // Otherwise the timer could still report an interrupted turn after the driver was told to end.
    clearTimeout(this.stopping);
    return this.child.end();
  }

  private reply(row: string, output: string): void {
    // The answer is shown in the row of the question itself and then sent as words, since no call
    // waits for it.
    this.page.edit(row, (item) => (item.kind === 'tool' ? { ...item, tool: { ...item.tool, output } } : item));
    this.add(output);
  }

  /** More words from the person. Nothing may run that hears them: a subagent asks after the turn too. */
  private add(words: string): void {
    // With no turn running there is nothing to steer, so the words begin a new one.
    if (this.turn === null) return this.send([{ id: randomUUID(), text: words, images: [] }]);
    const input = [{ type: 'text', text: words }];
    const steered = this.rpc.ask('turn/steer', { threadId: this.thread, expectedTurnId: this.turn, input });
    steered.catch((error: Error) => this.complain(error));
  }

  private get thread(): string {
    // Empty until begin has heard of the thread, so requests that name it must come after `ready`.
    return this.subagents.own;
  }

  /**
   * The order matters: the handshake first, then the thread, whose id must be stored before it is
   * announced and before the history is read. Models and limits come last and are not waited for,
   * so their failure does not keep the conversation from opening.
   */
  private async begin(conversation: string | null): Promise<void> {
    await this.rpc.ask('initialize', { clientInfo: CLIENT });
    this.rpc.tell('initialized');
    const chosen = threadParams(this.choices);
    const told = conversation ? await this.resume(conversation, chosen) : await this.rpc.ask('thread/start', chosen);
    const info = threadInfo(told);
    this.subagents.own = info.sessionID ?? '';
    this.events.conversation(this.thread);
    this.page.tell({ ...CODEX_INFO, ...info });
    if (conversation) this.goOn(await conversationOf(fieldsOf(told.thread), this.rpc));
    void this.readModels().catch(() => {}); // the page says that there is no list
    void this.readUsage();
  }

  /** What it asked last, and nobody has answered, still waits. */
  private goOn(conversation: Conversation): void {
    // The history goes onto the page first, and the cards of its open questions are added to it
    // afterwards.
    this.page.replace(conversation);
    const last: ChatItem[] = [];
    // Goes from the newest item back to the person's last message, since whatever was asked before
    // that has had its reply. Putting each item in front restores the order: after a message, A
    // and B are met as B, A and kept as A, B. Items of subagents, which have a parent, are left
    // out.
    for (const item of conversation.backwards()) {
      if (item.kind === 'user') break;
      if (item.parent === undefined) last.unshift(item);
    }
    for (const item of last) this.ask(item);
  }

  private ask(item: ChatItem): void {
    if (item.kind !== 'tool' || item.tool.name !== 'AskUserQuestion') return;
    const { id, tool } = item;
    // The item's id serves as the request's id too, which is how reply finds the row to write the
    // answer into.
    const request = { id, kind: 'question', toolName: tool.name, input: tool.input, toolUseID: id } as const;
    this.requests.add(request, { id, method: QUESTIONS, params: {} });
  }

  private async resume(threadId: string, chosen: Fields): Promise<Fields> {
    // The pause stands in the loop's last clause, so the first try is made at once and later ones
    // wait 2 seconds.
    for (const end = performance.now() + KEPT_MS; ; await pause(KEPT_LOOK_MS)) {
      try {
        return await this.rpc.ask('thread/resume', { threadId, ...chosen });
      } catch (error) {
        // Just this refusal passes with time. Another error, the end of the process or the end of
        // the 90 seconds is thrown on to begin and so rejects `ready`.
        const isKept = /active writer/.test((error as Error).message);
        if (!isKept || this.hasEnded || performance.now() > end) throw error;
        this.events.kept();
      }
    }
  }

  private told(method: string, params: Fields): void {
    // A message that names no thread is taken as one about the conversation's own; one from a
    // thread without a known speaker is dropped.
    const speaker = this.subagents.speakerIn(params.threadId ?? this.thread);
    if (speaker === undefined) return;
    switch (method) {
      case 'turn/started':
        if (speaker === AGENT) return this.begun(params.turn);
        this.subagents.began(params.threadId, params.turn);
        return this.page.report(this.subagents.status);
      case 'turn/completed':
        if (speaker === AGENT) return this.completed(fieldsOf(params.turn));
        this.subagents.ended(params.threadId, fieldsOf(params.turn).status);
        return this.page.report(this.subagents.status);
      case 'item/started':
      case 'item/completed':
        return this.item(fieldsOf(params.item), speaker, {
          isRunning: method === 'item/started',
          thread: params.threadId,
        });
      case 'item/agentMessage/delta':
      case 'item/reasoning/summaryTextDelta':
        return this.page.write(text(params.itemId), text(params.delta));
      case 'item/reasoning/summaryPartAdded':
        // A new part of the summary goes into the same item, set apart by a blank line.
        return this.page.write(text(params.itemId), '\n\n');
      case 'item/commandExecution/outputDelta':
        return this.printed(text(params.itemId), text(params.delta));
      case 'turn/plan/updated':
        return this.planned(params, speaker);
      case 'thread/tokenUsage/updated':
        return speaker === AGENT ? this.used(fieldsOf(params.tokenUsage)) : undefined;
      case 'account/rateLimits/updated':
        return this.page.tell(limitsIn(params));
      case 'serverRequest/resolved':
        // The request was settled, so its card goes without an answer being sent. The id is made a
        // string because requestOf stores it as one.
        return void this.requests.take(String(params.requestId));
      case 'error':
        return speaker === AGENT ? this.failed(params) : undefined;
    }
  }

  private begun(turn: unknown): void {
    this.turn = text(fieldsOf(turn).id);
    this.began = Date.now();
    this.tries = 0;
    this.events.turnBegan();
    // Repeats a stop that the person asked for before the turn had a name; the first request went
    // out with an empty turnId.
    if (this.stopping) this.askToStop(); // one that has not begun cannot be stopped
  }

  private item(given: Fields, speaker: Speaker, { isRunning, thread }: { isRunning: boolean; thread: unknown }): void {
    if (given.type === 'userMessage') return; // it stands there since it was sent
    if (given.type === 'subAgentActivity') {
      this.subagents.heard(given, speaker);
      return this.page.report(this.subagents.status);
    }
    // Shown from here until a divider item arrives or the process reports otherwise; without an
    // order from compact it is called automatic.
    if (given.type === 'contextCompaction' && isRunning && speaker === AGENT) {
      return this.page.report({ compacting: { since: Date.now(), beats: 0, automatic: !this.isOrdered } });
    }
    const item = codexItem(given);
    if (!item) return;
    if (item.kind === 'divider') this.page.report({ compacting: undefined });
    if (item.kind === 'text' && !isRunning) this.subagents.said(thread, item.source);
    // Marked as streaming while deltas are still to come; when the item is completed it is put
    // again without the mark.
    const isWritten = isRunning && (item.kind === 'text' || item.kind === 'thinking');
    this.page.put({ ...item, ...under(speaker), ...(isWritten && { streaming: true }) });
    // A question can be shown as a card once its item is complete, for by then the whole input is
    // there.
    if (!isRunning && speaker === AGENT) this.ask(item);
    if (!isRunning) return;
    const activity =
      item.kind === 'tool' ? activityOf(item.tool) : ({ kind: item.kind === 'thinking' ? 'think' : 'answer' } as const);
    if (speaker === AGENT) return this.page.report({ activity });
    this.subagents.step(speaker, activity);
    this.page.report(this.subagents.status);
  }

  private printed(id: string, more: string): void {
    this.page.edit(id, (item) => {
      if (item.kind !== 'tool') return item;
      // Output comes in pieces and is added to what is there. Clipping after each piece keeps a
      // command that prints without end from filling the page's memory.
      const stdout = clipped((item.tool.result?.stdout ?? '') + more);
      return { ...item, tool: { ...item.tool, result: { ...item.tool.result, stdout } } };
    });
  }

  private planned({ turnId, plan }: Fields, speaker: Speaker): void {
    const todos = records(plan).map(({ step, status }) => ({
      content: text(step),
      status: status === 'inProgress' ? 'in_progress' : text(status),
    }));
    const tool: ChatTool = { name: 'TodoWrite', input: { todos } };
    // The id is made from the turn, so each new state of the plan goes under the same id and
    // another turn gets a row of its own.
    this.page.put({ kind: 'tool', id: `${text(turnId)}:plan`, tool, ...under(speaker) });
  }

  private used({ last, modelContextWindow: window }: Fields): void {
    const { totalTokens: used } = fieldsOf(last);
    if (typeof used === 'number' && typeof window === 'number') {
      this.page.tell({ contextUsed: used, contextWindow: window });
    }
  }

  private request(asked: Asked): void {
    const item = this.page.conversation.get(text(asked.params.itemId));
    // An approval of file changes names just the item, so the changes are looked up there; without
    // such an item the list is empty.
    const request = requestOf(asked, item?.kind === 'tool' ? item.tool.input.changes : []);
    if (request) this.requests.add(request, asked);
    else this.rpc.refuse(asked.id);
  }

  /** What ends the turn comes again with its end. */
  private failed({ willRetry, error }: Fields): void {
    if (willRetry !== true) return;
    // Counts before it shows, so the first retry reads "1"; begun sets the count back to 0 for the
    // next turn.
    this.page.report({ activity: { kind: faultIn(error), subject: String(++this.tries) } });
  }

  private completed({ status, error }: Fields): void {
    // A status other than failed or interrupted, also a missing one, counts as done.
    if (status !== 'failed') return this.finish(status === 'interrupted' ? 'interrupted' : 'done');
    const why = text(fieldsOf(error).message);
    // Put before finish, so that the reason stands above the result of the turn.
    if (why) this.complain(new AgentError(why));
    this.finish('failed', faultIn(error));
  }

  private finish(how: TurnEnd, fault?: ServiceFault): void {
    clearTimeout(this.stopping);
    this.stopping = undefined;
    // Whoever comes second stops here. If the timer has ended a turn and its turn/completed
    // arrives later, no second result is put and turnEnded is not called again.
    if (this.turn === null) return;
    this.turn = null;
    this.isOrdered = false;
    const subtype = { done: 'success', interrupted: 'error_during_execution', failed: 'error' }[how];
    const durationMs = this.began > 0 ? Date.now() - this.began : undefined;
    this.began = 0;
    const stats = {
      isError: how !== 'done',
      subtype,
      ...(fault && { fault }),
      ...(durationMs !== undefined && { durationMs }),
    };
    // The state is reset before this, so a new turn that turnEnded may bring about starts from a
    // clean state.
    this.page.put({ kind: 'result', id: randomUUID(), stats });
    this.events.turnEnded(how);
  }

  /** The person's alert takes its text from there too. */
  private complain(error: Error): void {
    const said = reasonOf(error);
    this.page.put({ kind: 'notice', id: randomUUID(), level: 'error', text: inPortuguese(said), said });
  }
}

/** Its name, or a name and in it the service's status. */
function faultIn(error: unknown): ServiceFault {
  const { codexErrorInfo: info } = fieldsOf(error);
  // Takes the status from the first value in the object: { name: { httpStatusCode: 503 } } gives
  // 503. Without such an object it is undefined.
  const [status] = Object.values(fieldsOf(info)).map((about) => fieldsOf(about).httpStatusCode);
  return serviceFault(text(info), status);
}

function inputsOf({ text: said, images }: PersonMessage): Fields[] {
  const pictures = images.map(({ mediaType, data }) => ({ type: 'image', url: `data:${mediaType};base64,${data}` }));
  // Pictures come before the words, and a message of pictures alone gets no empty text.
  return said ? [...pictures, { type: 'text', text: said }] : pictures;
}
