// What a card's chat asks of its agent, whichever it is. A driver speaks the agent's own protocol and writes what it hears
// into the page's state.
import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import type { ChatRequest } from '../../shared/chat.ts';
import type { ChatImage } from '../../shared/chat-messages.ts';
import type { Said } from '../../shared/said.ts';
import type { Choices } from '../agents/choices.ts';
import { EngineError } from '../method.ts';
import type { PageState } from './page-state.ts';

export interface PersonMessage {
  readonly id: string;
  readonly text: string;
  readonly images: readonly ChatImage[];
}

export type RequestAnswer =
  | { readonly kind: 'allow'; readonly suggestion?: number | undefined }
  | { readonly kind: 'deny'; readonly message?: string | undefined }
  | { readonly kind: 'answer'; readonly answers: Readonly<Record<string, string>> };

export type TurnEnd = 'done' | 'interrupted' | 'failed';

/** What a driver tells its card. */
export interface DriverEvents {
  /** The agent has begun to work on what it was given, or by itself. */
  turnBegan(): void;
  turnEnded(how: TurnEnd): void;
  /** The conversation that it is in; it can be taken up again under this id. */
  conversation(id: string): void;
  /** It cannot begin yet: another program still holds the conversation. */
  kept(): void;
  exited(code: number, errors: string): void;
}

export interface ChatDriver {
  /** Resolves when the agent takes messages. */
  readonly ready: Promise<void>;
  /** Begins a turn. Only called while the agent rests. */
  send(messages: readonly PersonMessage[]): void;
  /** `turnEnded` follows. */
  interrupt(): void;
  answer(request: ChatRequest, answer: RequestAnswer): void;
  /** Answers what could not be changed while the agent runs: it must start again for them. */
  choose(choices: Choices): Promise<Choices>;
  readModels(): Promise<void>;
  readUsage(): Promise<void>;
  compact(): void;
  /** false when the agent cannot stop it. */
  stopTask(id: string): Promise<boolean>;
  /** The file in which a task's output grows, on the agent's machine. */
  outputFile(task: string): string | null;
  end(): Promise<void>;
}

export class AgentError extends EngineError {
  constructor(reason: string | Said) {
    super('failed', reason);
  }
}

export interface Opening {
  readonly child: ChildProcessWithoutNullStreams;
  readonly page: PageState;
  readonly events: DriverEvents;
  readonly choices: Choices;
  /** The one to go on with. */
  readonly conversation: string | null;
}
