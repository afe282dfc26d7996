import type { ServiceFault } from '../../shared/chat-status.ts';
import type { TailMessage } from '../../shared/history.ts';
import type { Cut, FileFacts, MachineFiles } from './machine-files.ts';

/** A conversation as its agent keeps it. */
export interface KeptConversation {
  readonly id: string;
  /** Empty for one in which nothing has been written. */
  readonly title: string;
  /** Milliseconds since 1970. */
  readonly updated: number;
  /** When it began; null when its file does not tell. */
  readonly created: number | null;
}

/** Where a conversation stands. */
export interface LastTurn {
  /** Another one for every turn; empty where the file names none. */
  readonly id: string;
  /** `aborted`: the person broke it off, or the agent has said nothing yet. */
  readonly state: 'open' | 'complete' | 'aborted';
  /** What the agent said last, or what it wants to do. */
  readonly text: string;
  /** What stopped it. */
  readonly fault: ServiceFault | null;
}

export interface FoundConversation extends KeptConversation {
  readonly folder: string;
}

/** Reads the conversations of one agent below an account's folder. */
export interface ConversationReader {
  /** Those of a folder, newest first. */
  list(files: MachineFiles, account: string, folder: string): Promise<KeptConversation[]>;
  /** The latest of all folders. */
  all(files: MachineFiles, account: string): Promise<FoundConversation[]>;
  /** The folder to which a conversation belongs; null when there is no such conversation. */
  folderOf(files: MachineFiles, account: string, id: string): Promise<string | null>;
  /** The conversation's file. */
  pathOf(files: MachineFiles, account: string, id: string): Promise<string | null>;
  /** What the person wrote first and last. */
  prompts(files: MachineFiles, account: string, id: string): Promise<string[]>;
  /** Its last messages, in their order. */
  tail(files: MachineFiles, account: string, id: string): Promise<TailMessage[]>;
  /** null when there is no such conversation. */
  lastTurn(files: MachineFiles, account: string, id: string): Promise<LastTurn | null>;
}

/** Of all folders together: more than anybody has, and not without end. */
export const MOST_FOUND = 10_000;

const MOST_MESSAGES = 12;
const LONGEST_MESSAGE = 6000;

/** Reads the end of a conversation's file. */
export async function messagesAtEnd(
  files: MachineFiles,
  path: string,
  cut: Pick<Cut, 'bytes' | 'lines'>,
  messageIn: (line: string) => TailMessage | null,
): Promise<TailMessage[]> {
  const lines = (await files.lines([path], { from: 'end', longest: LONGEST_MESSAGE, ...cut })).get(path)!;
  return lines.flatMap((line) => messageIn(line) ?? []).slice(-MOST_MESSAGES);
}

/** The first and the last of the prompts that such lines of a conversation's file hold. */
export async function promptsAround(
  files: MachineFiles,
  path: string,
  cut: Pick<Cut, 'bytes' | 'lines'>,
  promptIn: (line: string) => string | null,
): Promise<string[]> {
  const read = async (from: Cut['from']): Promise<string[]> =>
    (await files.lines([path], { from, ...cut })).get(path)!.flatMap((line) => promptIn(line) ?? []);
  return [...new Set([...(await read('start')).slice(0, 3), ...(await read('end')).slice(-3)])];
}

/** What was read of files that have not changed since. */
export class FileCache<T> {
  private readonly known = new Map<string, { stamp: string; value: T }>();

  /** `read` gets the files that are new or have changed. */
  async get(
    facts: readonly FileFacts[],
    read: (paths: string[]) => Promise<ReadonlyMap<string, T>>,
  ): Promise<Map<string, T>> {
    const stamps = new Map(facts.map(({ path, size, changed }) => [path, `${size} ${changed}`]));
    const fresh = [...stamps].filter(([path, stamp]) => this.known.get(path)?.stamp !== stamp).map(([path]) => path);
    if (fresh.length > 0) {
      for (const [path, value] of await read(fresh)) this.known.set(path, { stamp: stamps.get(path)!, value });
    }
    return new Map(facts.flatMap(({ path }) => (this.known.has(path) ? [[path, this.known.get(path)!.value]] : [])));
  }
}
