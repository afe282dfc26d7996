// Claude Code without a terminal: it takes and gives JSON on its standard input and output. Messages and fields that are not
// known here are passed over, since every version brings new ones.
import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import type { ChatRequest, ResultStats } from '../../../shared/chat.ts';
import { fieldsOf, isRecord, type Fields } from '../../../shared/validate.ts';
import { AgentChild } from '../agent-child.ts';
import { clipped } from '../clipped.ts';
import type { ChatDriver, Choices, DriverEvents, PersonMessage, RequestAnswer, TurnEnd } from '../driver.ts';
import { text } from '../loose.ts';
import type { PageState } from '../page-state.ts';
import { PendingRequests } from '../pending-requests.ts';
import { stepNow } from '../step-words.ts';
import { Control } from './control.ts';
import { contextInfo, contextUsed, contextWindow, limitInfo, startInfo, turnInfo } from './info.ts';
import { ClaudeItems } from './items.ts';
import { permissionFor, requestOf } from './permissions.ts';
import { summarized } from './record.ts';
import { ClaudeStream } from './stream.ts';
import { ClaudeTasks } from './tasks.ts';

/** Servers of tools start with it. */
const START_MS = 120_000;
const STOP_MS = 10_000;
/** For what only newer ones know. */
const EXTRA_MS = 5000;
const SIGN_OF_LIFE_MS = 10_000;

const LEVEL = /^[a-z]{1,20}$/;
const MODE = /^[A-Za-z]{1,40}$/;

/** Each value is one argument with its option, so that none can pass for another option. */
export function claudeArguments({ model, effort, mode }: Choices): string[] {
  return [
    ...['--print', '--verbose', '--input-format=stream-json', '--output-format=stream-json'],
    ...['--include-partial-messages', '--permission-prompt-tool=stdio'],
    ...(model ? [`--model=${model}`] : []),
    ...(effort && LEVEL.test(effort) ? [`--effort=${effort}`] : []),
    ...(mode && MODE.test(mode) ? [`--permission-mode=${mode}`] : []),
  ];
}

export class ClaudeDriver implements ChatDriver {
  readonly ready: Promise<void>;
  private readonly page: PageState;
  private readonly events: DriverEvents;
  private readonly child: AgentChild;
  private readonly control: Control;
  private readonly items: ClaudeItems;
  private readonly stream: ClaudeStream;
  private readonly tasks = new ClaudeTasks();
  private readonly requests: PendingRequests<Fields>;
  private busy = false;
  /** It has been given something, and has not begun with it. */
  private given = false;
  private interrupted = false;
  /** The person asked for the summary that is being made. */
  private ordered = false;
  private stopping: NodeJS.Timeout | undefined;
  private cost = 0;
  private lastSign = 0;
  private hasEnded = false;

  constructor(child: ChildProcessWithoutNullStreams, page: PageState, events: DriverEvents, choices: Choices) {
    this.page = page;
    this.events = events;
    this.requests = new PendingRequests(page);
    this.items = new ClaudeItems(page);
    this.stream = new ClaudeStream(page);
    this.child = new AgentChild(child, {
      record: (record) => this.heard(record),
      exited: (code, errors) => this.exited(code, errors),
    });
    this.control = new Control((record) => this.child.send(record));
    this.ready = this.begin(choices);
  }

  send(messages: readonly PersonMessage[]): void {
    const [only] = messages;
    // an order such as "/review" is one only when it comes as plain text
    const isPlain = messages.length === 1 && only!.images.length === 0;
    const content = isPlain ? only!.text : messages.flatMap(blocksOf);
    this.say(content, messages.at(-1)!.id);
  }

  interrupt(): void {
    if (!(this.busy || this.given) || this.interrupted) return;
    this.interrupted = true;
    this.control.ask('interrupt').catch(() => {}); // the time below tells whether it has stopped
    this.stopping = setTimeout(
      () => this.finish('interrupted', { isError: false, subtype: 'error_during_execution' }),
      STOP_MS,
    );
  }

  answer({ id }: ChatRequest, answer: RequestAnswer): void {
    const asked = this.requests.take(id);
    if (asked) this.control.answer(id, permissionFor(asked, answer));
  }

  async choose({ model, effort, mode, fast }: Choices): Promise<Choices> {
    if (model !== undefined) {
      await this.control.ask('set_model', { model });
      this.page.tell({ model, currentModel: this.page.info.models?.find(({ value }) => value === model)?.value });
    }
    if (mode !== undefined) {
      await this.control.ask('set_permission_mode', { mode });
      this.page.tell({ permissionMode: mode });
    }
    if (fast !== undefined) {
      await this.control.ask('apply_flag_settings', { settings: { fastMode: fast } });
      this.page.tell({ fastMode: fast ? 'on' : 'off' });
    }
    if (effort === undefined) return {};
    const isSet = await this.control
      .ask('apply_flag_settings', { settings: { effortLevel: effort } })
      .catch(() => null);
    if (!isSet) return { effort };
    this.page.tell({ effort });
    return {};
  }

  /** Its list comes with its start. */
  readModels(): Promise<void> {
    this.page.tell({}, true);
    return Promise.resolve();
  }

  async readUsage(): Promise<void> {
    const usage = await this.control.ask('get_context_usage').catch(() => ({})); // an older one does not know it
    this.page.tell(contextInfo(usage), true);
  }

  compact(): void {
    this.ordered = true;
    this.say('/compact', randomUUID());
  }

  async stopTask(id: string): Promise<boolean> {
    if (!this.tasks.isRunning(id)) return false;
    const stopped = await this.control.ask('stop_task', { task_id: id }).catch(() => null);
    return stopped !== null;
  }

  outputFile(task: string): string | null {
    return this.tasks.fileOf(task);
  }

  end(): Promise<void> {
    clearTimeout(this.stopping);
    return this.child.end();
  }

  private async begin({ model, effort, mode, fast }: Choices): Promise<void> {
    const told = await this.control.ask('initialize', {}, START_MS).catch((error: unknown) => {
      if (this.hasEnded) throw error;
      return {}; // an older one: it takes messages all the same
    });
    const info = startInfo(told);
    const currentModel = info.models?.find(({ value }) => value === (model ?? 'default'))?.value;
    this.page.tell({
      ...{ agent: 'claude', customModels: true, modelsReload: 'restart', ...info },
      ...(currentModel && { currentModel }),
      ...(model && { model }),
      ...(effort && { effort }),
    });
    if (fast) await this.choose({ fast }).catch(() => {}); // the page shows that it is off
    await this.readMode(mode);
    void this.readUsage();
  }

  /** What the page says of permissions must hold, also before the agent tells it with its first turn. */
  private async readMode(chosen: string | undefined): Promise<void> {
    const settings = await this.control.ask('get_settings', {}, EXTRA_MS).catch(() => null);
    const { effort } = fieldsOf(settings?.applied);
    if (typeof effort === 'string') this.page.tell({ effort });
    if (chosen !== undefined) return this.page.tell({ permissionMode: chosen });
    const { defaultMode } = fieldsOf(fieldsOf(settings?.effective).permissions);
    if (settings) return this.page.tell({ permissionMode: typeof defaultMode === 'string' ? defaultMode : 'default' });
    await this.choose({ mode: 'default' }).catch(() => {});
  }

  private say(content: unknown, uuid: string): void {
    this.given = true;
    const { sessionID = '' } = this.page.info;
    const message = { role: 'user', content };
    this.child.send({ type: 'user', message, parent_tool_use_id: null, session_id: sessionID, uuid });
  }

  private heard(record: Fields): void {
    const parent = typeof record.parent_tool_use_id === 'string' ? record.parent_tool_use_id : undefined;
    const uuid = typeof record.uuid === 'string' ? record.uuid : randomUUID();
    switch (record.type) {
      case 'control_response':
        return this.control.heard(record);
      case 'control_request':
        return this.request(String(record.request_id), fieldsOf(record.request));
      case 'control_cancel_request':
        return void this.requests.take(String(record.request_id));
      case 'system':
        this.system(record, uuid);
        break;
      case 'stream_event':
        if (parent === undefined) this.work(); // a subagent may go on when the turn has ended
        this.stream.heard(fieldsOf(record.event), parent);
        break;
      case 'assistant': {
        if (parent === undefined) this.work();
        const message = fieldsOf(record.message);
        this.items.assistant({ message, uuid, parent });
        if (parent === undefined) this.said(message);
        break;
      }
      case 'user': {
        const message = fieldsOf(record.message);
        this.tasks.look(message.content);
        this.items.user({ message, uuid, parent, result: record.tool_use_result, live: true });
        break;
      }
      case 'result':
        return this.finished(record);
      case 'rate_limit_event':
        this.page.tell(limitInfo(record, this.page.info));
        break;
    }
    this.sign();
  }

  private system(record: Fields, uuid: string): void {
    if (this.tasks.heard(record.subtype, record)) return this.page.report(this.tasks.status);
    switch (record.subtype) {
      case 'init':
        if (this.given) this.work();
        this.page.tell(turnInfo(record, this.page.info));
        if (typeof record.session_id === 'string') this.events.conversation(record.session_id);
        break;
      case 'status': {
        const isCompacting = record.status === 'compacting';
        if (typeof record.permissionMode === 'string') this.page.tell({ permissionMode: record.permissionMode });
        if (isCompacting) this.work();
        const compacting = { since: Date.now(), beats: 0, automatic: !this.ordered };
        this.page.report({ compacting: isCompacting ? compacting : undefined });
        break;
      }
      case 'api_retry':
        this.page.report({ activity: `A API não respondeu: tentativa ${Number(record.attempt)}` });
        break;
      case 'local_command_output':
        this.page.put({ kind: 'notice', id: uuid, level: 'info', text: clipped(text(record.content)) });
        break;
      case 'compact_boundary':
        this.page.report({ compacting: undefined });
        this.page.put(summarized(uuid));
        void this.readUsage();
        break;
    }
  }

  private request(id: string, request: Fields): void {
    if (request.subtype !== 'can_use_tool') return this.control.refuse(id, 'not supported');
    const asked = requestOf(id, request);
    const { plan } = fieldsOf(request.input);
    if (asked.toolName === 'ExitPlanMode' && typeof plan === 'string' && asked.toolUseID) {
      this.page.edit(asked.toolUseID, (item) =>
        item.kind === 'tool' ? { ...item, tool: { ...item.tool, planHTML: plan } } : item,
      );
    }
    this.requests.add(asked, request);
  }

  /** It also wakes by itself, when something in the background has ended. */
  private work(): void {
    if (this.busy) return;
    this.busy = true;
    this.given = false;
    this.events.turnBegan();
  }

  private said({ usage, content }: Fields): void {
    const used = contextUsed(fieldsOf(usage));
    if (used !== undefined) this.page.tell({ contextUsed: used });
    const calls = (Array.isArray(content) ? content.filter(isRecord) : []).filter(({ type }) => type === 'tool_use');
    const { name, input } = calls.at(-1) ?? {};
    if (typeof name !== 'string') return;
    const now = stepNow({ name, input: fieldsOf(input) });
    this.page.report({ activity: now.charAt(0).toUpperCase() + now.slice(1) });
  }

  private finished(record: Fields): void {
    if (!this.busy && !this.given) return; // it was given up as silent before
    const { subtype, total_cost_usd: total, duration_ms: duration, session_id: session } = record;
    const window = contextWindow(record);
    if (window !== undefined) this.page.tell({ contextWindow: window });
    if (typeof session === 'string') this.events.conversation(session);
    const cost = typeof total === 'number' ? Math.max(0, total - this.cost) : undefined;
    if (typeof total === 'number') this.cost = total;
    this.finish(this.interrupted ? 'interrupted' : record.is_error === true ? 'failed' : 'done', {
      isError: record.is_error === true,
      subtype: typeof subtype === 'string' ? subtype : 'success',
      ...(typeof duration === 'number' && { durationMs: duration }),
      ...(cost !== undefined && { costUSD: cost }),
    });
  }

  private finish(how: TurnEnd, stats: ResultStats): void {
    clearTimeout(this.stopping);
    this.interrupted = false;
    this.ordered = false;
    this.busy = false;
    this.given = false;
    this.stream.settle();
    this.requests.clear();
    this.page.report({ compacting: undefined });
    this.page.put({ kind: 'result', id: randomUUID(), stats });
    this.events.turnEnded(how);
  }

  private exited(code: number, errors: string): void {
    this.hasEnded = true;
    clearTimeout(this.stopping);
    this.control.close();
    this.stream.settle();
    this.requests.clear();
    this.events.exited(code, errors);
  }

  /** A page that hears nothing for a minute takes the agent for silent. */
  private sign(): void {
    const { compacting } = this.page.status;
    const now = performance.now();
    if (!this.busy || now - this.lastSign < SIGN_OF_LIFE_MS) return;
    this.lastSign = now;
    this.page.report(compacting ? { compacting: { ...compacting, beats: compacting.beats + 1 } } : {});
  }
}

function blocksOf({ text, images }: PersonMessage): Fields[] {
  const pictures = images.map(({ mediaType, data }) => ({
    type: 'image',
    source: { type: 'base64', media_type: mediaType, data },
  }));
  return text ? [...pictures, { type: 'text', text }] : pictures;
}
