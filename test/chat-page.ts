// A card's chat page, as far as the engine sees one: it keeps what it is told and posts what the person does.
import type {
  ChatConnection,
  ChatGroup,
  ChatInfo,
  ChatItem,
  ChatPayload,
  ChatRequest,
  ChatStatus,
  ChatTool,
} from '../src/shared/chat.ts';
import type { Intent } from '../src/shared/intents.ts';
import { until, type TestClient } from './engine.ts';

interface Card {
  readonly workspace: string;
  readonly node: string;
}

/**
 * The constructor starts listening, so a page has to exist before `chat.attach` is asked for, or
 * the first calls are missed. Calls for other nodes are passed over, which lets several pages
 * share one client.
 */
export class ChatPage {
  readonly card: Card;
  readonly calls: string[] = [];
  items = new Map<string, ChatItem>();
  groups = new Map<string, ChatGroup>();
  info: ChatInfo = {};
  status: ChatStatus = { busy: false };
  requests: readonly ChatRequest[] = [];
  /**
   * The newest argument of each call by its function name, with the fields of each `reset` and
   * `update` merged in. Nothing here clears it, so a test that waits for a fresh value has to
   * empty it first.
   */
  last: Record<string, unknown> = {};
  private readonly client: TestClient;

  constructor(client: TestClient, card: Card) {
    this.client = client;
    this.card = card;
    client.listeners.push((name, payload) => {
      const call = payload as { node: string; fn: string; arg: unknown };
      if (name === 'chat.call' && call.node === card.node) this.called(call.fn, call.arg);
    });
  }

  /** Turns the card to its chat, and waits for its agent. */
  async open(): Promise<this> {
    await this.face(true);
    await this.attach();
    return this;
  }

  async attach(): Promise<void> {
    await this.client.ask('chat.attach', this.card);
    await this.live();
  }

  async attached(): Promise<this> {
    await this.attach();
    return this;
  }

  /**
   * A `live` left in `last` by an earlier connection satisfies this at once. On failure the error
   * carries the last known connection, which tells more than a bare timeout.
   */
  async live(): Promise<void> {
    await until('the agent', () => (this.last.connection as ChatConnection | undefined)?.state === 'live').catch(() => {
      throw new Error(`no agent: ${JSON.stringify(this.last.connection)}`);
    });
  }

  async face(chat: boolean): Promise<void> {
    await this.intent({ kind: 'setChatMode', node: this.card.node, chat });
  }

  async intent(intent: Intent): Promise<void> {
    await this.client.change(this.card.workspace, intent);
  }

  /**
   * Fields are spread after `type`, and the result is the engine's reply to the post, not the
   * agent's answer.
   */
  post(type: string, fields: object = {}): Promise<unknown> {
    return this.client.ask('chat.post', { node: this.card.node, message: { type, ...fields } });
  }

  send(text: string, now = false): Promise<unknown> {
    return this.post('send', { text, now, images: [] });
  }

  /** Sends, and waits for the answer. */
  async say(text: string): Promise<void> {
    await this.send(text);
    await this.hears(`Ouvi: ${text}`);
  }

  /**
   * Compares whole texts, and an equal answer from an earlier turn counts as well, so a test
   * should use words that it has not used before.
   */
  async hears(text: string): Promise<void> {
    await until(`“${text}”`, () => !this.status.busy && this.texts.includes(text));
  }

  get sorted(): ChatItem[] {
    // A map keeps an updated item where it was first put, so the order has to come from `pos`.
    return [...this.items.values()].toSorted((one, other) => one.pos! - other.pos!);
  }

  /** The agent's answers, without their marks. */
  get texts(): string[] {
    return this.sorted.flatMap((item) => (item.kind === 'text' ? item.html.replace(/<.*?>/g, '').trim() : []));
  }

  get tools(): ChatTool[] {
    return this.sorted.flatMap((item) => (item.kind === 'tool' ? item.tool : []));
  }

  /** What the person wrote, with what became of it. */
  get written(): string[] {
    return this.sorted.flatMap((item) => {
      if (item.kind !== 'user') return [];
      const fates = ['received', 'queued', 'dropped', 'failed'] as const;
      // A message that could not be sent reads `olá: failed`; one with several marks lists them in
      // the order of `fates`.
      return `${item.text}: ${fates.filter((fate) => item[fate]).join(' ')}`;
    });
  }

  async request(): Promise<ChatRequest> {
    await until('a request', () => this.requests.length > 0);
    return this.requests[0]!;
  }

  private called(fn: string, arg: unknown): void {
    this.calls.push(fn);
    if (fn !== 'reset' && fn !== 'update') {
      this.last[fn] = arg;
      return;
    }
    const payload = arg as ChatPayload;
    // Only items and groups start anew; info, status and requests stay until a payload brings
    // others.
    if (fn === 'reset') {
      this.items = new Map();
      this.groups = new Map();
    }
    Object.assign(this.last, payload);
    if (payload.info) this.info = payload.info;
    if (payload.status) this.status = payload.status;
    if (payload.requests) this.requests = payload.requests;
    // Removal goes first, so an id that is both removed and sent again in one payload ends up
    // present.
    for (const id of payload.removed ?? []) this.items.delete(id);
    for (const item of payload.items ?? []) this.items.set(item.id, item);
    for (const group of payload.groups ?? []) this.groups.set(group.id, group);
  }
}
