// The entries of an agent's conversation, and the groups that steps in a row are folded into.

import type { ChatActivity, ServiceFault } from './chat-status.ts';
import type { Said } from './said.ts';

interface ItemPlace {
  readonly id: string;
  /** The place in the whole conversation, counted from 0; never changes. */
  readonly pos?: number;
  /** The subagent's item that this one is a step of. */
  readonly parent?: string;
  readonly group?: string;
}

export interface UserItem extends ItemPlace {
  readonly kind: 'user';
  readonly text: string;
  readonly images?: readonly ShownImage[];
  /** "kestrun" when another agent sent it through the app, "app" when the app itself did. */
  readonly origin?: string;
  /** On its way; then exactly one of the others tells its fate. */
  readonly streaming?: boolean;
  readonly received?: boolean;
  readonly queued?: boolean;
  readonly dropped?: boolean;
  readonly failed?: boolean;
}

/** A picture of a message; one too large to carry comes without its bytes. */
export interface ShownImage {
  readonly type: string;
  readonly data?: string;
}

export interface TextItem extends ItemPlace {
  readonly kind: 'text';
  readonly html: string;
  /** Its markdown. */
  readonly source: string;
  readonly text: string;
  readonly streaming?: boolean;
}

export interface ThinkingItem extends ItemPlace {
  readonly kind: 'thinking';
  readonly html: string;
  readonly streaming?: boolean;
  readonly tokens?: number;
}

export interface NoticeItem extends ItemPlace {
  readonly kind: 'notice';
  readonly level?: 'info' | 'warning' | 'error';
  readonly text: string;
  /** In place of the text: the window says it in its language. */
  readonly said?: Said;
  readonly html?: string;
  readonly detailHTML?: string;
}

export interface ResultItem extends ItemPlace {
  readonly kind: 'result';
  readonly stats: ResultStats;
}

/** The end of a turn. "error_during_execution": the person stopped it; "agent_ended": it was cut off with its agent. */
export interface ResultStats {
  readonly isError: boolean;
  readonly subtype?: string;
  /** What an error came of. */
  readonly fault?: ServiceFault;
  readonly durationMs?: number;
  readonly costUSD?: number;
}

/** What was said until here has been summarized. */
export interface DividerItem extends ItemPlace {
  readonly kind: 'divider';
}

export interface ToolItem extends ItemPlace {
  readonly kind: 'tool';
  readonly tool: ChatTool;
}

export type ChatItem = UserItem | TextItem | ThinkingItem | NoticeItem | ResultItem | DividerItem | ToolItem;

export interface ChatTool {
  readonly name: string;
  readonly input: Readonly<Record<string, unknown>>;
  /** Any other, and none: it ended well. "denied": the person did not allow it, or did not answer. */
  readonly status?: 'running' | 'error' | 'denied' | 'done';
  readonly result?: ToolResult;
  readonly output?: string;
  readonly progress?: string;
  readonly outputHTML?: string;
  readonly messageHTML?: string;
  readonly planHTML?: string;
}

export interface ToolResult {
  readonly stdout?: string;
  readonly stderr?: string;
  readonly exitCode?: number;
  readonly structuredPatch?: readonly ChatHunk[];
  /** "update" when a written file existed. */
  readonly type?: string;
  readonly numFiles?: number;
}

/** Lines that begin with "+", "-" or a space. */
export interface ChatHunk {
  readonly oldStart: number;
  readonly newStart: number;
  readonly lines: readonly string[];
}

/** Steps of one kind. */
export interface ChatSteps {
  readonly kind: Exclude<ChatActivity['kind'], ServiceFault | 'think' | 'answer'>;
  readonly count: number;
  /** The only file that they were about. */
  readonly subject?: string;
}

export interface ChatGroup {
  /** The id of its first step. */
  readonly id: string;
  readonly parent?: string;
  readonly members: readonly string[];
  /** In the order in which the first of each kind began. */
  readonly did?: readonly ChatSteps[];
  /** What runs now. */
  readonly live?: ChatActivity;
  readonly waiting?: boolean;
  readonly failed?: number;
  /** Steps that the person did not allow. */
  readonly denied?: number;
  readonly added?: number;
  readonly removed?: number;
  readonly title?: string;
}
