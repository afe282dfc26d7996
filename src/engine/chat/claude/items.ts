// Claude Code's messages as items of a conversation. Its stream and the file in which it keeps a conversation hold the same
// messages, so both are read here, and an item has the same id in both.
import type { ChatHunk, ChatItem, ChatTool, ShownImage, ToolResult } from '../../../shared/chat.ts';
import { isKnownRefusal } from '../../../shared/refusals.ts';
import { fieldsOf, type Fields } from '../../../shared/validate.ts';
import type { Items } from '../conversation.ts';
import { clipped, clippedInput, fittingPictures } from '../clipped.ts';
import { records, text } from '../loose.ts';
import { AGENT, under, type Speaker } from '../speaker.ts';
import { ClaudeTaskList } from './task-list.ts';

export interface Spoken {
  readonly message: Fields;
  /** The message's own id in the conversation. */
  readonly uuid: string;
  readonly speaker: Speaker;
  /** What a tool answered, in its own form. */
  readonly result?: unknown;
  /** The person did not allow the tool, and wrote this instead, if anything. */
  readonly refusal?: string | undefined;
  /** Nobody answered whether the tool may run. */
  readonly neverRan?: boolean;
  /** What the person writes now stands in the conversation already. */
  readonly live?: boolean;
}

/** What the program itself says in the agent's place, such as an error. */
const SYNTHETIC = '<synthetic>';
/** Its answer to a turn that was cut off. */
const NOTHING_ASKED = 'No response requested.';

/** What the page shows in its own way: the line below a summary, the chip of the model. */
const KNOWN_OUTPUT = /^(Compacted|Set model to)\b/;
const KNOWN_ORDERS: ReadonlySet<string> = new Set(['/compact', '/model']);

/** What the agent is told when the person stops it, or goes on, without an answer to its question. */
const UNANSWERED = /^The user doesn't want to proceed with this tool use\./;

const MOST_LINES = 3000;
/** Of a patch; a built file may be a single one. */
const LONGEST_LINE = 2000;

/** An answer comes block by block, each in a message of its own under the same id. */
export class ClaudeItems {
  private readonly items: Items;
  private readonly blocks = new Map<string, number>();
  private readonly tasks = new ClaudeTaskList();
  /** The person's last command, whose output may come in a message of its own. */
  private shell = '';

  constructor(items: Items) {
    this.items = items;
  }

  assistant({ message, uuid, speaker }: Spoken): void {
    const id = text(message.id) || uuid;
    for (const block of records(message.content)) {
      const index = this.blocks.get(id) ?? 0;
      this.blocks.set(id, index + 1);
      if (block.type === 'tool_use' && this.tasks.called(text(block.id), text(block.name), fieldsOf(block.input)))
        continue;
      if (message.model === SYNTHETIC && block.text === NOTHING_ASKED) continue;
      const item = blockItem(block, blockId(id, index));
      if (item) this.items.put({ ...item, ...under(speaker) });
    }
  }

  /** What the tool left running in the background has ended, a subagent with its report. */
  ended(row: string, status: unknown, report: string | undefined): void {
    this.items.edit(row, (item) => {
      if (item.kind !== 'tool' || (report === undefined && item.tool.status !== 'running')) return item;
      const tool: ChatTool = { ...item.tool, status: status === 'completed' ? 'done' : 'error' };
      return { ...item, tool: report === undefined ? tool : { ...tool, outputHTML: clipped(report) } };
    });
  }

  user(spoken: Spoken): void {
    const { message, speaker, refusal = '', live = false, uuid } = spoken;
    const content = typeof message.content === 'string' ? [{ type: 'text', text: message.content }] : message.content;
    const blocks = records(content);
    for (const block of blocks) if (block.type === 'tool_result') this.answered(block, spoken);
    if (speaker !== AGENT) return;
    const texts = blocks.filter(({ type }) => type === 'text').map((block) => text(block.text));
    const marks = texts.flatMap((one) =>
      [...one.matchAll(MARKED)].map(([, name, inside]) => [name!, inside!] as const),
    );
    const marked = new Map(marks);
    const local = marked.get('local-command-stdout')?.trim();
    if (local && !KNOWN_OUTPUT.test(local))
      this.items.put({ kind: 'notice', id: `${uuid}:output`, level: 'info', text: clipped(local) });
    if (live) return;
    this.ended(marked.get('tool-use-id') ?? '', marked.get('status'), marked.get('result'));
    for (const [at, [name, inside]] of marks.entries()) this.ran(name, inside, `${uuid}:${at}`);
    const item = said(blocks, refusal && !isKnownRefusal(refusal) ? [...texts, refusal] : texts, marked, uuid);
    if (item) this.items.put(item);
  }

  /** One message may tell of several commands. */
  private ran(name: string, inside: string, id: string): void {
    if (name === 'bash-input') {
      this.shell = id;
      this.items.put({ kind: 'tool', id, tool: { name: 'UserShell', input: { command: inside }, status: 'done' } });
    }
    if (name !== 'bash-stdout' && name !== 'bash-stderr') return;
    const printed = { [name === 'bash-stdout' ? 'stdout' : 'stderr']: clipped(inside) };
    this.items.edit(this.shell, (item) => {
      if (item.kind !== 'tool') return item;
      return { ...item, tool: { ...item.tool, result: { stdout: '', stderr: '', ...item.tool.result, ...printed } } };
    });
  }

  private answered(block: Fields, { refusal, neverRan = false, result, speaker }: Spoken): void {
    const list = this.tasks.answered(text(block.tool_use_id), result, speaker);
    if (list) this.items.put(list);
    if (fieldsOf(result).isAsync === true) return; // a note to the agent: the subagent works on, and reports later
    this.items.edit(text(block.tool_use_id), (item) => {
      if (item.kind !== 'tool') return item;
      const answer = answerOf(item.tool, block, result);
      if (block.is_error !== true) return { ...item, tool: { ...item.tool, ...answer, status: 'done' } };
      const { output = '' } = answer;
      const isRefusal = neverRan || isKnownRefusal(output) || UNANSWERED.test(output);
      const isDenied = item.tool.status === 'denied' || refusal !== undefined || isRefusal;
      return {
        ...item,
        tool: isDenied ? { ...item.tool, status: 'denied' } : { ...item.tool, ...answer, status: 'error' },
      };
    });
  }
}

export const blockId = (message: string, index: number): string => `${message}:${index}`;

function blockItem(block: Fields, id: string): ChatItem | null {
  switch (block.type) {
    case 'text': {
      const source = text(block.text);
      return source.trim() ? { kind: 'text', id, html: source, source, text: source } : null;
    }
    case 'thinking':
      return { kind: 'thinking', id, html: text(block.thinking) };
    case 'tool_use':
      return { kind: 'tool', id: text(block.id) || id, tool: toolOf(text(block.name), fieldsOf(block.input)) };
    default:
      return null;
  }
}

export function toolOf(name: string, input: Fields): ChatTool {
  const plan = name === 'ExitPlanMode' && text(input.plan);
  const message = name === 'SendMessage' && text(input.message);
  return {
    name,
    input: clippedInput(input),
    status: 'running',
    ...(plan && { planHTML: plan }),
    ...(message && { messageHTML: message }),
  };
}

function answerOf({ name }: ChatTool, { content, is_error: failed }: Fields, own: unknown): Partial<ChatTool> {
  const words =
    typeof content === 'string'
      ? content
      : records(content)
          .map((block) => text(block.text))
          .join('\n');
  const output = words.replace(/<\/?tool_use_error>/g, '');
  const result = resultOf(fieldsOf(own));
  if (failed !== true && name === 'ExitPlanMode') return {}; // it says the plan again, to the agent
  if (failed !== true && name === 'AskUserQuestion')
    return { output: answersIn(fieldsOf(own).answers) ?? clipped(output) };
  if (name === 'Task' || name === 'Agent') return { outputHTML: clipped(output) };
  return { output: clipped(output), ...(Object.keys(result).length > 0 && { result }) };
}

/** What the person answered, without the words around it that are for the agent. */
function answersIn(answers: unknown): string | undefined {
  const lines = Object.entries(fieldsOf(answers)).map(([question, answer]) => `${question}\n${String(answer)}`);
  return lines.length > 0 ? lines.join('\n\n') : undefined;
}

function resultOf({ stdout, stderr, structuredPatch, type, numFiles }: Fields): ToolResult {
  return {
    ...(typeof stdout === 'string' && { stdout: clipped(stdout) }),
    ...(typeof stderr === 'string' && { stderr: clipped(stderr) }),
    ...(Array.isArray(structuredPatch) && { structuredPatch: hunksIn(structuredPatch) }),
    ...(typeof type === 'string' && { type }),
    ...(typeof numFiles === 'number' && { numFiles }),
  };
}

function hunksIn(given: readonly unknown[]): ChatHunk[] {
  let left = MOST_LINES;
  return records(given).flatMap(({ oldStart, newStart, lines }): ChatHunk[] => {
    if (left <= 0 || !Array.isArray(lines)) return [];
    const kept = lines
      .filter((line): line is string => typeof line === 'string')
      .slice(0, left)
      .map((line) => line.slice(0, LONGEST_LINE));
    left -= kept.length;
    return [{ oldStart: Number(oldStart) || 0, newStart: Number(newStart) || 0, lines: kept }];
  });
}

/** What the person wrote, ran or ordered. Notes of the program for the agent stand between such marks too, and are left out. */
const MARKED = new RegExp(
  `<(${[
    ...['bash-input', 'bash-stdout', 'bash-stderr', 'command-name', 'command-args', 'local-command-stdout'],
    ...['tool-use-id', 'status', 'result'], // of a subagent that has ended
  ].join('|')})>([^]*?)</\\1>`,
  'g',
);
const NOTE = /^\s*(<[a-z][\w-]*>|Caveat:|\[Request interrupted)/;

function said(
  blocks: readonly Fields[],
  texts: readonly string[],
  marked: ReadonlyMap<string, string>,
  id: string,
): ChatItem | null {
  const spoken = texts.filter((one) => one.trim() && !NOTE.test(one));
  const order = marked.get('command-name');
  if (order && !KNOWN_ORDERS.has(order)) spoken.unshift(`${order} ${marked.get('command-args') ?? ''}`.trim());
  const images = blocks.filter(({ type }) => type === 'image').flatMap(({ source }) => pictureOf(fieldsOf(source)));
  if (spoken.length + images.length === 0) return null;
  return {
    kind: 'user',
    id,
    text: spoken.join('\n\n'),
    received: true,
    ...(images.length > 0 && { images: fittingPictures(images) }),
  };
}

function pictureOf({ media_type: type, data }: Fields): ShownImage[] {
  if (typeof type !== 'string' || typeof data !== 'string') return [];
  return [{ type, data }];
}
