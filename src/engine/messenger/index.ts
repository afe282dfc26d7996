// What agents do with the person's messenger in a web page: read it, and send messages within the person's limits.
import { setTimeout as pause } from 'node:timers/promises';
import type { Database } from 'better-sqlite3';
import { NOT_CLEARED, parseChats, parseMessages, type Chats } from '../../shared/messenger.ts';
import { sanitizeWhatsAppLimits } from '../../shared/settings.ts';
import { num, str } from '../../shared/validate.ts';
import type { Approvals } from '../approvals.ts';
import { method, noParams, params, type EngineArea, type Events } from '../method.ts';
import type { WindowCalls } from '../window-calls.ts';
import type { Workspaces } from '../workspaces/index.ts';
import { asked, PACE, sorted } from './batch.ts';
import { chatsText, messagesText, mustBeChat } from './chats.ts';
import { MessengerConsent, mustAgree, nameOf, type Use } from './consent.ts';
import { SendingJobs } from './jobs.ts';
import { SendingLimits } from './limits.ts';

export type { Use };

/**
 * The `Pick` types ask only for the functions in use, so plain objects can fill these places, as
 * in the tests.
 */
export interface MessengerOptions {
  readonly db: Database;
  readonly workspaces: Pick<Workspaces, 'find'>;
  readonly events: Events;
  readonly approvals: Pick<Approvals, 'ask'>;
  readonly calls: Pick<WindowCalls, 'ask' | 'isThere'>;
}

/**
 * Milliseconds between two looks at whether the window is there, while a batch waits for it.
 */
const WINDOW_MS = 5000;

/**
 * Chats are read anew for each request, so names are matched against the list as it is now. Sent
 * messages and limits live in the database and outlast the engine, while running batches and the
 * permissions given for a session live in memory and end with it.
 */
export class Messenger {
  readonly area: EngineArea;
  private readonly options: MessengerOptions;
  private readonly consent: MessengerConsent;
  private readonly limits: SendingLimits;
  private readonly jobs: SendingJobs;

  constructor(options: MessengerOptions) {
    this.options = options;
    const jobs = (this.jobs = new SendingJobs(options.events));
    const limits = (this.limits = new SendingLimits(options.db));
    this.consent = new MessengerConsent(options.approvals, options.workspaces);
    this.area = {
      features: ['whatsapp'],
      methods: {
        'whatsapp.settings': method(params({ interval: num, perHour: num, perDay: num }), (wanted) => {
          // The limits go into the database, and each wait reads them from there again, so a
          // change also counts for the later messages of a batch that is already going out.
          limits.current = sanitizeWhatsAppLimits(wanted);
        }),
        'whatsapp.jobs': method(noParams, () => ({ jobs: jobs.all })),
        'whatsapp.cancel': method(params({ id: str }), ({ id }) => jobs.cancel(id)),
      },
    };
  }

  /** Has the page do something. Only the window knows whether it is the messenger's, and then the person's consent counts. */
  async ask(use: Use, op: string, args: object): Promise<unknown> {
    const { calls } = this.options;
    const call = { workspace: use.workspace, node: use.portal, op, args };
    try {
      // Tried without `cleared` first: a page that needs no consent answers here, and the person
      // is not asked.
      return await calls.ask(call, use.signal);
    } catch (error) {
      // The refusal is known by its message alone. Other failures go on to the caller and must not
      // lead to a second try.
      if ((error as Error).message !== NOT_CLEARED) throw error;
    }
    await this.consent.toUse(use, op, args);
    return calls.ask({ ...call, cleared: true }, use.signal);
  }

  async chats(use: Use, limit: number): Promise<string> {
    return chatsText((await this.list(use)).chats.slice(0, limit));
  }

  async messages(use: Use, name: string, limit: number): Promise<string> {
    const { id } = mustBeChat((await this.list(use)).chats, name);
    return messagesText(parseMessages(await this.ask(use, 'messages', { chat: id, limit }), 'messages'));
  }

  async send(use: Use, name: string, text: string): Promise<string> {
    const { account, chats } = await this.list(use);
    const chat = mustBeChat(chats, name);
    const sender = { account, agent: use.agent };
    // Comes before the question, so that nobody is asked about a message for which the hour or the
    // day has no room. A short interval passes here and is waited out in `turn`.
    this.limits.check(sender);
    await this.consent.toSend(use, chat, text);
    // Counts the message before it goes out, so one that fails in `deliver` still uses up its
    // place.
    await this.limits.turn(sender, use.signal);
    await this.deliver(use, chat.id, text);
    return `sent to ${nameOf(chat)}`;
  }

  /** Asks the person once, with everything that would go out; then it goes out while the agent does other things. */
  async batch(use: Use, list: string): Promise<string> {
    const { account, chats } = await this.list(use);
    const { asker, shell } = this.consent.senders(use);
    // One batch at a time for each page card, whichever agent began it.
    if (this.jobs.all.some(({ node }) => node === shell.id)) {
      throw new Error('nothing was sent: another batch is still going out from this portal');
    }
    const sender = { account, agent: use.agent };
    const wanted = sorted(list, chats);
    const batch = asked(wanted, this.limits.current, this.limits.delay(sender) / 1000);
    if (batch.count === 0)
      throw new Error(`nothing was sent: no conversation was found for ${batch.refused.join(', ')}`);
    const cards = {
      asker: { node: asker.id, title: asker.title },
      shell: { node: shell.id, title: shell.title },
    };
    const { approvals, calls } = this.options;
    // Null and 'refuse' throw here, before a job exists; other answers start it.
    mustAgree(await approvals.ask(use.workspace, { kind: 'whatsappBatch', ...cards, batch }, use.signal));
    // Not awaited, so the agent gets its answer while the letters go out.
    void this.jobs.run({
      ...{ workspace: use.workspace, node: shell.id, asker: asker.title },
      letters: wanted.letters,
      // The job's signal takes the place of the agent's: from here on `whatsapp.cancel` stops the
      // sending, not the end of the agent's call.
      send: ({ chat, text }, signal) => this.deliver({ ...use, signal }, chat.id, text),
      // A failure in here ends the whole batch, while a failed `send` only counts as one failed
      // letter. That is why consent is checked here as well as in `deliver`.
      turn: async (signal, first) => {
        const seconds = PACE.least + Math.random() * (PACE.most - PACE.least);
        if (!first) await pause(seconds * 1000, undefined, { signal });
        while (!calls.isThere) await pause(WINDOW_MS, undefined, { signal }); // the pages live in the window
        this.consent.senders(use);
        // Patient: a full hour or day is waited out here, where a single message would fail.
        await this.limits.turn(sender, signal, true);
        this.consent.senders(use); // the wait may have been long
      },
    });
    const left = batch.refused.length > 0 ? `; left out: ${batch.refused.join(', ')}` : '';
    return `the person agreed: ${batch.count} messages go out in about ${Math.ceil(batch.seconds / 60)} min${left}`;
  }

  private async list(use: Use): Promise<Chats> {
    return parseChats(await this.ask(use, 'chats', {}), 'chats');
  }

  /** The person may have taken their consent back meanwhile. */
  private async deliver(use: Use, chat: string, text: string): Promise<void> {
    this.consent.senders(use);
    // Goes past `ask` with `cleared` set, because `toSend` or the batch's own question has settled
    // consent by now; `ask` would treat 'send' as control of the page and ask again.
    const call = { workspace: use.workspace, node: use.portal, op: 'send', args: { chat, text }, cleared: true };
    await this.options.calls.ask(call, use.signal);
  }
}
