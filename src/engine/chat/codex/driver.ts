// Codex without a terminal: its own server for other programs, on its standard input and output. Messages and fields that are
// not known here are passed over.
import { randomUUID } from 'node:crypto';
import { capital } from '../../../shared/capital.ts';
import type { ChatRequest } from '../../../shared/chat.ts';
import { fieldsOf, type Fields } from '../../../shared/validate.ts';
import { AgentChild } from '../agent-child.ts';
import { clipped } from '../clipped.ts';
import { Conversation } from '../conversation.ts';
import {
  type Opening,
  AgentError,
  type ChatDriver,
  type Choices,
  type DriverEvents,
  type PersonMessage,
  type RequestAnswer,
  type TurnEnd,
} from '../driver.ts';
import { records, text } from '../loose.ts';
import type { PageState } from '../page-state.ts';
import { PendingRequests } from '../pending-requests.ts';
import { stepNow } from '../step-words.ts';
import { answerFor, requestOf, type Asked } from './approvals.ts';
import { CODEX_INFO, isMode, limitsIn, modelsIn, modeParams, threadInfo } from './info.ts';
import { codexItem } from './items.ts';
import { Rpc } from './rpc.ts';

const STOP_MS = 10_000;
const CLIENT = { name: 'kestrun', title: 'Kestrun', version: '1' };

export class CodexDriver implements ChatDriver {
  readonly ready: Promise<void>;
  private readonly page: PageState;
  private readonly events: DriverEvents;
  private readonly child: AgentChild;
  private readonly rpc: Rpc;
  private readonly requests: PendingRequests<Asked>;
  private choices: Choices;
  private thread = '';
  /** The turn that runs; empty while its name is not known. */
  private turn: string | null = null;
  private began = 0;
  private stopping: NodeJS.Timeout | undefined;

  constructor({ child, page, events, choices, conversation }: Opening) {
    this.page = page;
    this.events = events;
    this.choices = choices;
    this.requests = new PendingRequests(page);
    this.child = new AgentChild(child, {
      record: (record) => this.rpc.heard(record),
      exited: (code, errors) => {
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
    this.ready = this.begin(conversation);
  }

  send(messages: readonly PersonMessage[]): void {
    const { model, effort, mode } = this.choices;
    const input = messages.flatMap(inputsOf);
    const chosen = { ...(model && { model }), ...(effort && { effort }), ...modeParams(mode) };
    this.turn = '';
    this.rpc.ask('turn/start', { threadId: this.thread, input, ...chosen }).then(
      ({ turn }) => {
        if (this.turn === '') this.turn = text(fieldsOf(turn).id);
      },
      (error: Error) => {
        this.complain(error.message);
        this.finish('failed');
      },
    );
  }

  interrupt(): void {
    if (this.turn === null || this.stopping) return;
    this.rpc.ask('turn/interrupt', { threadId: this.thread, turnId: this.turn }).catch(() => {}); // the time below tells
    this.stopping = setTimeout(() => this.finish('interrupted'), STOP_MS);
  }

  answer({ id }: ChatRequest, answer: RequestAnswer): void {
    const asked = this.requests.take(id);
    if (!asked) return;
    this.rpc.answer(asked.id, answerFor(asked, answer));
    if (answer.kind !== 'deny' || !answer.message || this.turn === null) return;
    // a refusal itself carries no words
    const input = [{ type: 'text', text: answer.message }];
    const steered = this.rpc.ask('turn/steer', { threadId: this.thread, expectedTurnId: this.turn, input });
    steered.catch((error: Error) => this.complain(error.message));
  }

  /** They go with the next message. */
  choose(choices: Choices): Promise<Choices> {
    const { model, effort, mode, fast } = choices;
    if (fast !== undefined) return Promise.reject(new AgentError('o Codex não tem um modo rápido aqui'));
    if (mode !== undefined && !isMode(mode)) return Promise.reject(new AgentError('o Codex não conhece este modo'));
    this.choices = { ...this.choices, ...choices };
    this.page.tell({
      ...(model && { model, currentModel: model }),
      ...(effort && { effort }),
      ...(mode && { permissionMode: mode }),
    });
    return Promise.resolve({});
  }

  async readModels(): Promise<void> {
    const { data } = await this.rpc.ask('model/list', { limit: 100 });
    this.page.tell({ models: modelsIn(data) }, true);
  }

  async readUsage(): Promise<void> {
    this.page.tell(limitsIn(await this.rpc.ask('account/rateLimits/read').catch(() => ({}))), true);
  }

  compact(): void {
    this.turn = '';
    this.rpc.ask('thread/compact/start', { threadId: this.thread }).catch((error: Error) => {
      this.complain(error.message);
      this.finish('failed');
    });
  }

  stopTask(): Promise<boolean> {
    return Promise.resolve(false);
  }

  outputFile(): null {
    return null;
  }

  end(): Promise<void> {
    clearTimeout(this.stopping);
    return this.child.end();
  }

  private async begin(conversation: string | null): Promise<void> {
    await this.rpc.ask('initialize', { clientInfo: CLIENT });
    this.rpc.tell('initialized');
    const told = conversation
      ? await this.rpc.ask('thread/resume', { threadId: conversation })
      : await this.rpc.ask('thread/start');
    const { model, effort, mode } = this.choices;
    const info = threadInfo(told);
    this.thread = info.sessionID ?? '';
    this.events.conversation(this.thread);
    this.page.tell({ ...CODEX_INFO, ...info });
    await this.choose({ ...(model && { model }), ...(effort && { effort }), ...(mode && isMode(mode) && { mode }) });
    if (conversation) this.read(fieldsOf(told.thread));
    void this.readModels().catch(() => {}); // the page says that there is no list
    void this.readUsage();
  }

  private read({ turns }: Fields): void {
    const conversation = new Conversation();
    for (const turn of records(turns)) {
      for (const item of records(turn.items)) {
        const known = codexItem(item);
        if (known) conversation.put(known);
      }
    }
    this.page.replace(conversation);
  }

  private told(method: string, params: Fields): void {
    switch (method) {
      case 'turn/started':
        this.turn = text(fieldsOf(params.turn).id);
        this.began = Date.now();
        return this.events.turnBegan();
      case 'turn/completed':
        return this.completed(fieldsOf(params.turn));
      case 'item/started':
      case 'item/completed':
        return this.item(fieldsOf(params.item), method === 'item/started');
      case 'item/agentMessage/delta':
      case 'item/reasoning/summaryTextDelta':
        return this.page.write(text(params.itemId), text(params.delta));
      case 'item/reasoning/summaryPartAdded':
        return this.page.write(text(params.itemId), '\n\n');
      case 'item/commandExecution/outputDelta':
        return this.printed(text(params.itemId), text(params.delta));
      case 'turn/plan/updated':
        return this.planned(params);
      case 'thread/tokenUsage/updated':
        return this.used(fieldsOf(params.tokenUsage));
      case 'account/rateLimits/updated':
        return this.page.tell(limitsIn(params));
      case 'serverRequest/resolved':
        return void this.requests.take(String(params.requestId));
      case 'error':
        if (params.willRetry !== true) this.complain(text(fieldsOf(params.error).message));
    }
  }

  private item(given: Fields, isRunning: boolean): void {
    if (given.type === 'userMessage') return; // it stands there since it was sent
    if (given.type === 'contextCompaction' && isRunning) {
      return this.page.report({ compacting: { since: Date.now(), beats: 0, automatic: false } });
    }
    const item = codexItem(given);
    if (!item) return;
    if (item.kind === 'divider') this.page.report({ compacting: undefined });
    this.page.put(
      isRunning && (item.kind === 'text' || item.kind === 'thinking') ? { ...item, streaming: true } : item,
    );
    if (!isRunning) return;
    const now = item.kind === 'tool' ? stepNow(item.tool) : item.kind === 'thinking' ? 'pensando' : 'escrevendo';
    this.page.report({ activity: capital(now) });
  }

  private printed(id: string, more: string): void {
    this.page.edit(id, (item) => {
      if (item.kind !== 'tool') return item;
      const stdout = clipped((item.tool.result?.stdout ?? '') + more);
      return { ...item, tool: { ...item.tool, result: { ...item.tool.result, stdout } } };
    });
  }

  private planned({ turnId, plan }: Fields): void {
    const todos = records(plan).map(({ step, status }) => ({
      content: text(step),
      status: status === 'inProgress' ? 'in_progress' : text(status),
    }));
    this.page.put({ kind: 'tool', id: `${text(turnId)}:plan`, tool: { name: 'TodoWrite', input: { todos } } });
  }

  private used({ last, modelContextWindow: window }: Fields): void {
    const { totalTokens: used } = fieldsOf(last);
    if (typeof used === 'number' && typeof window === 'number') {
      this.page.tell({ contextUsed: used, contextWindow: window });
    }
  }

  private request(asked: Asked): void {
    const item = this.page.conversation.get(text(asked.params.itemId));
    const request = requestOf(asked, item?.kind === 'tool' ? item.tool.input.changes : []);
    if (request) this.requests.add(request, asked);
    else this.rpc.refuse(asked.id);
  }

  private completed({ status, error }: Fields): void {
    const { message } = fieldsOf(error);
    if (status === 'failed' && typeof message === 'string') this.complain(message);
    this.finish(status === 'interrupted' ? 'interrupted' : status === 'failed' ? 'failed' : 'done');
  }

  private finish(how: TurnEnd): void {
    clearTimeout(this.stopping);
    this.stopping = undefined;
    if (this.turn === null) return;
    this.turn = null;
    this.requests.clear();
    const subtype = { done: 'success', interrupted: 'error_during_execution', failed: 'error' }[how];
    const durationMs = this.began > 0 ? Date.now() - this.began : undefined;
    this.began = 0;
    const stats = { isError: how === 'failed', subtype, ...(durationMs !== undefined && { durationMs }) };
    this.page.put({ kind: 'result', id: randomUUID(), stats });
    this.events.turnEnded(how);
  }

  private complain(message: string): void {
    if (message) this.page.put({ kind: 'notice', id: randomUUID(), level: 'error', text: message });
  }
}

function inputsOf({ text: said, images }: PersonMessage): Fields[] {
  const pictures = images.map(({ mediaType, data }) => ({ type: 'image', url: `data:${mediaType};base64,${data}` }));
  return said ? [...pictures, { type: 'text', text: said }] : pictures;
}
