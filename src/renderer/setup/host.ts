import type { CodingAgent } from '../../shared/coding-agents.ts';
import type { SetupStatus, SetupStep, SetupToolName } from '../../shared/setup.ts';
import type { SetupTerminal } from './terminal.ts';

export type QuickStart = 'agent' | 'server' | 'workspace';

/** What the screen draws, and whom it tells what the person wants. It holds no state of its own. */
export interface ScreenHost {
  /** None before the engine has answered. */
  readonly status: SetupStatus | null;
  readonly step: SetupStep;
  readonly terminal: SetupTerminal | null;
  readonly runTitle: string;
  /** There is a step about the voice. */
  readonly hasVoice: boolean;
  voiceField(): HTMLElement | null;
  /** How this copy was installed. */
  readonly installText: string;
  go(step: SetupStep): void;
  install(tool: SetupToolName): void;
  signIn(agent: CodingAgent): void;
  cancelRun(): void;
  finish(): void;
  quick(kind: QuickStart): void;
  keys(kind: QuickStart): string;
}

/** A step as it was drawn. */
export interface Drawn {
  readonly el: HTMLElement;
  /** Fits what depends on the room in the window; runs after the drawing and whenever the window's size changes. */
  readonly relayout?: () => void;
}
