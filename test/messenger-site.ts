// Stands in for the page of WhatsApp Web: a list of chats with what was written in them, and below it the few of the site's
// modules through which programs can reach the same. Nothing here was taken from the site.
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';

/**
 * A chat as a test describes it. The `id` has the form `number@server`, and what follows the `@`
 * decides whether it is a person (`c.us`) or a group (`g.us`).
 */
export interface SiteChat {
  readonly id: string;
  readonly name: string;
  readonly messages: readonly { readonly from: string; readonly text: string }[];
}

/**
 * Just the parts of the browser's document that `site` touches.
 */
interface Page {
  readonly title: string;
  querySelector(selector: string): { textContent: string };
}

/** Runs in the page. */
function site(chats: readonly SiteChat[]): void {
  // This function is sent to the browser as text, so it may use its parameter and what the page
  // has globally, but no import or constant of this module.
  const { document } = globalThis as unknown as { document: Page };
  class Wid {
    readonly _serialized: string;
    constructor(text: string) {
      this._serialized = text;
    }
    static isXWid = (): boolean => true;
    get server(): string {
      return this._serialized.split('@')[1]!;
    }
    toString(): string {
      return this._serialized;
    }
    /**
     * Compares by text, so a `Wid` and a plain string of the same id are equal. `chatOf` depends
     * on this, as it is given both.
     */
    equals(other: unknown): boolean {
      return String(other) === this._serialized;
    }
    isGroup(): boolean {
      return this.server === 'g.us';
    }
    isUser(): boolean {
      return this.server === 'c.us';
    }
    isLid = (): boolean => false;
    isBot = (): boolean => false;
  }
  class MsgKey {
    readonly fromMe: boolean;
    readonly _serialized: string;
    constructor({ id, to, selfDir }: { id: string; to?: Wid; selfDir?: string }) {
      if (!id) throw new Error('MsgKey error: obj is null/undefined');
      this.fromMe = selfDir === 'out';
      this._serialized = `${this.fromMe}_${String(to)}_${id}`;
    }
    toString(): string {
      return this._serialized;
    }
  }
  class Msg {
    readonly attributes: object;
    constructor(attributes: object) {
      this.attributes = attributes;
      // The fields are readable both on the message itself and together in `attributes`.
      Object.assign(this, attributes);
    }
  }
  // Set on the prototype, so that instances have the name without listing it among their own
  // fields.
  Object.assign(Msg.prototype, { proxyName: 'msg' });
  class Chat {
    readonly id: Wid;
    readonly msgs: Record<string, unknown>[];
    readonly formattedTitle: string;
    readonly t: number;
    readonly unreadCount = 1;
    constructor({ id, name, messages }: SiteChat, index: number) {
      this.id = new Wid(id);
      this.formattedTitle = name;
      // Each chat is a second older than the one before, so sorting by time, newest first, keeps
      // the order given by the test.
      this.t = 1_700_000_000 - index;
      this.msgs = messages.map(({ from, text }, at) => {
        // Without `selfDir` the key says `fromMe` false: all messages given at the start are
        // received ones.
        const key = new MsgKey({ id: `m${at}`, to: this.id });
        return { id: key, type: 'chat', body: text, t: 1_699_999_000 + at, notifyName: from };
      });
    }
  }
  Object.assign(Chat.prototype, { proxyName: 'chat' });
  class MsgCollection {
    processMultipleMessages = (): void => {};
    get = (): undefined => undefined;
    on = (): void => {};
  }
  const all = chats.map((chat, index) => new Chat(chat, index));
  const chatOf = (id: unknown): Chat | undefined => all.find((chat) => chat.id.equals(id));
  const me = new Wid('5511900000000@c.us');
  // Redraws everything from `all`, with titles at the margin and messages indented by two spaces.
  // It has to be called after each change, since nothing watches the arrays.
  const show = (): void => {
    const lines = all.flatMap(({ formattedTitle, msgs }) => [
      formattedTitle,
      ...msgs.map(({ body }) => `  ${String(body)}`),
    ]);
    document.querySelector('pre').textContent = lines.join('\n');
  };
  // The names and shapes are what callers look up through `require`. Chats, messages and ids all
  // come from the same `all`, so what is sent through one module is found through another.
  const modules: Record<string, object> = {
    WAWebUserPrefsMeUser: { getMaybeMePnUser: () => me },
    WAWebSession: { isLoggedIn: () => document.title === 'WhatsApp' },
    WAWebWid: { default: Wid },
    WAWebWidFactory: { createWid: (text: string) => new Wid(text) },
    WAWebMsgKey: { default: MsgKey },
    WAWebMsgKeyNewId: { default: { newId: () => String(Math.random()) } },
    WAWebMsgModel: { default: Msg, Msg },
    WAWebChatModel: { default: Chat, Chat },
    WAWebChatCollection: { ChatCollection: { getModelsArray: () => all, get: chatOf, map: () => [], on: () => {} } },
    WAWebMsgCollection: { MsgCollection: new MsgCollection() },
    WAWebAck: { ACK: { CLOCK: 0, SENT: 1 }, ACK_STRING: {} },
    WAWebFindChat: { findOrCreateLatestChat: (id: Wid) => Promise.resolve({ chat: chatOf(id) }) },
    WAWebClock: { unixTime: () => Math.floor(Date.now() / 1000), unixTimeMs: Date.now },
    WAWebEphemeral: { getEphemeralFields: () => ({}) },
    WAWebMsgQuery: {
      getMsgsByMsgKey: () => [],
      // Takes from the end: a count of 2 in a chat of five messages gives the fourth and the
      // fifth, in the order written.
      msgFindQuery: (_: string, { remote, count }: { remote: Wid; count: number }) =>
        Promise.resolve(chatOf(remote)!.msgs.slice(-count)),
    },
    WAWebSendMsg: {
      // Sending adds to the same array that queries read, then redraws, so a sent message is
      // visible both ways. The answer is a promise of two promises, the message and the result;
      // being in an array, they have to be awaited separately.
      addAndSendMsgToChat(chat: Chat, message: Record<string, unknown>) {
        chat.msgs.push(message);
        show();
        return Promise.resolve([Promise.resolve(message), Promise.resolve({ messageSendResult: 'OK' })]);
      },
    },
  };
  // Lists the module names for callers that search the loaded modules instead of asking for one by
  // name.
  const debug = { modulesMap: Object.fromEntries(Object.keys(modules).map((name) => [name, { factory: () => {} }])) };
  // An unknown name gives undefined instead of throwing.
  const find = (name: string): object | undefined => (name === '__debug' ? debug : modules[name]);
  Object.assign(globalThis, {
    ...{ __d: () => {}, require: find, importNamespace: find },
    ...{ ErrorGuard: { skipGuardGlobal: () => {} }, Debug: { VERSION: '2.3000.0' } },
  });
  // Last, when the modules are in place, so the text appears only once the page can be used.
  show();
}

/**
 * Builds the page once, from the chats it is given, and answers every request with it whatever the
 * path. Messages sent live in the page alone, so a reload brings back the chats as they were
 * given.
 */
export class MessengerSite {
  private readonly server: Server;

  constructor(chats: readonly SiteChat[]) {
    const script = `globalThis.__name = (of) => of; (${String(site)})(${JSON.stringify(chats).replaceAll('<', '\\u003c')})`;
    const page = `<!doctype html><meta charset=utf-8><title>WhatsApp</title><pre></pre><script>${script}</script>`;
    this.server = createServer((_, answer) => answer.setHeader('content-type', 'text/html').end(page));
  }

  /** Answers the host with its port. */
  async start(): Promise<string> {
    // Port 0 lets the system choose a free one, so several sites can run at once; the port is
    // known only after listening has begun.
    await new Promise<void>((listening) => this.server.listen(0, '127.0.0.1', listening));
    return `localhost:${(this.server.address() as AddressInfo).port}`;
  }

  stop(): void {
    this.server.close();
  }
}
