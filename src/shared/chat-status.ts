// What an agent is doing: its turn, and the work it left running in the background.

export interface ChatStatus {
  readonly busy: boolean;
  /** Since when it is busy: a page that opens later tells the whole time. */
  readonly since?: number;
  readonly activity?: ChatActivity;
  readonly compacting?: ChatCompacting;
  readonly background?: readonly ChatTask[];
  /** Oldest first. */
  readonly finished?: readonly ChatTask[];
  readonly outputs?: Readonly<Record<string, ChatTaskOutput>>;
  /** Present, 0 too, once the agent exited. */
  readonly exitCode?: number;
}

/** Why the service behind the agent does not answer; `silent`: nobody knows. */
export type ServiceFault = 'limit' | 'account' | 'overloaded' | 'network' | 'silent';

/** What the agent does now. Of a service that does not answer it tells why, and tries again. */
export interface ChatActivity {
  readonly kind:
    ServiceFault | 'think' | 'answer' | 'read' | 'look' | 'edit' | 'write' | 'run' | 'search' | 'open' | 'use';
  /** A file's name, a command's first line; how often it has tried to reach its service. */
  readonly subject?: string;
}

export interface ChatCompacting {
  readonly since?: number;
  /** Signs of life heard during the summary. */
  readonly beats: number;
  readonly automatic: boolean;
}

export interface ChatTask {
  readonly id: string;
  readonly kind: 'local_bash' | 'local_agent' | 'local_workflow';
  /** "Monitor" for a monitor. */
  readonly tool?: string;
  readonly agentType?: string;
  readonly description?: string;
  readonly name?: string;
  readonly command?: string;
  /** What a subagent does now. */
  readonly activity?: ChatActivity;
  readonly lastEvent?: string;
  readonly events?: number;
  readonly elapsedMs?: number;
  readonly heardAt?: number;
  readonly tokens?: number;
  /** The item of the tool that started it. */
  readonly toolUseID?: string;
  readonly agents?: readonly ChatWorkflowAgent[];
  readonly phases?: readonly string[];
  readonly pictureAt?: number;
  readonly ending?: 'completed' | 'failed' | 'stopped';
  readonly durationMs?: number;
  readonly summary?: string;
}

export interface ChatWorkflowAgent {
  readonly state: 'running' | 'done' | 'queued';
  /** Counted from 1. */
  readonly phase: number;
  readonly label: string;
  readonly model?: string;
  readonly tokens?: number;
  readonly idleMs?: number;
  readonly elapsedMs?: number;
  readonly lastTool?: string;
}

export interface ChatTaskOutput {
  readonly state: 'loading' | 'missing' | 'read';
  /** Raw terminal text; the beginning when it is long. */
  readonly text?: string;
  readonly truncated?: boolean;
}
