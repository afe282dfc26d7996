// Claude Code without a terminal: it takes and gives JSON on its standard input and output. Messages and fields that are not
// known here are passed over, since every version brings new ones.
import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import type { ChatRequest } from '../../../shared/chat.ts';
import type { ChatActivity, ServiceFault } from '../../../shared/chat-status.ts';
import { fieldsOf, type Fields } from '../../../shared/validate.ts';
import { AgentChild } from '../agent-child.ts';
import { clipped } from '../clipped.ts';
import { ULTRACODE, type Choices } from '../../agents/choices.ts';
import { serviceFault } from '../../agents/service-fault.ts';
import type { ChatDriver, DriverEvents, PersonMessage, RequestAnswer } from '../driver.ts';
import { records, text } from '../loose.ts';
import type { PageState } from '../page-state.ts';
import { PendingRequests } from '../pending-requests.ts';
import { SignsOfLife } from '../signs-of-life.ts';
import { AGENT, type Speaker } from '../speaker.ts';
import { activityOf } from '../steps.ts';
import { Control } from './control.ts';
import { contextInfo, contextUsed, limitInfo, modelsIn, startInfo, turnInfo, usageInfo } from './info.ts';
import { ClaudeItems } from './items.ts';
import { permissionFor, requestOf } from './permissions.ts';
import { summarized } from './record.ts';
import { ClaudeSettings } from './settings.ts';
import { ClaudeStream } from './stream.ts';
import { ClaudeTasks } from './tasks.ts';
import { ClaudeTurn } from './turn.ts';

/** Servers of tools start with it. */
const START_MS = 120_000;

/**
 * Records from the child come in through heard, which passes them to stream, items, tasks and
 * turn, and the person sees the outcome through the shared page. What this side asks goes out
 * through control and is settled only by a later control_response, so whatever awaits an answer
 * depends on heard being called meanwhile.
 */
export class ClaudeDriver implements ChatDriver {
  readonly ready: Promise<void>;
  private readonly page: PageState;
  private readonly events: DriverEvents;
  private readonly child: AgentChild;
  private readonly control: Control;
  private readonly items: ClaudeItems;
  private readonly stream: ClaudeStream;
  private readonly tasks: ClaudeTasks;
  private readonly requests: PendingRequests<Fields>;
  private readonly settings: ClaudeSettings;
  private readonly turn: ClaudeTurn;
  private readonly life: SignsOfLife;
  /**
   * Tells begin why initialize failed: with the process gone, ready rejects; otherwise the start
   * goes on.
   */
  private hasEnded = false;

  constructor(child: ChildProcessWithoutNullStreams, page: PageState, events: DriverEvents, choices: Choices) {
    this.page = page;
    this.events = events;
    this.requests = new PendingRequests(page);
    this.items = new ClaudeItems(page);
    this.stream = new ClaudeStream(page);
    this.tasks = new ClaudeTasks((id) => {
      const item = page.conversation.get(id);
      return item?.kind === 'tool' ? item.tool : undefined;
    });
    // Settles the agent's own stream only; those of subagents are left alone.
    this.turn = new ClaudeTurn(page, events, () => this.stream.settle(AGENT));
    this.child = new AgentChild(child, {
      record: (record) => this.heard(record),
      exited: (code, errors) => this.exited(code, errors),
    });
    this.control = new Control((record) => this.child.send(record));
    this.settings = new ClaudeSettings(this.control, page);
    this.life = new SignsOfLife(page, () => this.control.ask('get_settings'));
    // Has to come last: begin runs at once up to its first await, and by then it has already
    // written through control and child.
    this.ready = this.begin(choices);
  }

  /**
   * Expects at least one message. Several go out as one, under the id of the last.
   */
  send(messages: readonly PersonMessage[]): void {
    const [only] = messages;
    // an order such as "/review" is one only when it comes as plain text
    const isPlain = messages.length === 1 && only!.images.length === 0;
    // A message "a" with one picture, followed by "b", becomes one list: picture, "a", "b".
    const content = isPlain ? only!.text : messages.flatMap(blocksOf);
    this.say(content, messages.at(-1)!.id);
  }

  interrupt(): void {
    // An interrupt that is refused or not answered is passed over; without the catch its rejection
    // would go unhandled.
    this.turn.interrupt(() => void this.control.ask('interrupt').catch(() => {}));
  }

  answer({ id, toolUseID = '' }: ChatRequest, answer: RequestAnswer): void {
    const asked = this.requests.take(id);
    // A request that is no longer held, such as one the agent has withdrawn, gets no answer.
    if (!asked) return;
    this.control.answer(id, permissionFor(asked, answer));
    if (answer.kind === 'deny') this.denied(toolUseID);
  }

  choose(choices: Choices): Promise<Choices> {
    return this.settings.choose(choices);
  }

  /** An older one tells its list only when it starts. */
  async readModels(): Promise<void> {
    const told = await this.control.ask('list_models').catch(() => null);
    const models = modelsIn(told?.models);
    // Without a list nothing is told, so the models and the 'restart' from begin stand.
    this.page.tell({ ...(models && { models, modelsReload: true }) }, true);
  }

  async readUsage(): Promise<void> {
    // Each question falls back to an empty answer by itself, so that one failure does not cost the
    // other's figures.
    const ask = (subtype: string): Promise<Fields> => this.control.ask(subtype).catch(() => ({})); // an older one does not know it
    const [context, usage] = await Promise.all([ask('get_context_usage'), ask('get_usage')]);
    this.page.tell({ ...contextInfo(context), ...usageInfo(usage, this.page.info) }, true);
  }

  compact(): void {
    // Set before the order is written, so that the turn has it when the first record comes back.
    // The order itself travels as a plain message, not through control.
    this.turn.ordered = true;
    this.say('/compact', randomUUID());
  }

  /**
   * True means that the agent accepted the request, not that the task has ended. A refusal, no
   * answer in time and an unknown id all give false.
   */
  async stopTask(id: string): Promise<boolean> {
    if (!this.tasks.isRunning(id)) return false;
    const stopped = await this.control.ask('stop_task', { task_id: id }).catch(() => null);
    return stopped !== null;
  }

  outputFile(task: string): string | null {
    return this.tasks.fileOf(task);
  }

  end(): Promise<void> {
    this.turn.drop();
    return this.child.end();
  }

  private async begin({ model, effort, mode, fast }: Choices): Promise<void> {
    const told = await this.control.ask('initialize', {}, START_MS).catch((error: unknown) => {
      if (this.hasEnded) throw error;
      return {}; // an older one: it takes messages all the same
    });
    const info = startInfo(told);
    // Without a chosen model the entry 'default' is looked for. A chosen one that the list lacks
    // sets no currentModel, though model is still told below.
    const currentModel = info.models?.find(({ value }) => value === (model ?? 'default'))?.value;
    // Later entries win: what the agent says of itself replaces the defaults before it, and the
    // person's choices replace both.
    this.page.tell({
      ...{ agent: 'claude', customModels: true, modelsReload: 'restart', ...info },
      ...(currentModel && { currentModel }),
      ...(model && { model }),
      ...(effort && effort !== ULTRACODE && { effort }),
    });
    // This level is not told as an effort above; it goes through the settings once the agent has
    // started. A failure does not stop the start.
    if (effort === ULTRACODE) await this.settings.choose({ effort }).catch(() => {});
    if (fast) await this.settings.choose({ fast }).catch(() => {}); // the page shows that it is off
    await this.settings.readMode(mode);
    // Neither is awaited, so ready does not wait for these figures, which may reach the page after
    // it.
    void this.readUsage();
    void this.readModels();
  }

  private say(content: unknown, uuid: string): void {
    // Read when 'init' comes: only after something was given does that record count as work.
    this.turn.given = true;
    const { sessionID = '' } = this.page.info;
    const message = { role: 'user', content };
    this.child.send({ type: 'user', message, parent_tool_use_id: null, session_id: sessionID, uuid });
  }

  private heard(record: Fields): void {
    // A subagent is known by the id of the tool use that began it, the same id by which its task
    // is found.
    const speaker: Speaker = typeof record.parent_tool_use_id === 'string' ? record.parent_tool_use_id : AGENT;
    const uuid = typeof record.uuid === 'string' ? record.uuid : randomUUID();
    switch (record.type) {
      case 'control_response':
        this.control.heard(record);
        break;
      case 'control_request':
        return this.request(String(record.request_id), fieldsOf(record.request));
      case 'control_cancel_request':
        return this.withdrawn(String(record.request_id));
      case 'system':
        this.system(record, uuid);
        break;
      case 'stream_event':
        // Only the agent's own records mark the turn as working; a subagent in the background may
        // speak while the agent rests.
        if (speaker === AGENT) this.turn.work();
        this.stream.heard(fieldsOf(record.event), speaker);
        break;
      case 'assistant': {
        if (speaker === AGENT) this.turn.work();
        const message = fieldsOf(record.message);
        this.items.assistant({ message, uuid, speaker });
        const step = stepIn(message);
        // What a subagent does belongs to its task. The agent's fault, context and activity stay
        // untouched.
        if (speaker !== AGENT) {
          if (!step) break;
          this.tasks.step(speaker, step);
          this.page.report(this.tasks.status);
          break;
        }
        // Set anew by each message of the agent, so one without an error clears the fault of an
        // earlier one.
        this.turn.fault = faultIn(record);
        const used = contextUsed(fieldsOf(message.usage));
        if (used !== undefined) this.page.tell({ contextUsed: used });
        if (step) this.page.report({ activity: step });
        break;
      }
      case 'user': {
        const message = fieldsOf(record.message);
        this.tasks.look(message.content);
        this.items.user({ message, uuid, speaker, result: record.tool_use_result, live: true });
        break;
      }
      case 'result':
        return this.turn.finished(record);
      case 'conversation_reset':
        this.turn.work(); // the order for it has been read
        this.page.forget();
        this.page.reset();
        return;
      case 'rate_limit_event':
        this.page.tell(limitInfo(record, this.page.info));
        break;
    }
    // Reached by the cases that break and by unknown types; control requests, withdrawals, results
    // and resets return before it.
    this.life.heard();
  }

  private system(record: Fields, uuid: string): void {
    // What the tasks recognise ends here and does not reach the switch below.
    if (this.tasks.heard(record.subtype, record)) {
      const { subtype, tool_use_id: row, status, summary, summary_is_report: isReport } = record;
      if (subtype === 'task_notification')
        this.items.ended(text(row), status, isReport === true ? text(summary) : undefined);
      return this.page.report(this.tasks.status);
    }
    switch (record.subtype) {
      case 'init':
        if (this.turn.given) this.turn.work();
        this.page.tell(turnInfo(record, this.page.info));
        if (typeof record.session_id === 'string') this.events.conversation(record.session_id);
        break;
      case 'status':
        if (typeof record.permissionMode === 'string') this.page.tell({ permissionMode: record.permissionMode });
        this.turn.summarizing(record.status === 'compacting');
        break;
      case 'api_retry':
        // The activity carries the number of the attempt as its subject: the second try shows "2".
        this.page.report({
          activity: { kind: serviceFault(text(record.error), record.error_status), subject: String(record.attempt) },
        });
        break;
      case 'local_command_output':
        this.page.put({ kind: 'notice', id: uuid, level: 'info', text: clipped(text(record.content)) });
        break;
      case 'compact_boundary':
        this.page.report({ compacting: undefined });
        this.page.put(summarized(uuid));
        // The summary has changed what fills the context, so its figures are asked for again.
        void this.readUsage();
        break;
    }
  }

  private request(id: string, request: Fields): void {
    // Refused at once, so that the agent is not left waiting for an answer.
    if (request.subtype !== 'can_use_tool') return this.control.refuse(id, 'not supported');
    const asked = requestOf(id, request);
    const { plan } = fieldsOf(request.input);
    // The plan is put into its tool's row before the request is added, so that it is there when
    // the person is asked.
    if (asked.toolName === 'ExitPlanMode' && typeof plan === 'string' && asked.toolUseID) {
      this.page.edit(asked.toolUseID, (item) =>
        item.kind === 'tool' ? { ...item, tool: { ...item.tool, planHTML: plan } } : item,
      );
    }
    this.requests.add(asked, request);
  }

  private withdrawn(id: string): void {
    const asked = this.requests.take(id);
    // Only while the turn is being stopped does a withdrawn request mark its tool as denied;
    // otherwise the row keeps its status.
    if (this.turn.isStopping) this.denied(text(asked?.tool_use_id));
  }

  private denied(tool: string): void {
    this.page.edit(tool, (item) =>
      item.kind === 'tool' ? { ...item, tool: { ...item.tool, status: 'denied' } } : item,
    );
  }

  private exited(code: number, errors: string): void {
    // Set before control closes, since closing may fail the initialize that begin still awaits.
    // The event goes out last, when the requests are cleared and the turn is dropped.
    this.hasEnded = true;
    this.life.stop();
    this.turn.drop();
    this.control.close();
    this.requests.clear();
    this.events.exited(code, errors);
  }
}

/** What is done next. */
function stepIn({ content }: Fields): ChatActivity | undefined {
  // The last tool use counts: of a text, a Read and a Bash, the Bash is the step. A message
  // without one gives undefined.
  const { name, input } = records(content).findLast(({ type }) => type === 'tool_use') ?? {};
  return typeof name === 'string' ? activityOf({ name, input: fieldsOf(input) }) : undefined;
}

/** Of a message that the program itself wrote in the agent's place. */
function faultIn({ error, api_error: kind, api_error_status: status }: Fields): ServiceFault | undefined {
  if (typeof error !== 'string') return undefined;
  // For a failed connection the status is withheld, and the fault is judged by the error alone.
  return serviceFault(error, kind === 'connection_failed' ? null : status);
}

function blocksOf({ text, images }: PersonMessage): Fields[] {
  const pictures = images.map(({ mediaType, data }) => ({
    type: 'image',
    source: { type: 'base64', media_type: mediaType, data },
  }));
  // Pictures come before the words, and an empty text adds no block.
  return text ? [...pictures, { type: 'text', text }] : pictures;
}
