// The conversations that agents keep, wherever their files lie. Only Claude Code and Codex publish what tells their form;
// the other agents' conversations are known to themselves alone.
import { accountAgent, type AccountAgent } from '../../shared/agent-accounts.ts';
import type { CodingAgent } from '../../shared/coding-agents.ts';
import type { TailMessage } from '../../shared/history.ts';
import type { Machine } from '../terminals/machine.ts';
import type { Place } from '../terminals/places.ts';
import { startCommand } from '../terminals/start-command.ts';
import { FOLDER_VARIABLE, STANDARD_FOLDER } from './account-folders.ts';
import { ClaudeConversations, type RunningClaude } from './claude-conversations.ts';
import { CodexConversations } from './codex-conversations.ts';
import type { ConversationReader, FoundConversation, KeptConversation, LastTurn } from './kept-conversation.ts';
import { machineFiles } from './local-files.ts';
import type { MachineFiles } from './machine-files.ts';

/** The person's shell may have moved the main account. Their start-up files may print something before it. */
const MOVED = `printf '\\nkestrun:%s\\nkestrun:%s\\n' "$${FOLDER_VARIABLE.claude}" "$${FOLDER_VARIABLE.codex}"`;

/** undefined: the main account. */
export type Account = { readonly folder: string } | undefined;

interface MachineReaders {
  readonly files: MachineFiles;
  readonly claude: ClaudeConversations;
  readonly codex: CodexConversations;
  moved?: Promise<string[]>;
}

export class Conversations {
  private readonly machines = new WeakMap<Machine, MachineReaders>();

  /** Whether anything but the agent itself can read them. */
  canRead(agent: CodingAgent): agent is AccountAgent {
    return accountAgent(agent) !== null;
  }

  /** Newest first. */
  async list(place: Place, agent: CodingAgent, account: Account, directory: string): Promise<KeptConversation[]> {
    const { files } = this.at(place);
    const folder = this.canRead(agent) ? await files.realPath(directory || '~') : null;
    if (!folder) return [];
    return (await this.read(place, agent, account, (reader, root) => reader.list(files, root, folder))) ?? [];
  }

  realPath(place: Place, directory: string): Promise<string | null> {
    return this.at(place).files.realPath(directory || '~');
  }

  /** Where the conversation can be taken up; null when the account has no such conversation. */
  folderOf(place: Place, agent: CodingAgent, account: Account, id: string): Promise<string | null> {
    return this.read(place, agent, account, (reader, root) => reader.folderOf(this.at(place).files, root, id));
  }

  async prompts(place: Place, agent: CodingAgent, account: Account, id: string): Promise<string[]> {
    return (
      (await this.read(place, agent, account, (reader, root) => reader.prompts(this.at(place).files, root, id))) ?? []
    );
  }

  /** The latest of all folders. */
  async all(place: Place, agent: CodingAgent, account: Account): Promise<FoundConversation[]> {
    return (await this.read(place, agent, account, (reader, root) => reader.all(this.at(place).files, root))) ?? [];
  }

  async tail(place: Place, agent: CodingAgent, account: Account, id: string): Promise<TailMessage[]> {
    return (
      (await this.read(place, agent, account, (reader, root) => reader.tail(this.at(place).files, root, id))) ?? []
    );
  }

  /** What the running Claude Codes of an account tell of themselves, by process. */
  async runningClaudes(place: Place, account: Account, pids: readonly number[]): Promise<Map<number, RunningClaude>> {
    const { files, claude } = this.at(place);
    return claude.running(files, await this.rootOf(place, 'claude', account), pids);
  }

  /** null when there is no such conversation, or its agent keeps it to itself. */
  fileOf(place: Place, agent: CodingAgent, account: Account, id: string): Promise<string | null> {
    return this.read(place, agent, account, (reader, root) => reader.pathOf(this.at(place).files, root, id));
  }

  /** null when nobody else can read the agent's conversations, or there is no such one. */
  lastTurn(place: Place, agent: CodingAgent, account: Account, id: string): Promise<LastTurn | null> {
    return this.read(place, agent, account, (reader, root) => reader.lastTurn(this.at(place).files, root, id));
  }

  /** The folder that an account's agent keeps everything in. */
  async rootOf(place: Place, agent: AccountAgent, account: Account): Promise<string> {
    if (account) return account.folder;
    const readers = this.at(place);
    if (place.machine.isWindows)
      return process.env[FOLDER_VARIABLE[agent]] || `${place.home}/${STANDARD_FOLDER[agent]}`;
    readers.moved ??= place.machine
      .run(startCommand(place.shell, MOVED))
      .then(({ stdout }) => [...stdout.matchAll(/^kestrun:(.*)$/gm)].map(([, folder]) => folder!));
    const [claude, codex] = await readers.moved.catch(() => {
      delete readers.moved;
      return [];
    });
    return (agent === 'claude' ? claude : codex) || `${place.home}/${STANDARD_FOLDER[agent]}`;
  }

  private async read<T>(
    place: Place,
    agent: CodingAgent,
    account: Account,
    read: (reader: ConversationReader, root: string) => Promise<T>,
  ): Promise<T | null> {
    if (!this.canRead(agent)) return null;
    return read(this.at(place)[agent], await this.rootOf(place, agent, account));
  }

  private at({ machine }: Place): MachineReaders {
    let readers = this.machines.get(machine);
    if (!readers) {
      readers = {
        files: machineFiles(machine),
        claude: new ClaudeConversations(),
        codex: new CodexConversations(),
      };
      this.machines.set(machine, readers);
    }
    return readers;
  }
}
