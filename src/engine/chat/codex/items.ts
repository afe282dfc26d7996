// Codex's items as items of a conversation.
import type { ChatHunk, ChatItem, ChatTool, ShownImage } from '../../../shared/chat.ts';
import { fieldsOf, type Fields } from '../../../shared/validate.ts';
import { clipped, clippedInput, fittingPictures } from '../clipped.ts';
import { records, text, texts } from '../loose.ts';

/**
 * Counted over the whole diff of one file, hunk headers included, not for each hunk.
 */
const MOST_LINES = 3000;

/** null for what the page has no place for. */
export function codexItem(item: Fields): ChatItem | null {
  const id = text(item.id);
  // The id is what later updates and rows refer to, so an item without one is dropped.
  if (!id) return null;
  switch (item.type) {
    case 'userMessage':
      return person(item, id);
    case 'agentMessage':
    case 'plan': {
      // Questions win over the text: when there are some, the item becomes a tool card and its
      // text is not shown.
      const questions = questionsIn(item.questions);
      if (questions.length > 0) return { kind: 'tool', id, tool: { name: 'AskUserQuestion', input: { questions } } };
      const source = text(item.text);
      return { kind: 'text', id, html: source, source, text: source };
    }
    case 'reasoning':
      return { kind: 'thinking', id, html: texts(item.summary).join('\n\n') };
    case 'contextCompaction':
      return { kind: 'divider', id };
    default: {
      const tool = toolOf(item);
      // A null from toolOf passes straight through, so unknown item types end up as null here.
      return tool && { kind: 'tool', id, tool: { ...tool, status: statusOf(item) } };
    }
  }
}

/** It asks without waiting: the next message answers. */
const questionsIn = (questions: unknown): Fields[] =>
  records(questions).map(({ title, options }) => ({
    question: text(title),
    options: texts(options).map((label) => ({ label })),
  }));

const wordsIn = (content: unknown): string[] =>
  records(content)
    .filter(({ type }) => type === 'text')
    .map((input) => text(input.text));

/**
 * Anchored at both ends: the whole text must be the command, and a message that merely mentions
 * the tag stays a message. The class matches line breaks too.
 */
const RAN = /^<bash-input>([^]*)<\/bash-input>$/;
const PRINTED = /^<bash-stdout>([^]*)<\/bash-stdout><bash-stderr>([^]*)<\/bash-stderr>$/;

/** The person's own commands, of which the agent heard with their next message. */
export function commandsIn({ id, content }: Fields): ChatItem[] {
  const told = wordsIn(content);
  return told.flatMap((one, at): ChatItem[] => {
    const [, command] = RAN.exec(one) ?? [];
    if (command === undefined) return [];
    // The output is expected in the very next text. If that is something else, or there is none,
    // both streams are empty and the command is still shown.
    const [, stdout = '', stderr = ''] = PRINTED.exec(told[at + 1] ?? '') ?? [];
    const tool: ChatTool = { name: 'UserShell', input: { command }, status: 'done', result: { stdout, stderr } };
    // The position keeps several commands of one message apart: with id "u1" and texts command,
    // output, "hi", the card is "u1:0", and person shows only "hi".
    return [{ kind: 'tool', id: `${text(id)}:${at}`, tool }];
  });
}

function person({ content }: Fields, id: string): ChatItem {
  const inputs = records(content);
  const images = inputs.flatMap(({ url }): ShownImage[] => {
    // Only base64 data URLs with a plain image type yield a picture; a web address, or a type with
    // a plus sign in it, yields none.
    const [, type, data] = /^data:(image\/\w+);base64,(.*)$/s.exec(text(url)) ?? [];
    return type && data ? [{ type, data }] : [];
  });
  // These texts are already shown as cards by commandsIn, so they would appear twice if kept.
  const words = wordsIn(content).filter((one) => !RAN.test(one) && !PRINTED.test(one));
  return {
    kind: 'user',
    id,
    text: words.join('\n\n'),
    received: true,
    ...(images.length > 0 && { images: fittingPictures(images) }),
  };
}

function statusOf({ status }: Fields): ChatTool['status'] {
  if (status === 'inProgress') return 'running';
  // Whatever is not named here counts as done, also an item that carries no status.
  return status === 'failed' ? 'error' : status === 'declined' ? 'denied' : 'done';
}

function toolOf(item: Fields): ChatTool | null {
  switch (item.type) {
    case 'commandExecution': {
      const { exitCode, commandActions } = item;
      return {
        name: 'Bash',
        input: { command: commandIn(text(item.command)), actions: records(commandActions) },
        result: {
          stdout: clipped(text(item.aggregatedOutput)),
          ...(typeof exitCode === 'number' && { exitCode }),
        },
      };
    }
    case 'fileChange':
      return { name: 'Patch', input: { changes: changesIn(item.changes) } };
    case 'mcpToolCall': {
      // An error message takes the place of the content; the blocks are joined only when there is
      // none.
      const { message } = fieldsOf(item.error);
      const content = records(fieldsOf(item.result).content).map((block) => text(block.text));
      return {
        name: `mcp__${text(item.server)}__${text(item.tool)}`,
        input: clippedInput(fieldsOf(item.arguments)),
        output: clipped(text(message) || content.join('\n')),
      };
    }
    case 'webSearch':
      return { name: 'WebSearch', input: { query: text(item.query) } };
    case 'imageView':
      return { name: 'ImageView', input: { file_path: text(item.path) } };
    default:
      return null;
  }
}

/** Without the shell that it runs in. */
export function commandIn(line: string): string {
  // For example, /bin/zsh -lc 'ls -la' leaves 'ls -la' with its quotes, which the next step takes
  // off. A line without such a shell is returned whole.
  const [, inside] = /^(?:\S*\/)?(?:ba|z|da)?sh -l?c (.+)$/s.exec(line) ?? [];
  if (inside === undefined) return line;
  // Quotes come off only where nothing inside needs the shell's reading. "echo $HOME" in double
  // quotes keeps them, because the dollar sign has a meaning there.
  const [, quoted] = /^'([^']*)'$/s.exec(inside) ?? /^"([^"\\$`]*)"$/s.exec(inside) ?? [];
  return quoted ?? inside;
}

export function changesIn(changes: unknown): Fields[] {
  return records(changes).map(({ path, kind, diff }) => {
    // The kind may be a plain string or an object with a type.
    const type = text(kind) || text(fieldsOf(kind).type);
    return { path: text(path), kind: type, patch: hunksIn(text(diff), type) };
  });
}

/** A new or deleted file may come as its bare content. */
function hunksIn(diff: string, kind: string): ChatHunk[] {
  // One final line break goes first, or the split would add an empty line at the end.
  const lines = diff.replace(/\n$/, '').split('\n').slice(0, MOST_LINES);
  if (!lines.some((line) => line.startsWith('@@'))) {
    const sign = kind === 'delete' ? '-' : '+';
    return diff ? [{ oldStart: 1, newStart: 1, lines: lines.map((line) => sign + line) }] : [];
  }
  // Lines before the first header have no hunk to join and are dropped, which takes care of the
  // "---" and "+++" file lines.
  const hunks: { oldStart: number; newStart: number; lines: string[] }[] = [];
  for (const line of lines) {
    // "@@ -12,5 +14,6 @@" gives 12 and 14. The lengths are optional, and a header without numbers
    // still opens a hunk, at 0.
    const [, old, now] = /^@@ -(\d+)(?:,\d+)? \+(\d+)/.exec(line) ?? [];
    if (line.startsWith('@@')) hunks.push({ oldStart: Number(old ?? 0), newStart: Number(now ?? 0), lines: [] });
    else if (/^[-+ ]/.test(line)) hunks.at(-1)?.lines.push(line);
  }
  return hunks;
}
