// The facts about a chat's agent: its models and modes, its commands, and what it has used.

export interface ChatInfo {
  /** Absent: Claude Code. */
  readonly agent?: 'claude' | 'codex' | 'antigravity';
  /** The agent's folder, with no slash at its end. */
  readonly cwd?: string;
  readonly sessionID?: string;
  /** "none" or absent when no key is used. */
  readonly apiKeySource?: string;

  readonly models?: readonly ChatModel[];
  /** A `value` of the list. */
  readonly currentModel?: string;
  /** The model's name or id when it is not in the list. */
  readonly model?: string;
  readonly customModels?: boolean;
  readonly modelsReload?: true | 'restart';
  readonly fastMode?: string;
  readonly effort?: string;
  readonly ultracode?: boolean;
  readonly ultracodeAvailable?: boolean;
  readonly permissionMode?: string;
  /** Absent: those of Claude Code. */
  readonly modes?: readonly string[];

  readonly commands?: readonly ChatCommand[];
  /** Names that work only in the agent's own terminal. */
  readonly terminalCommands?: readonly string[];
  readonly fileQuery?: string;
  /** Paths from `cwd`; folders end in "/". */
  readonly files?: readonly string[];

  readonly contextUsed?: number;
  readonly contextWindow?: number;
  readonly autoCompactAt?: number;
  readonly contextParts?: readonly ChatContextPart[];
  /** The use of the last 5 hours, 0 to 1. */
  readonly usageWindow?: number;
  readonly limits?: readonly ChatLimit[];
  readonly subscription?: string;
}

export interface ChatModel {
  readonly value: string;
  readonly name: string;
  readonly detail?: string;
  readonly disabled?: boolean;
  /** Lowest first. */
  readonly efforts?: readonly string[];
  readonly defaultEffort?: string;
  /** It has a fast mode. */
  readonly fast?: boolean;
  /** The full id. */
  readonly resolved?: string;
}

export interface ChatCommand {
  /** Without the slash. */
  readonly name: string;
  readonly detail?: string;
  readonly hint?: string;
  readonly aliases?: readonly string[];
  /** The message type to post instead of sending the text. */
  readonly action?: string;
}

export interface ChatContextPart {
  readonly name: string;
  readonly tokens: number;
  /** "used", or another for what is only reserved or free. */
  readonly kind: string;
}

export interface ChatLimit {
  /** What it counts: the last hours, the week, what is bought on top, or another thing. */
  readonly span: 'hours' | 'week' | 'extra' | 'other';
  readonly hours?: number;
  /** The only model that it counts, or the agent's own name of another thing. */
  readonly name?: string;
  /** 0 to 1. */
  readonly share: number;
  readonly resetsAt?: number;
}
