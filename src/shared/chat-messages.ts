// What the chat page posts for the engine, by type. The window passes these on as they come; the engine reads them
// with `parseChatMessage`.

import type { ChatPageMessage } from './chat.ts';
import { listOf, mapOf, oneOf, optional, recordOf, type FieldTable, type Parser, type RecordOf } from './record.ts';
import { num, obj, ProtocolError, str } from './validate.ts';

const flag: Parser<boolean> = (value) => value === true;
const index: Parser<number> = (value, path) => {
  const number = num(value, path);
  if (Number.isInteger(number) && number >= 0) return number;
  throw new ProtocolError(`${path}: esperava um número inteiro`);
};

const image = recordOf({
  mediaType: oneOf('image/png', 'image/jpeg', 'image/gif', 'image/webp'),
  /** The bytes in base64. */
  data: str,
});

/** A picture for the agent. */
export type ChatImage = ReturnType<typeof image>;

/** What the person wrote and nobody has read: it stands in the message box again. */
export interface ChatUnread {
  readonly text: string;
  readonly images: readonly ChatImage[];
}

const FIELDS = {
  ready: {},
  needReset: {},
  send: { text: str, now: flag, images: listOf(image) },
  sendNow: { id: str },
  resend: { id: str },
  interrupt: {},
  draft: { text: str },
  pictures: { images: listOf(image) },
  shell: { command: str },
  shellStop: { id: str },
  earlier: { before: index },
  allow: { id: str, suggestion: optional(index) },
  deny: { id: str, message: optional(str) },
  answer: { id: str, answers: mapOf(str) },
  btw: { question: str },
  btwClose: {},
  conversations: {},
  resume: { id: str },
  taskOutput: { id: str },
  stopTask: { id: str },
  models: { reload: optional(flag) },
  model: { value: str, custom: optional(flag) },
  fast: { on: flag },
  effort: { value: str },
  mode: { value: str },
  usage: {},
  compact: {},
  files: { query: str },
  retry: {},
  restart: {},
} as const satisfies Record<string, FieldTable>;

type Table = typeof FIELDS;

export type ChatMessageType = keyof Table;

export type ChatMessageOf<K extends ChatMessageType> = { readonly type: K } & RecordOf<Table[K]>;

/** A message for the engine, with the fields of its type. */
export type ChatMessage = { [K in ChatMessageType]: ChatMessageOf<K> }[ChatMessageType];

export function parsePageMessage(value: unknown, path = 'message'): ChatPageMessage {
  const record = obj(value, path);
  const type = str(record.type, `${path}.type`);
  if (!type) throw new ProtocolError(`${path}.type: vazio`);
  return { ...record, type };
}

/** `null` for a type that is no message of the table: it may be the `action` of an agent's command. */
export function parseChatMessage({ type, ...fields }: ChatPageMessage, path = 'message'): ChatMessage | null {
  if (!Object.hasOwn(FIELDS, type)) return null;
  const record = recordOf(FIELDS[type as ChatMessageType] as FieldTable)(fields, path);
  return { type, ...record } as ChatMessage;
}
