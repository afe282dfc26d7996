// Runs in the page of WhatsApp Web, and is the only code that knows it. The site has no door for programs: a library
// finds the page's own functions, and has to follow the site's changes. Only what is used here is asked of it.
import type { Chat, ChatMessage, Chats } from '../../shared/messenger.ts';

interface Id {
  readonly _serialized: string;
}

interface PageChat {
  readonly id: Id;
  readonly name?: string;
  readonly formattedTitle?: string;
  readonly contact?: { readonly formattedName?: string };
  readonly unreadCount?: number;
  readonly isGroup?: boolean;
  /** In seconds. */
  readonly t?: number;
}

interface PageMessage {
  readonly id: { readonly fromMe: boolean };
  readonly type?: string;
  /** Of a picture: its preview. */
  readonly body?: string;
  readonly caption?: string;
  readonly t?: number;
  readonly notifyName?: string;
  readonly author?: Id;
  readonly from?: Id;
}

interface Library {
  readonly isReady: boolean;
  readonly conn: { isAuthenticated(): boolean; getMyUserId(): Id | undefined };
  readonly chat: {
    get(id: string): PageChat | undefined;
    list(options: object): Promise<PageChat[]>;
    getMessages(id: string, options: object): Promise<PageMessage[]>;
    sendTextMessage(
      id: string,
      text: string,
      options: object,
    ): Promise<{ sendMsgResult?: { messageSendResult?: string } | null }>;
  };
}

const READY_MS = 40_000;
const STEP_MS = 100;
/** Without a connection the site keeps a message, and sends it when it can. */
const SENT_MS = 45_000;
/** People and groups. What goes to a list or a channel goes to many, or to everybody. */
const TALKS = /@(c\.us|lid|g\.us)$/;

/** Left to itself the library reports to its makers, and asks servers of others about links that are sent. */
const QUIET = {
  disableGoogleAnalytics: true,
  linkPreviewApiServers: [],
  deviceName: false,
  liveLocationLimit: 0,
  syncAllStatus: false,
};

const page = globalThis as { WPP?: Library; WPPConfig?: object };

const pause = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

async function library(): Promise<Library> {
  if (!page.WPP) {
    page.WPPConfig = QUIET;
    await import('@wppconnect/wa-js');
  }
  const found = page.WPP!;
  for (const end = performance.now() + READY_MS; !found.isReady;) {
    if (performance.now() > end) throw new Error('WhatsApp has not loaded, or has changed: its page cannot be used');
    await pause(STEP_MS);
  }
  if (!found.conn.isAuthenticated()) throw new Error('nobody is signed in to WhatsApp on this page');
  return found;
}

const chatOf = ({ id, name, formattedTitle, contact, unreadCount, isGroup }: PageChat): Chat => ({
  id: id._serialized,
  name: formattedTitle || name || contact?.formattedName || id._serialized,
  unread: Math.max(0, unreadCount ?? 0),
  group: isGroup === true || id._serialized.endsWith('@g.us'),
});

const messageOf = ({ id, type, body, caption, t = 0, notifyName, author, from }: PageMessage): ChatMessage => ({
  at: t * 1000,
  from: notifyName || (author ?? from)?._serialized || '',
  mine: id.fromMe,
  text: type === 'chat' ? (body ?? '') : [`[${type ?? '?'}]`, caption].filter(Boolean).join(' '),
});

const functions = {
  async chats(): Promise<Chats> {
    const { chat, conn } = await library();
    const all = await chat.list({ ignoreGroupMetadata: true });
    const talks = all.filter(({ id }) => TALKS.test(id._serialized));
    const latestFirst = talks.sort((a, b) => (b.t ?? 0) - (a.t ?? 0));
    return { account: conn.getMyUserId()?._serialized ?? '', chats: latestFirst.map(chatOf) };
  },
  async messages({ chat: id, limit }: { chat: string; limit: number }): Promise<ChatMessage[]> {
    const { chat } = await library();
    const found = await chat.getMessages(id, { count: limit });
    return found.map(messageOf).sort((a, b) => a.at - b.at);
  },
  /** Only to chats that there are. */
  async send({ chat: id, text }: { chat: string; text: string }): Promise<void> {
    const { chat } = await library();
    if (!TALKS.test(id) || !chat.get(id)) throw new Error('this conversation is not there any more');
    const options = { linkPreview: false, detectMentioned: false, markIsRead: false };
    const late = pause(SENT_MS).then(() => {
      throw new Error('WhatsApp has not sent it yet, and may still do so: look at the messages before you try again');
    });
    const { sendMsgResult } = await Promise.race([chat.sendTextMessage(id, text, options), late]);
    const result = sendMsgResult?.messageSendResult ?? 'OK';
    if (result !== 'OK') throw new Error(`WhatsApp did not send it: ${result}`);
  },
};

Object.defineProperty(globalThis, 'kestMessenger', { value: Object.freeze(functions), configurable: true });
