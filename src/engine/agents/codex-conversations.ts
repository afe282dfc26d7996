// Codex keeps a conversation as sessions/YYYY/MM/DD/rollout-TIME-ID.jsonl below the account's folder. The first line tells
// the working folder; names stand in session_index.jsonl, the latest line of a conversation last.
import type { TailMessage } from '../../shared/history.ts';
import { firstAsked } from '../chat/from-agent.ts';
import { textIn, titleOf, withoutCommands } from './json-text.ts';
import {
  FileCache,
  messagesAtEnd,
  MOST_FOUND,
  promptsAround,
  type ConversationReader,
  type FoundConversation,
  type KeptConversation,
  type LastTurn,
} from './kept-conversation.ts';
import type { FileFacts, MachineFiles } from './machine-files.ts';
import { serviceFault } from './service-fault.ts';

/** The files of all folders lie together, so more of them must be looked at than are listed. */
const MOST_FILES = 600;
/**
 * Counts after the filter by folder, while MOST_FILES counts before it: of 600 files looked at, at
 * most 200 of the wanted folder are listed.
 */
const MOST_LISTED = 200;
/**
 * How much is read at one end of a conversation. What lies further in is not seen, so a turn that
 * began more than this before the end may go unnoticed.
 */
const EDGE = 262_144;

const TURNS = '"type": ?"(task_started|task_complete|turn_aborted)"';
const CALL = '"type": ?"(custom_tool_call|function_call)"';
/**
 * Two forms of the same thing: `user_message` has its text in `message`, the item `UserMessage` in
 * the `text` of its content. `promptIn` reads both.
 */
const PROMPT = '"type": ?"(user_message|UserMessage)"';
const MESSAGE = '"type": ?"(user_message|UserMessage|agent_message|AgentMessage)"';

interface Meta {
  readonly folder: string | null;
  readonly created: number | null;
  /** Begun by a person, not by a script or another agent. */
  readonly personal: boolean;
}

/**
 * The lists and `folderOf` share the cache of first lines; first prompts have a cache of their
 * own. Names are read anew for each list, so a new name shows at once.
 */
export class CodexConversations implements ConversationReader {
  private readonly metas = new FileCache<Meta>();
  private readonly titles = new FileCache<string>();

  /**
   * The folder must be the very same: a conversation of /srv/site2 is not listed for /srv/site.
   */
  list(files: MachineFiles, account: string, folder: string): Promise<KeptConversation[]> {
    return this.found(files, account, { files: MOST_FILES, listed: MOST_LISTED }, (own) => own === folder);
  }

  all(files: MachineFiles, account: string): Promise<FoundConversation[]> {
    return this.found(files, account, { files: MOST_FOUND, listed: MOST_FOUND }, () => true);
  }

  /**
   * Goes from cheap to costly: find the files, read their first lines, drop what is not wanted,
   * cut to the number listed, and only then look for titles. So no prompts are read for
   * conversations that are not shown.
   */
  private async found(
    files: MachineFiles,
    account: string,
    most: { readonly files: number; readonly listed: number },
    isWanted: (folder: string) => boolean,
  ): Promise<FoundConversation[]> {
    // Four levels down are year, month, day and file. The cut keeps the first ones, so it relies
    // on the order in which `find` gives them.
    const recent = (await files.find(`${account}/sessions`, 4, 'rollout-*.jsonl')).slice(0, most.files);
    const metas = await this.read(files, recent);
    const own = recent.flatMap((facts) => {
      const { folder = null, created = null, personal = false } = metas.get(facts.path) ?? {};
      // A file whose first line tells no folder, such as an empty one, is left out here.
      return folder !== null && personal && isWanted(folder) ? [{ ...facts, folder, created }] : [];
    });
    const listed = own.slice(0, most.listed);
    const names = await this.names(files, account);
    // A name from the index goes before the first prompt, so only conversations without one are
    // opened for it.
    const unnamed = listed.filter(({ path }) => !names.has(idOf(path)));
    const titles = await this.titles.get(unnamed, (paths) => this.firstPrompts(files, paths));
    return listed.map(({ path, changed, folder, created }) => {
      const title = titleOf(names.get(idOf(path)) ?? titles.get(path) ?? '');
      return { id: idOf(path), title, updated: changed, created, folder };
    });
  }

  /**
   * Answers for conversations of scripts and other agents too, since `personal` is not asked here.
   */
  async folderOf(files: MachineFiles, account: string, id: string): Promise<string | null> {
    const found = await files.find(`${account}/sessions`, 4, `rollout-*-${id}.jsonl`);
    const metas = await this.read(files, found);
    return found[0] ? (metas.get(found[0].path)?.folder ?? null) : null;
  }

  async prompts(files: MachineFiles, account: string, id: string): Promise<string[]> {
    const path = await this.pathOf(files, account, id);
    return path ? promptsAround(files, path, { bytes: EDGE, lines: PROMPT }, promptIn) : [];
  }

  async tail(files: MachineFiles, account: string, id: string): Promise<TailMessage[]> {
    const path = await this.pathOf(files, account, id);
    return path ? messagesAtEnd(files, path, { bytes: EDGE, lines: MESSAGE }, messageIn) : [];
  }

  /** Its turns' beginnings and ends stand in the conversation. */
  async lastTurn(files: MachineFiles, account: string, id: string): Promise<LastTurn | null> {
    const path = await this.pathOf(files, account, id);
    if (!path) return null;
    // The last matching line within the last EDGE bytes, or an empty text if there is none; the
    // searches below then find nothing in it.
    const lastOf = async (lines: string): Promise<string> =>
      (await files.lines([path], { from: 'end', bytes: EDGE, lines })).get(path)!.at(-1) ?? '';
    const last = await lastOf(TURNS);
    // `turn_aborted` is left out of this pattern on purpose of the states below: it, like no line
    // at all, leaves the type undefined and ends as `aborted`.
    const type = /"type": ?"(task_started|task_complete)"/.exec(last)?.[1];
    const turn = textIn(last, 'turn_id') ?? '';
    // A turn that is still open has no last message. Its text is what the latest call wants to do,
    // which takes a second read of the file's end.
    if (type === 'task_started') return { id: turn, state: 'open', text: wantedIn(await lastOf(CALL)), fault: null };
    const [, status] = /"http_status_code": ?(\d+|null)/.exec(last) ?? [];
    // Only an object counts as an error; `"error": null` does not match.
    const isFailed = /"error": ?\{/.test(last);
    return {
      id: turn,
      state: type === 'task_complete' ? 'complete' : 'aborted',
      text: textIn(last, 'last_agent_message', 'message') ?? '',
      fault: isFailed ? serviceFault(textIn(last, 'codex_error_info') ?? '', status === 'null' ? null : status) : null,
    };
  }

  async pathOf(files: MachineFiles, account: string, id: string): Promise<string | null> {
    return (await files.find(`${account}/sessions`, 4, `rollout-*-${id}.jsonl`))[0]?.path ?? null;
  }

  private read(files: MachineFiles, found: readonly FileFacts[]): Promise<Map<string, Meta>> {
    // a conversation goes on, but its first line stays
    const lasting = found.map((facts) => ({ ...facts, size: 0, changed: 0 }));
    // With size and time of change set to 0 a file that has grown looks the same to the cache, so
    // its first line is not read again.
    return this.metas.get(lasting, async (paths) => {
      // The first line can be far longer than these 4096 bytes, so it may arrive cut off. `metaOf`
      // therefore searches it for single fields and never parses it whole.
      const cut = { from: 'start', bytes: 4096, lines: '"type": ?"session_meta"', longest: 1000 } as const;
      const lines = await files.lines(paths, cut);
      return new Map(paths.map((path) => [path, metaOf(lines.get(path)![0] ?? '')]));
    });
  }

  private async names(files: MachineFiles, account: string): Promise<Map<string, string>> {
    const path = `${account}/session_index.jsonl`;
    const cut = { from: 'end', bytes: EDGE, lines: '"thread_name"', longest: 600 } as const;
    const lines = (await files.lines([path], cut)).get(path)!;
    // A later entry of a Map replaces an earlier one with the same key, so the latest name of a
    // conversation holds.
    return new Map(lines.map((line) => [textIn(line, 'id') ?? '', textIn(line, 'thread_name') ?? '']));
  }

  private async firstPrompts(files: MachineFiles, paths: readonly string[]): Promise<Map<string, string>> {
    const lines = await files.lines(paths, { from: 'start', bytes: EDGE, lines: PROMPT });
    return new Map(paths.map((path) => [path, firstAsked(lines.get(path)!.map(promptIn))]));
  }
}

/** The command for which it asks, or the file that it wants to change. */
function wantedIn(call: string): string {
  const input = textIn(call, 'input', 'arguments') ?? '';
  // Looks for the innermost braces around "require_escalated", since one input may hold several
  // commands; without such a part the whole input is searched.
  const [asks = input] = /\{[^{}]*"require_escalated"[^{}]*\}/.exec(input) ?? [];
  // Without a command, a patch's heading tells the file: `*** Update File: src/a.ts` gives
  // `src/a.ts`.
  return textIn(asks, 'cmd', 'command') ?? /^\*\*\* \w+ File: (.+)$/m.exec(input)?.[1] ?? '';
}

/**
 * The last step turns blank text into null, so callers need to check for null only.
 */
const promptIn = (line: string): string | null => textIn(withoutCommands(line), 'message', 'text')?.trim() || null;

/**
 * Serves both sides, since `promptIn` reads an agent's text as well. PROMPT alone decides whose it
 * is, so a new form of the person's messages must be added there and in MESSAGE.
 */
function messageIn(line: string): TailMessage | null {
  const text = promptIn(line);
  return text === null ? null : { mine: new RegExp(PROMPT).test(line), text };
}

/**
 * A missing or unreadable time becomes null. A source that is an object, "exec" or "mcp" makes the
 * conversation not personal; a line without any source counts as personal.
 */
function metaOf(line: string): Meta {
  const time = Date.parse(textIn(line, 'timestamp') ?? '');
  return {
    folder: textIn(line, 'cwd'),
    created: Number.isNaN(time) ? null : time,
    personal: !/"source": ?(\{|"exec"|"mcp")/.test(line),
  };
}

/** The last 36 characters of the name. */
const idOf = (path: string): string => path.slice(0, -'.jsonl'.length).slice(-36);
