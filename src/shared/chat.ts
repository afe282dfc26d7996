// What the chat page, its window and the engine say to each other. The page's records stand in the files beside this
// one: `chat-items`, `chat-info`, `chat-status` and `chat-requests`; what the page posts, in `chat-messages`. The engine tells
// kinds and values, and the page has the words; only what is `Said` is worded by the window, on its way to the page.

import type { ChatInfo } from './chat-info.ts';
import type { ChatGroup, ChatItem } from './chat-items.ts';
import type { ChatRequest } from './chat-requests.ts';
import type { ChatStatus } from './chat-status.ts';
import type { Said } from './said.ts';
import { obj, str } from './validate.ts';

export type * from './chat-info.ts';
export type * from './chat-items.ts';
export type * from './chat-requests.ts';
export type * from './chat-status.ts';

/** The page's functions that the engine or the window may call. */
export const CHAT_CALLS = [
  'reset',
  'update',
  'connection',
  'switchPending',
  'conversations',
  'focus',
  'draft',
  'attach',
  'pictures',
  'insert',
  'typed',
  'giveBack',
  'find',
  'voiceBegin',
  'voiceInterim',
  'voiceCommit',
  'voiceReplace',
  'voiceEnd',
  'voice',
  'polished',
] as const;

export type ChatFn = (typeof CHAT_CALLS)[number];

export const isChatFn = (fn: unknown): fn is ChatFn => (CHAT_CALLS as readonly unknown[]).includes(fn);

/** Page messages that the window answers itself; every other type goes to the engine. */
export const LOCAL_TYPES: ReadonlySet<string> = new Set([
  'copy',
  'open',
  'pick',
  'voice',
  'voiceCaret',
  'voiceStop',
  'polish',
  'terminal',
  'cancelSwitch',
  'jsError',
]);

/** Page messages that count as an action of the person at the card. */
export const PERSON_TYPES: ReadonlySet<string> = new Set([
  'send',
  'sendNow',
  'draft',
  'interrupt',
  'allow',
  'deny',
  'answer',
  'model',
  'effort',
  'fast',
  'mode',
  'resend',
  'compact',
  'btw',
  'retry',
  'restart',
  'resume',
  'usage',
  'pick',
  'copy',
  'terminal',
  'cancelSwitch',
  'models',
]);

/** One call of a function of the page; `arg` is `null` when there is none. */
export interface ChatPageCall {
  readonly fn: ChatFn;
  readonly arg: unknown;
}

/** What the page posts: a type and the fields of that type. */
export interface ChatPageMessage {
  readonly type: string;
  /** What the person wrote for it: it comes back when the message does not arrive. */
  readonly written?: string;
  readonly [field: string]: unknown;
}

/** A call of the engine into a card's chat page; the window passes on only the functions it knows. */
export interface ChatCall {
  readonly node: string;
  readonly fn: string;
  readonly arg: unknown;
}

export function parseChatCall(value: unknown, path = 'chat.call'): ChatCall {
  const { node, fn, arg } = obj(value, path);
  return { node: str(node, `${path}.node`), fn: str(fn, `${path}.fn`), arg: arg ?? null };
}

export interface ChatConnection<Text = Said> {
  readonly state: 'connecting' | 'offline' | 'starting' | 'live';
  /** Shown in place of the page's own words. */
  readonly message?: Text;
  /** The banner's hover text. */
  readonly detail?: string;
  /** While it starts: why it cannot yet. The agent still works or asks in the terminal, or a program keeps the conversation. */
  readonly held?: 'working' | 'asking' | 'kept';
}

/** The answer to `earlier`: the items from position `earlier` up to, not including, `before`. */
export interface ChatEarlierPart {
  readonly before: number;
  /** How many items still come before this part. */
  readonly earlier: number;
  readonly items: readonly ChatItem[];
  readonly groups: readonly ChatGroup[];
}

/** The side question of `/btw`. A state that is none of the named ones is an answered question. */
export interface ChatAside {
  readonly question: string;
  readonly state: 'asking' | 'retrying' | 'failed' | 'answered';
  readonly note?: string;
  readonly error?: string;
  /** In place of the error: the window says it in its language. */
  readonly said?: Said;
  readonly html?: string;
}

/** What `reset` and `update` carry. A field that is absent leaves that part of the page as it was. */
export interface ChatPayload {
  readonly earlier?: number;
  readonly info?: ChatInfo;
  readonly status?: ChatStatus;
  readonly requests?: readonly ChatRequest[];
  readonly removed?: readonly string[];
  readonly groups?: readonly ChatGroup[];
  readonly items?: readonly ChatItem[];
  readonly removedGroups?: readonly string[];
  readonly aside?: ChatAside | null;
  /** In an `update` only, and then alone. */
  readonly prepend?: ChatEarlierPart;
}

/** An entry of the menu of saved conversations. */
export interface ChatConversation {
  readonly id: string;
  readonly title: string;
  /** When something was last said in it. */
  readonly updated: number;
}
