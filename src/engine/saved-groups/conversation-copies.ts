// Coding agents throw their old conversations away after some weeks. A saved group keeps copies, and puts back what is gone
// before its cards take their conversations up again.

import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { report } from '../../shared/report.ts';
import type { TerminalSpec } from '../../shared/workspace.ts';
import { machineFiles } from '../agents/local-files.ts';
import type { Place, Places } from '../terminals/places.ts';

export interface SavedConversation {
  readonly id: string;
  readonly terminal: TerminalSpec;
}

export interface ConversationCopiesOptions {
  readonly places: Pick<Places, 'of' | 'isConnected'>;
  conversationFile(place: Place, terminal: TerminalSpec, conversation: string): Promise<string | null>;
}

/** Agents' own ids; anything else must not name a file here. */
const isFileName = (id: string): boolean => /^[\w-]+$/.test(id);

export class ConversationCopies {
  private readonly options: ConversationCopiesOptions;

  constructor(options: ConversationCopiesOptions) {
    this.options = options;
  }

  /** Brings the folder up to date. A copy stays when its conversation cannot be read now. */
  async keep(folder: string, conversations: readonly SavedConversation[]): Promise<void> {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const wanted = new Set(conversations.map(({ id }) => id));
    for (const file of readdirSync(folder)) {
      if (!wanted.has(file.slice(0, file.lastIndexOf('.')))) rmSync(join(folder, file), { recursive: true });
    }
    for (const conversation of conversations.filter(({ id }) => isFileName(id))) {
      await this.copy(folder, conversation).catch(report);
    }
  }

  async putBack(folder: string, conversations: readonly SavedConversation[]): Promise<void> {
    for (const conversation of conversations.filter(({ id }) => isFileName(id))) {
      if (existsSync(pathFile(folder, conversation.id))) await this.restore(folder, conversation).catch(report);
    }
  }

  private async copy(folder: string, { id, terminal }: SavedConversation): Promise<void> {
    const place = await this.placeOf(terminal);
    const path = place && (await this.options.conversationFile(place, terminal, id));
    if (!path) return;
    const whole = await machineFiles(place.machine).read(path);
    if (whole === null) throw new Error(`the conversation ${id} was not copied: ${path} cannot be read`);
    const copy = join(folder, `${id}.jsonl`);
    writeFileSync(`${copy}.new`, whole, { mode: 0o600 });
    renameSync(`${copy}.new`, copy);
    writeFileSync(pathFile(folder, id), path, { mode: 0o600 }); // last: it stands for a whole copy
  }

  private async restore(folder: string, { id, terminal }: SavedConversation): Promise<void> {
    const place = await this.placeOf(terminal);
    if (!place || (await this.options.conversationFile(place, terminal, id))) return;
    const path = readFileSync(pathFile(folder, id), 'utf8');
    const kept = readFileSync(join(folder, `${id}.jsonl`));
    await machineFiles(place.machine).putBack(path, kept);
  }

  /** Nobody waits for a server that is away. */
  private async placeOf({ target }: TerminalSpec): Promise<Place | null> {
    const { places } = this.options;
    return places.isConnected(target) ? places.of(target) : null;
  }
}

/** Tells where the conversation lay. */
const pathFile = (folder: string, id: string): string => join(folder, `${id}.path`);
