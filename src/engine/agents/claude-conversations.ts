// Claude Code keeps a conversation as a file of JSON lines: projects/FOLDER/ID.jsonl below the account's folder, where
// FOLDER is the working folder's path with every character but letters and digits written as a hyphen. Titles are lines of
// their own: the last one holds, a person's before one that the agent made.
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

const EDGE = 65_536;
const MOST_FILES = 200;

/** Longer names are cut and end with a sum of the whole path. */
const LONGEST_NAME = 200;

const USER = '"type": ?"user"';
/** Lines of the conversation itself, not of agents that help in it. */
const SPOKEN = '"isSidechain": ?false.*"role": ?"(user|assistant)"';
/** What a tool that the person must allow would do. */
const WANTED = ['question', 'plan', 'command', 'file_path', 'url'];
const TITLES = '"type": ?"(custom-title|ai-title|summary)"';

/** An order that became a question to the agent; those for the program itself begin with their names. */
const ORDER = /^<command-message>[^]*?<command-name>(.*?)<\/command-name>\s*(?:<command-args>([^]*?)<\/command-args>)?/;

/** What the person typed; other lines of the kind hold results of tools, commands and notes for the agent. */
export function promptIn(line: string): string | null {
  if (/"tool_result"|"isMeta": ?true|"isCompactSummary": ?true|"isSidechain": ?true/.test(line)) return null;
  const text = textIn(withoutCommands(line), 'content', 'text')?.trim();
  const [, order, about = ''] = ORDER.exec(text ?? '') ?? [];
  if (order) return `${order} ${about}`.trim();
  return text && !/^(<[a-z]|Caveat:|\[Request interrupted)/.test(text) ? text : null;
}

/** An answer may consist of several lines; others of its lines only call tools. */
function messageIn(line: string): TailMessage | null {
  const mine = /"role": ?"user"/.test(line);
  const said = line.search(/"type": ?"text"/);
  const text = mine ? promptIn(line) : said < 0 ? null : textIn(line.slice(said), 'text')?.trim();
  return text ? { mine, text } : null;
}

export interface RunningClaude {
  /** The conversation that it is in. */
  readonly id: string;
  /** `busy`, `waiting` for the person, `shell` (only a command in the background goes on) or `idle`; older ones tell none. */
  readonly status: string | null;
  readonly waitingFor: string;
  /** Since when; empty in older ones. */
  readonly since: string;
}

type Facts = Omit<KeptConversation, 'id' | 'updated'> & { readonly helper: boolean };

export class ClaudeConversations implements ConversationReader {
  private readonly cache = new FileCache<Facts>();
  private readonly folders = new FileCache<string | null>();

  async list(files: MachineFiles, account: string, folder: string): Promise<KeptConversation[]> {
    const recent = (await this.filesOf(files, `${account}/projects`, folder)).slice(0, MOST_FILES);
    return (await this.described(files, recent)).map(([, kept]) => kept);
  }

  async all(files: MachineFiles, account: string): Promise<FoundConversation[]> {
    const recent = (await files.find(`${account}/projects`, 2, '*.jsonl')).slice(0, MOST_FOUND);
    // a conversation goes on, but its folder stays
    const lasting = recent.map((facts) => ({ ...facts, size: 0, changed: 0 }));
    const folders = await this.folders.get(lasting, (paths) => this.foldersIn(files, paths));
    return (await this.described(files, recent)).flatMap(([path, kept]) => {
      const folder = folders.get(path);
      return folder ? [{ ...kept, folder }] : [];
    });
  }

  async folderOf(files: MachineFiles, account: string, id: string): Promise<string | null> {
    const path = await this.pathOf(files, account, id);
    return path && (await this.foldersIn(files, [path])).get(path)!;
  }

  async prompts(files: MachineFiles, account: string, id: string): Promise<string[]> {
    const path = await this.pathOf(files, account, id);
    return path ? promptsAround(files, path, { bytes: 4 * EDGE, lines: USER }, promptIn) : [];
  }

  async tail(files: MachineFiles, account: string, id: string): Promise<TailMessage[]> {
    const path = await this.pathOf(files, account, id);
    return path ? messagesAtEnd(files, path, { bytes: 4 * EDGE, lines: SPOKEN }, messageIn) : [];
  }

  async lastTurn(files: MachineFiles, account: string, id: string): Promise<LastTurn | null> {
    const path = await this.pathOf(files, account, id);
    if (!path) return null;
    const last = (await files.lines([path], { from: 'end', bytes: 4 * EDGE, lines: SPOKEN })).get(path)!.at(-1) ?? '';
    const state = textIn(last, 'role') === 'assistant' ? 'complete' : 'aborted';
    const [, status] = /"apiErrorStatus": ?(\d+)/.exec(last) ?? [];
    const fault = /"isApiErrorMessage": ?true/.test(last) ? serviceFault(textIn(last, 'error') ?? '', status) : null;
    return { id: '', state, text: textIn(last, 'text', ...WANTED) ?? '', fault };
  }

  /** Each running Claude Code writes about itself into sessions/PID.json. Answers by process what they tell. */
  async running(files: MachineFiles, account: string, pids: readonly number[]): Promise<Map<number, RunningClaude>> {
    const paths = pids.map((pid) => `${account}/sessions/${pid}.json`);
    const lines = await files.lines(paths, { from: 'start', bytes: 4096, lines: '"sessionId"' });
    return new Map(
      pids.flatMap((pid, at): [number, RunningClaude][] => {
        const [line = ''] = lines.get(paths[at]!)!;
        const id = textIn(line, 'sessionId');
        const [, since = ''] = /"statusUpdatedAt": ?(\d+)/.exec(line) ?? [];
        const waitingFor = textIn(line, 'waitingFor') ?? '';
        return id ? [[pid, { id, status: textIn(line, 'status'), waitingFor, since }]] : [];
      }),
    );
  }

  async pathOf(files: MachineFiles, account: string, id: string): Promise<string | null> {
    return (await files.find(`${account}/projects`, 2, `${id}.jsonl`))[0]?.path ?? null;
  }

  private async filesOf(files: MachineFiles, projects: string, folder: string): Promise<FileFacts[]> {
    const name = folder.replace(/[^a-zA-Z0-9]/g, '-');
    if (name.length <= LONGEST_NAME) return files.find(`${projects}/${name}`, 1, '*.jsonl');
    const start = `${projects}/${name.slice(0, LONGEST_NAME)}-`;
    return (await files.find(projects, 2, '*.jsonl')).filter(({ path }) => path.startsWith(start));
  }

  private async described(
    files: MachineFiles,
    found: readonly FileFacts[],
  ): Promise<[path: string, KeptConversation][]> {
    const facts = await this.cache.get(found, (paths) => this.read(files, paths));
    return found.flatMap(({ path, changed }): [string, KeptConversation][] => {
      const { helper, ...kept } = facts.get(path)!;
      return helper ? [] : [[path, { id: idOf(path), updated: changed, ...kept }]];
    });
  }

  private async foldersIn(files: MachineFiles, paths: readonly string[]): Promise<Map<string, string | null>> {
    const cut = { from: 'start', bytes: EDGE, lines: '"cwd": ?"([^"\\\\]|\\\\.)*"', match: true } as const;
    const lines = await files.lines(paths, cut);
    return new Map(paths.map((path) => [path, textIn(lines.get(path)![0] ?? '', 'cwd')]));
  }

  private async read(files: MachineFiles, paths: readonly string[]): Promise<Map<string, Facts>> {
    const starts = await files.lines(paths, { from: 'start', bytes: EDGE, lines: `${USER}|${TITLES}` });
    const ends = await files.lines(paths, { from: 'end', bytes: EDGE, lines: TITLES });
    return new Map(paths.map((path) => [path, factsOf(starts.get(path)!, ends.get(path)!)]));
  }
}

function factsOf(start: readonly string[], end: readonly string[]): Facts {
  const titles = [...start, ...end].toReversed();
  const given = (name: string): string | undefined =>
    titles.map((line) => textIn(line, name)).find((title) => title !== null) ?? undefined;
  const time = Date.parse(start.map((line) => textIn(line, 'timestamp')).find((text) => text !== null) ?? '');
  return {
    title: titleOf(given('customTitle') || given('aiTitle') || given('summary') || firstAsked(start.map(promptIn))),
    created: Number.isNaN(time) ? null : time,
    helper: start.some((line) => /"isSidechain": ?true/.test(line)),
  };
}

const idOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1, -'.jsonl'.length);
