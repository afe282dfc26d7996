// What the rest of the terminals knows of a session, wherever it runs and whoever keeps it.
import type { ExitReason } from '../../shared/protocol.ts';
import type { Process } from '../sessions/agent-process.ts';
import type { Look } from '../sessions/pane.ts';

export interface Size {
  cols: number;
  rows: number;
}

export interface Exit {
  code: number | null;
  reason: ExitReason;
}

/** Takes what a session prints. Nothing comes after `exit`. */
export interface Viewer {
  data(bytes: Uint8Array): void;
  exit(exit: Exit): void;
}

/** One viewer's hold on a session. The session goes on when it is closed. */
export interface View {
  write(bytes: Uint8Array): void;
  resize(size: Size): void;
  /** Output stops until `resume`; what the program prints meanwhile is not held up for long. */
  pause(): void;
  resume(): void;
  close(): void;
}

/** How a card's program is started, when its session does not run. */
export interface Start {
  /** `~` stands for the home folder, which also takes the place of a folder that does not exist. */
  directory: string | null;
  argv: readonly string[];
  env: Readonly<Record<string, string>>;
  /** In the window's language: stands below what an earlier session has left in the card. */
  divider?: string;
  /** Shown above what the program prints, as base64; left out where a shell shows it. */
  left?: string;
}

/** What a keeper without tmux tells of a session that runs. */
export interface HeldTerminal {
  readonly id: string;
  /** By which its processes name it. */
  readonly tty: string;
  /** Where its program began; empty when that is not known. */
  readonly folder: string;
  readonly title: string;
  /** Seconds since 1970, like that of the last output. */
  readonly created: number;
  readonly printed: number;
}

export interface HeldTerminals {
  readonly terminals: readonly HeldTerminal[];
  readonly processes: readonly Process[];
}

/** Keeps the sessions of one machine, by the ids of their cards. */
export interface Keeper {
  view(id: string, start: () => Promise<Start>, size: Size, viewer: Viewer): Promise<View>;
  /** The last lines with their colours, down to the lowest line on the screen; empty when there is nothing above it. */
  history(id: string, lines: number): Promise<string>;
  directory(id: string): Promise<string | null>;
  clear(id: string): Promise<void>;
  end(id: string): Promise<void>;
  /** Whether its program is there and has not ended. */
  runs(id: string): Promise<boolean>;
  /** Brings another emulator to the screen and the lines above it; null when there are none. */
  screen(id: string): Promise<Uint8Array | null>;
  /** A shell's line that opens the session in any other terminal of its machine; empty when that cannot be. */
  attachLine(id: string): Promise<string>;
  /** How many sessions run. */
  count(): Promise<number>;
  /** The folder of a shell that waits for the next command; left out where the list of terminals tells it, or nobody does. */
  promptFolder?(id: string): Promise<string | null>;
  /** The next session of the card goes on below what the last one printed. Left out where that never happens. */
  remembers?(id: string): boolean;
  /** As if the person typed it; left out where tmux does that. */
  type?(id: string, text: string): Promise<void>;
  /** What its screen shows; left out where tmux tells it. */
  look?(id: string): Promise<Look | null>;
  /** What runs in them; left out where tmux tells it, or nobody does. */
  terminals?(): Promise<HeldTerminals>;
}
