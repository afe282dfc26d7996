// The person's messenger in a web page (WhatsApp Web), as its page, the window and the engine speak of it.
import { bool, num, obj, str } from './validate.ts';
import { listOf, oneOf, recordOf, type RecordOf } from './record.ts';

/** How the window refuses what the engine has not cleared: only the window knows which page a card shows by now. */
export const NOT_CLEARED = 'agents may not use WhatsApp';

const CHAT = { id: str, name: str, unread: num, group: bool };
export type Chat = RecordOf<typeof CHAT>;

/** `account`: whose messages these are. The latest chat first. */
const CHATS = { account: str, chats: listOf(recordOf(CHAT)) };
export type Chats = RecordOf<typeof CHATS>;
export const parseChats = recordOf(CHATS);

/** `at`: in milliseconds. The latest last. */
const MESSAGE = { at: num, from: str, mine: bool, text: str };
export type ChatMessage = RecordOf<typeof MESSAGE>;
export const parseMessages = listOf(recordOf(MESSAGE));

/** Messages to many chats, as the person is asked about them. */
const BATCH = {
  count: num,
  recipients: listOf(str),
  /** Recipients that are not named. */
  more: num,
  previews: listOf(recordOf({ to: str, text: str })),
  /** How long it takes. */
  seconds: num,
  /** Who was asked for and gets nothing. */
  refused: listOf(str),
  /** Seconds between two messages. */
  paceMin: num,
  paceMax: num,
  interval: num,
  perHour: num,
  perDay: num,
};
export type Batch = RecordOf<typeof BATCH>;
export const parseBatch = recordOf(BATCH);

/** Messages that go out one by one. */
const SENDING = {
  id: str,
  workspace: str,
  /** The card of the web page. */
  node: str,
  /** The title of the agent's card. */
  asker: str,
  total: num,
  sent: num,
  failed: num,
  state: oneOf('running', 'done', 'stopped'),
};
export type SendingJob = RecordOf<typeof SENDING>;
export const parseSendingJob = recordOf(SENDING);
export const parseSendingJobs = (value: unknown, path = 'jobs'): readonly SendingJob[] =>
  listOf(parseSendingJob)(obj(value, path).jobs, path);
