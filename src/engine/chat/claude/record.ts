// Reads a conversation again from the files in which Claude Code keeps it: `ID.jsonl`, and beside it `ID/subagents` with a file
// for each subagent and another one that names the tool call which began it.
import type { ChatItem } from '../../../shared/chat.ts';
import { say } from '../../../shared/said.ts';
import { fieldsOf, isRecord, type Fields } from '../../../shared/validate.ts';
import type { Machine } from '../../terminals/machine.ts';
import { clipped } from '../clipped.ts';
import type { Items } from '../conversation.ts';
import { LineReader } from '../line-reader.ts';
import { text } from '../loose.ts';
import { AGENT, type Speaker } from '../speaker.ts';
import { ClaudeItems } from './items.ts';
import { endHere, subagentsHere } from './record-here.ts';

/** What lies before the last of so many bytes is not shown, which the person is told. */
const MOST_BYTES = 24 * 1024 * 1024;

const MOST_OF_SUBAGENT = 1_000_000;

/** What began a subagent, and after it the subagent's own lines. */
const SUBAGENTS = `
cd "$1" 2>/dev/null || exit 0
for begun in agent-*.meta.json; do
  test -f "$begun" || continue
  cat "$begun"
  echo
  tail -c ${MOST_OF_SUBAGENT} "\${begun%.meta.json}.jsonl"
done | head -c ${MOST_BYTES}
`;

export async function readRecord(machine: Machine, path: string, items: Items): Promise<void> {
  const steps = await readSubagents(machine, path.replace(/\.jsonl$/, '/subagents'));
  const reader = new ClaudeItems(withSteps(items, steps));
  const lines = machine.isWindows
    ? endHere(path, MOST_BYTES)
    : printedBy(machine, ['tail', '-c', String(MOST_BYTES), path]);
  const beginsEarlier = (): void => {
    const said = say('Esta conversa não cabe inteira aqui. O começo dela está em %@', path);
    items.put({ kind: 'notice', id: 'beginning', level: 'info', text: '', said });
  };
  await eachLine(
    lines,
    (record) => {
      if (record.isSidechain !== true) take(record, reader, items, AGENT);
    },
    beginsEarlier,
  );
}

class Steps implements Items {
  readonly all = new Map<string, ChatItem>();

  put(item: ChatItem): void {
    this.all.set(item.id, item);
  }

  edit(id: string, change: (item: ChatItem) => ChatItem): void {
    const item = this.all.get(id);
    if (item) this.put(change(item));
  }
}

/** The steps of each subagent, by the item under which they stand. */
async function readSubagents(machine: Machine, folder: string): Promise<Map<string, Steps>> {
  const found = new Map<string, Steps>();
  let current: ((record: Fields) => void) | undefined;
  const lines = machine.isWindows
    ? subagentsHere(folder, MOST_OF_SUBAGENT)
    : printedBy(machine, ['sh', '-c', SUBAGENTS, 'sh', folder]);
  await eachLine(lines, (record) => {
    const { type, toolUseId: speaker } = record;
    if (type !== undefined || typeof speaker !== 'string') return current?.(record);
    const steps = new Steps();
    const reader = new ClaudeItems(steps);
    found.set(speaker, steps);
    current = (line) => take(line, reader, steps, speaker);
  });
  return found;
}

/** A subagent's steps come right behind the item that stands for it, since the newest items are shown first. */
function withSteps(items: Items, steps: Map<string, Steps>): Items {
  const put = (item: ChatItem): void => {
    items.put(item);
    const own = steps.get(item.id);
    steps.delete(item.id);
    own?.all.forEach(put);
  };
  return { put, edit: (id, change) => items.edit(id, change) };
}

function printedBy(machine: Machine, argv: readonly string[]): AsyncIterable<Buffer> {
  const child = machine.pipe(argv);
  child.on('error', (error) => child.stdout.destroy(error));
  child.stdin.on('error', () => {}).end();
  child.stderr.resume();
  return child.stdout;
}

/** `cut`: the first line lacks its beginning. */
async function eachLine(
  pieces: AsyncIterable<Buffer>,
  take: (record: Fields) => void,
  cut = (): void => {},
): Promise<void> {
  let isFirst = true;
  const lines = new LineReader((line) => {
    const record = parsed(line);
    if (record) take(record);
    else if (isFirst) cut();
    isFirst = false;
  });
  for await (const piece of pieces) lines.push(piece); // terminals go on while a long conversation is read
  lines.finish();
}

function take(record: Fields, reader: ClaudeItems, items: Items, speaker: Speaker): void {
  const uuid = text(record.uuid);
  const own = { result: record.toolUseResult, refusal: refusalIn(record), neverRan: neverRan(record) };
  const spoken = { message: fieldsOf(record.message), uuid, speaker, ...own };
  if (record.type === 'assistant') reader.assistant(spoken);
  else if (record.type === 'user' && record.isMeta !== true && record.isCompactSummary !== true) reader.user(spoken);
  else if (record.type === 'system' && record.subtype === 'compact_boundary') items.put(summarized(uuid));
  else if (record.type === 'system' && record.subtype === 'local_command') printed(text(record.content), uuid, items);
}

/** Also one that was given in the agent's own screen, which keeps the person's words apart. */
function refusalIn({ permissionDecision, toolDenialKind, toolUseResult, userFeedback }: Fields): string | undefined {
  if (fieldsOf(permissionDecision).source !== 'user_reject') return undefined;
  return toolDenialKind === 'user-rejected' ? text(userFeedback) : text(toolUseResult).replace(/^Error: /, '');
}

/** The person stopped the agent, or the way to them broke, while it asked. */
const neverRan = ({ toolDenialBeforeRun, toolDenialUnanswered }: Fields): boolean =>
  toolDenialBeforeRun === true || toolDenialUnanswered !== undefined;

/** The answer to an order such as "/context". */
function printed(content: string, id: string, items: Items): void {
  const source = clipped(/<local-command-stdout>([^]*)<\/local-command-stdout>/.exec(content)?.[1]?.trim() ?? '');
  if (source) items.put({ kind: 'text', id, html: source, source, text: source });
}

export const summarized = (id: string) => ({ kind: 'divider', id }) as const;

/** The first line may be cut, and the last one may be half written. */
function parsed(line: string): Fields | null {
  try {
    const value: unknown = JSON.parse(line);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}
