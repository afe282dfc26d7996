// Web pages in cards, as the main process has them: the cards' requests, and the person's answers to what pages ask.
import { randomUUID } from 'node:crypto';
import { setImmediate as nextTurn, setTimeout as pause } from 'node:timers/promises';
import { readPageAddress, pageAddress } from '../../shared/addresses.ts';
import type { Environment } from '../../shared/engine-place.ts';
import { failureText } from '../../shared/failure-text.ts';
import type { KeyStroke } from '../../shared/key-stroke.ts';
import {
  storageName,
  type PortalAnswer,
  type PortalGo,
  type PortalInput,
  type PortalStart,
  type PortalView,
} from '../../shared/portal-bridge.ts';
import { parseTarget } from '../../shared/target.ts';
import { fieldsOf, strings } from '../../shared/validate.ts';
import { tellPage, type GuestPage, type GuestScreen, type PageResponse } from '../../shell/index.ts';
import type { ClipboardAccess, FileDialogs, Log, Opener } from '../desktop.ts';
import type { EngineLink } from '../engine-link.ts';
import type { IpcGuard } from '../ipc-guard.ts';
import type { Notifier } from '../notifier.ts';
import type { Translate } from '../translate.ts';
import { proxyFor } from '../way.ts';
import { Around } from './around.ts';
import { downloadsFolder } from './downloads.ts';
import { Guest, type GuestServices } from './guest.ts';
import { Outlet } from './outlet.ts';
import { isPermission, PortalPermissions } from './permissions.ts';
import { isPartOf, Storages } from './storages.ts';

export interface PortalsNeeds {
  link: Pick<EngineLink, 'request' | 'mainRequest'>;
  clipboard: ClipboardAccess;
  dialogs: FileDialogs;
  opener: Opener;
  notifier: Notifier;
  /** The folder of the person's data. */
  userData: string;
  env: Environment;
  home: string;
  script(): string;
  language(): string;
  /** For what agents read. */
  english: Translate;
  screen(): Promise<GuestScreen | null>;
  /** The proxy that the desktop's settings name on the way to an address; undefined where the environment says it. */
  proxyFor(address: string): Promise<string | null | undefined>;
  /** How long a page that nobody sees stays awake after an agent has used it, in milliseconds. */
  linger: number;
  /** A host that counts as the messenger's site, for tests. */
  messengerHost: string | null;
  send(channel: string, payload: unknown): void;
  log: Log;
}

/**
 * The address of a picture is this prefix, the card's token, a slash and the number of the picture
 * drawn last, as in `/portal/TOKEN/7`.
 */
const PICTURES = '/portal/';
/** Cards that go let go of their pages first. */
const TIDY_MS = 3000;

/** The browser may tell what a page asks for only after it has begun to connect. */
const NEWS_MS = [50, 200, 500];

/**
 * Looks at once and then 50, 250 and 750 ms after the start, since the waits add up. The first
 * truthy result ends the search, so `look` must give something falsy for as long as nothing is
 * known.
 */
async function onceHeard<T>(look: () => T): Promise<T> {
  for (const wait of NEWS_MS) {
    const found = look();
    if (found) return found;
    await pause(wait);
  }
  // The last look counts whatever it finds: a falsy result goes back to the caller as the final
  // answer.
  return look();
}

/**
 * Something asked and not yet answered. It is kept whole so that it can be sent to the card again,
 * and found by its asker when that one goes.
 */
interface Question {
  /** A page that is left takes back what it has asked; what belongs to the card stands until this one closes. */
  asker: GuestPage | Guest;
  channel: string;
  /**
   * `guest` is the number by which `portal:askAgain` picks out a card's questions; the other
   * fields go to the card as they are.
   */
  about: { readonly guest: number; readonly [name: string]: unknown };
  /**
   * `never` lets questions with different types of answer share one map. The channel that receives
   * the answer has to bring the type that the asker awaits.
   */
  answer(answer: never): void;
}

export class Portals {
  private readonly needs: PortalsNeeds;
  private readonly permissions: PortalPermissions;
  private readonly storages: Storages;
  private readonly guests = new Map<number, Guest>();
  /** By the part of the address that only the card knows. */
  private readonly pictures = new Map<string, Guest>();
  /**
   * An entry leaves by an answer, by `withdraw` or when its card closes. Whichever comes first
   * wins, and a later answer finds nothing.
   */
  private readonly questions = new Map<number, Question>();
  private readonly services: GuestServices;
  private readonly outlet: Outlet;
  private readonly around = new Around();
  /**
   * Cards and questions draw their numbers from this one counter, so a card and a question do not
   * share a number.
   */
  private last = 0;
  private tidying: NodeJS.Timeout | undefined;

  /**
   * The order matters: storages need the permissions, and channels open last, when a request can
   * already find everything. The callbacks may name `this.outlet` before it is set, because they
   * run later.
   */
  constructor(ipc: Pick<IpcGuard, 'handle' | 'listen'>, needs: PortalsNeeds) {
    this.needs = needs;
    this.permissions = new PortalPermissions(`${needs.userData}/portal-permissions.json`, needs.log);
    this.storages = new Storages({
      ...needs,
      folder: `${needs.userData}/portals`,
      permissions: this.permissions,
      layWay: (storage, alias) => this.layWay(storage, alias),
      leave: (storage) => void needs.link.request('portal.release', { node: storage }),
    });
    this.services = this.guestServices();
    this.outlet = new Outlet({
      proxyFor: async (url) => {
        const chosen = await needs.proxyFor(url.href);
        // Null is a choice too, so it passes through; only undefined sends the question on to the
        // environment.
        return chosen === undefined ? proxyFor(url, needs.env) : chosen;
      },
      // `farPages` is read inside the callback, so each look sees the pages that are open at that
      // moment.
      mayReach: (host, isAround) => onceHeard(() => this.around.mayReach(host, isAround, this.farPages)),
      asker: async ({ hostname }) => {
        const guest = await onceHeard(() => this.waiting(hostname));
        // Without a waiting card the result is undefined, and there is nobody to ask for a login.
        return guest && ((proxy) => this.askLogin(guest, proxy));
      },
    });
    this.openChannels(ipc);
  }

  /** The next picture of a page; null for any other address. */
  serve(address: string): Promise<PageResponse> | null {
    const page = readPageAddress(address);
    if (page?.host !== 'app' || !page.path.startsWith(PICTURES)) return null;
    // `/portal/TOKEN/7` gives the token and 7, which confirms picture 7. With nothing after the
    // last slash the number is 0, and since pictures count from 1, that confirms none.
    const [token = '', drawn] = page.path.slice(PICTURES.length).split('/');
    return this.pictures.get(token)?.pictures.next(Number(drawn)) ?? Promise.resolve({ status: 404 });
  }

  /** The cards have gone with the page that showed them. */
  closeAll(): void {
    // The list is copied first because a guest that closes is taken out of the map by `closed`.
    for (const guest of [...this.guests.values()]) guest.close();
  }

  /** Cards also go with their workspace, or with a saved group: what they leave on the disk is removed a little later. */
  tidySoon(): void {
    // A new call starts the wait again, so several cards that go within three seconds of each
    // other lead to one round of tidying.
    clearTimeout(this.tidying);
    this.tidying = setTimeout(() => {
      this.tidy().catch((error: unknown) => this.needs.log('[portais] dados antigos ficaram no disco:', error));
    }, TIDY_MS);
  }

  /** The ways to servers have gone with the engine that was there before. */
  engineCame(): void {
    // Storages in use need new ways at once. The tidying comes along because it is the engine that
    // knows which cards are gone.
    this.storages.layWays();
    this.tidySoon();
  }

  /**
   * The storages call back to `closeAll` after they have cleared their list of open ones. Releases
   * then just close their windows, and the browsers are ended together afterwards.
   */
  end(): Promise<void> {
    clearTimeout(this.tidying);
    return this.storages.end(() => this.closeAll());
  }

  get stats() {
    const guests = [...this.guests.values()].map(({ id, place: { node, storage, view }, ...guest }) => {
      return { id, node, storage, shown: view.shown, pages: [...guest.pages.values()].map(({ url }) => url) };
    });
    // These are the names of the storages in use. Where one common browser holds the profiles,
    // several names stand for the same browser.
    return { guests, browsers: this.storages.names };
  }

  /** What a card's own storage holds, or a profile's. */
  cookies(id: string, profile: boolean): Promise<unknown> {
    return this.storages.cookies(storageName(id, profile));
  }

  /** In the page that the card shows. */
  async press(node: string, stroke: KeyStroke): Promise<boolean> {
    // A card that is not open gives no page: both strokes are skipped and the result is false.
    // Otherwise the key goes down before it comes up, each awaited in turn.
    const page = [...this.guests.values()].find(({ place }) => place.node === node)?.page();
    await page?.input({ kind: 'keyDown', ...stroke, repeat: false });
    await page?.input({ kind: 'keyUp', ...stroke, repeat: false });
    return page !== undefined;
  }

  /**
   * Asks the engine which of the unused storages belong to cards or profiles that no longer exist,
   * and erases those. An id can stand for several folders, such as a card's own and the one for a
   * server, so the loop goes by folder name.
   */
  private async tidy(): Promise<void> {
    const { idle } = this.storages;
    if (idle.size === 0) return;
    const reply = await this.needs.link.mainRequest('portal.gone', { ids: [...idle.values()] });
    if ('err' in reply) return; // the next time
    const gone = new Set(strings(fieldsOf(reply.ok).ids, 'ids'));
    for (const [name, id] of idle) if (gone.has(id)) await this.storages.forget(name);
  }

  /**
   * Throws for a number that is not open, which fails the request that brought it. Channels where
   * a late message is harmless look in the map themselves and ignore it.
   */
  private guest(id: unknown): Guest {
    const guest = this.guests.get(id as number);
    if (!guest) throw new Error('the portal was closed');
    return guest;
  }

  /**
   * Takes a storage, registers the guest and opens it. The caller gets the number for later
   * messages and the address to which it adds the number of the picture drawn last.
   */
  private async open({
    node,
    profile: shared,
    target,
    view,
    ratio,
  }: PortalStart): Promise<{ guest: number; pictures: string; laid: boolean }> {
    const machine = parseTarget(target, 'target');
    // A named profile goes before the card's own storage, and the machine is part of the name, so
    // pages of a server keep their data apart from local ones.
    const storage = storageName(shared ?? node, shared !== null, machine);
    // Kept between 1 and 4: 0.5 becomes 1, 6 becomes 4, and what is no number becomes 1. It has to
    // be set before `use`, which may start the browser that reads it.
    this.storages.ratio = Math.min(4, Math.max(1, Number(ratio) || 1));
    // This counts the card as a user of the storage; the release in `closed` is the counterpart.
    const profile = await this.storages.use(storage);
    const id = ++this.last;
    const arrivals = this.storages.downloads(storage);
    const place = { id, node, storage, profile, target: machine, view, arrivals };
    const guest = new Guest(place, this.services);
    // Registered before it opens, so that whatever the page asks during the opening already finds
    // its card.
    this.guests.set(id, guest);
    const token = randomUUID();
    this.pictures.set(token, guest);
    try {
      await guest.open();
    } catch (error) {
      // The clean-up of maps and storage is in `closed`, so a card that failed to open goes the
      // same way as one that was closed.
      guest.close();
      throw error;
    }
    return { guest: id, pictures: pageAddress('app', `${PICTURES}${token}/`), laid: profile.browser.isLaid };
  }

  /**
   * Storages call this for names with a server part. It waits for the outlet's place, hands it to
   * the engine with the alias, and returns the port that the engine answers. A refusal becomes an
   * error with readable text.
   */
  private async layWay(storage: string, alias: string): Promise<number> {
    const wish = { node: storage, target: { kind: 'host', alias }, outlet: await this.outlet.place };
    const reply = await this.needs.link.request('portal.tunnel', wish);
    if ('err' in reply) throw new Error(failureText(reply.err, this.needs.english));
    return Number(fieldsOf(reply.ok).port);
  }

  private get farPages(): GuestPage[] {
    return [...this.guests.values()].flatMap(({ isElsewhere, pages }) => (isElsewhere ? [...pages.values()] : []));
  }

  /** The newest card, on view if possible, whose page waits for that address: the browser does not tell who needs it. */
  private waiting(host: string): Guest | undefined {
    const guests = [...this.guests.values()].filter(({ pages, place }) => {
      return place.target.kind === 'host' && [...pages.values()].some((page) => page.askers(host).length > 0);
    });
    // The map keeps the order of opening, so the last match is the newest. With card 3 on view and
    // card 5 hidden, 3 is chosen; with neither on view, 5.
    return guests.findLast(({ place }) => place.view.shown) ?? guests.at(-1);
  }

  /**
   * Gives the text that the person typed, null when the dialog was dismissed, and undefined when
   * the card has no page or closes before the answer.
   */
  private async askLogin(guest: Guest, proxy: string): Promise<string | null | undefined> {
    await nextTurn(); // the card learns first whose questions are its own
    if (guest.pages.size === 0) return undefined;
    const about = { guest: guest.id, type: 'login', message: proxy, value: '' };
    const login = await this.question<string | null | undefined>(guest, 'portal:dialog', about);
    if (login && guest.page().failure) void guest.page().go('reload'); // it did not wait so long
    return login;
  }

  private guestServices(): GuestServices {
    const { needs, permissions } = this;
    return {
      send: needs.send,
      log: needs.log,
      downloads: downloadsFolder(needs.env, needs.home),
      pickFiles: (several) => needs.dialogs.pick({ several }),
      copy: (text, html) => {
        const formats = { 'text/plain': text, ...(html && { 'text/html': html }) };
        needs.clipboard.write(formats).catch((error: unknown) => needs.log('[portais] a cópia foi recusada:', error));
      },
      permission: async (guest, page, origin, kind) => {
        const { profile, storage } = guest.place;
        // Origins without http or https, and kinds that are not known here, are left without a
        // question.
        if (!isPermission(kind) || !/^https?:/.test(origin)) return;
        if (permissions.get(storage, origin, kind) !== null) return; // the browser was told when it started
        // A question that `withdraw` takes back is not answered at all, so when the page is left
        // first, nothing below is recorded.
        const allowed = await this.question<boolean>(page, 'portal:permission', { guest: guest.id, origin, kind });
        permissions.setPassing(storage, { origin, kind, allowed });
        await profile.permit({ origin, kind, allowed });
      },
      // The question is put only if nothing is decided yet. The result is then read from the
      // permissions, where anything other than true means no.
      mayGive: async (guest, page) => {
        const { origin } = new URL(page.url);
        await this.services.permission(guest, page, origin, 'downloads');
        return permissions.get(guest.place.storage, origin, 'downloads') === true;
      },
      mayNotify: ({ place }, origin) => permissions.get(place.storage, origin, 'notifications') === true,
      dialog: (guest, page, { type, message, value, answer }) => {
        const about = { guest: guest.id, type, message: message.slice(0, 4000), value };
        void this.question<string | null>(page, 'portal:dialog', about).then(answer);
      },
      // With `dialog`, a page's permission questions stay; otherwise everything that this page
      // asked goes. The card is told of each one so that it can take it off the screen.
      withdraw: (page, what) => {
        for (const [id, question] of this.questions) {
          if (question.asker !== page || (what === 'dialog' && question.channel !== 'portal:dialog')) continue;
          this.questions.delete(id);
          needs.send('portal:moot', { id });
        }
      },
      closed: (guest) => {
        this.guests.delete(guest.id);
        // Without its token, a late request for a picture gets a 404.
        for (const [token, one] of this.pictures) if (one === guest) this.pictures.delete(token);
        // Whoever still awaits an answer from the card itself, such as a login, gets undefined
        // instead of waiting on.
        for (const [id, { asker }] of this.questions) if (asker === guest) this.answer(id, undefined);
        this.storages.release(guest.place.storage, guest.place.profile, [...guest.pages.values()]);
      },
    };
  }

  /** Something that only the person can answer, in the card. */
  private question<T>(asker: GuestPage | Guest, channel: string, about: Question['about']): Promise<T> {
    const id = ++this.last;
    return new Promise((resolve) => {
      // Stored before it is sent, so that an answer finds it.
      this.questions.set(id, { asker, channel, about, answer: resolve as (answer: never) => void });
      this.needs.send(channel, { id, ...about });
    });
  }

  /**
   * Unknown numbers and second answers do nothing, because the entry is removed with the first
   * one.
   */
  private answer(id: unknown, answer: unknown): void {
    const question = this.questions.get(id as number);
    this.questions.delete(id as number);
    question?.answer(answer as never);
  }

  private openChannels(ipc: Pick<IpcGuard, 'handle' | 'listen'>): void {
    const { clipboard, opener } = this.needs;
    ipc.handle('portal:open', (start: PortalStart) => this.open(start));
    ipc.listen('portal:close', (id: unknown) => this.guests.get(id as number)?.close());
    ipc.handle('portal:go', (id: unknown, to: PortalGo) => {
      const guest = this.guest(id);
      guest.files.invite(); // the address may be a file's
      return guest.page().go(to);
    });
    ipc.listen('portal:view', (id: unknown, view: PortalView) => this.guests.get(id as number)?.show(view));
    // Sends the open questions again under their old numbers, so an answer to either copy settles
    // the same question.
    ipc.listen('portal:askAgain', (guest: unknown) => {
      for (const [id, { about, channel }] of this.questions) {
        if (about.guest === guest) this.needs.send(channel, { id, ...about });
      }
    });
    ipc.listen('portal:tab', (id: unknown, tab: number, close: unknown) => {
      const guest = this.guests.get(id as number);
      if (close === true) guest?.pages.get(tab)?.close();
      else guest?.choose(tab);
    });
    ipc.handle('portal:input', (id: unknown, tab: unknown, input: PortalInput, byAgent: unknown) => {
      const guest = this.guest(id);
      // Moving the pointer or scrolling does not count as use of the card; other input does, with
      // a note of whether an agent made it.
      if (input.kind !== 'move' && input.kind !== 'wheel') guest.used(byAgent === true);
      return answered(guest.page(tab).input(input));
    });
    ipc.listen('portal:keyboard', (id: unknown, has: unknown) => this.guests.get(id as number)?.keyboard(has === true));
    ipc.handle('portal:edit', async (id: unknown, command: 'copy' | 'cut' | 'paste' | 'selectAll') => {
      const guest = this.guest(id);
      guest.used();
      const hasSystems = guest.place.profile.browser.isLaid; // with all that is copied, and the mark of a secret
      // A browser without windows of its own is given the clipboard's text first, and this must be
      // done before the paste command runs.
      if (command === 'paste' && !hasSystems) await guest.page().hold(await clipboard.readText());
      await guest.page().edit(command);
    });
    ipc.handle('portal:find', (id: unknown, text: unknown, forward: unknown, fresh: unknown) => {
      return this.guest(id)
        .page()
        .find(String(text), forward === true, fresh === true);
    });
    ipc.listen('portal:chosen', (id: unknown, tab: unknown, context: number, field: number, value: unknown) => {
      const place = this.guest(id).page(tab).context(context);
      if (!place) return;
      // Null reports a click on the field rather than a choice. Numbers stay numbers, and other
      // values become text.
      const told =
        value === null
          ? tellPage(place, 'noticeClicked', field)
          : tellPage(place, 'chosen', field, typeof value === 'number' ? value : String(value));
      told.catch(() => {}); // the page has gone meanwhile
    });
    ipc.handle('portal:copyImage', async (id: unknown, address: unknown) => {
      await clipboard.write({ 'image/png': await this.guest(id).page().reader.image(String(address)) });
    });
    ipc.handle('portal:capture', async (id: unknown, size: unknown) => {
      const page = this.guests.get(id as number)?.page();
      return page ? page.reader.shot({ longest: Number(size) || undefined }) : null;
    });
    ipc.handle('portal:forget', (id: unknown, profile: unknown) => {
      const name = storageName(id, profile === true);
      // Cards on this storage close before it is erased, also those on its server variants: for
      // `NAME` that includes `NAME@SERVER`.
      for (const guest of [...this.guests.values()]) if (isPartOf(guest.place.storage, name)) guest.close();
      return this.storages.forgetAll(name);
    });
    ipc.handle('portal:moveCookies', (node: unknown, profile: unknown) => {
      // The cookies are copied, server variants included; the card's own storage keeps what it
      // had.
      return this.storages.copyAll(storageName(node, false), storageName(profile, true));
    });
    ipc.listen('portal:permissionAnswer', (id: unknown, allowed: unknown) => this.answer(id, allowed === true));
    ipc.listen('portal:remember', (id: unknown, origin: unknown, kind: unknown, allowed: unknown) => {
      const storage = this.guests.get(id as number)?.place.storage;
      if (!storage || typeof origin !== 'string' || !isPermission(kind)) return;
      // Unlike the answer to a question, which goes through `setPassing`, this choice is recorded
      // with `set`.
      this.permissions.set(storage, { origin, kind, allowed: allowed === true });
    });
    ipc.handle('portal:showDownload', (path: unknown) => opener.showInFolder(String(path)));
    ipc.listen('portal:dialogAnswer', (id: unknown, text: unknown) => {
      // Text that was left empty is still an answer; anything that is not text counts as
      // dismissed.
      this.answer(id, typeof text === 'string' ? text : null);
    });
    ipc.listen('portal:notify', (notice: unknown) => this.notify(fieldsOf(notice)));
    ipc.handle('portal:waTestHost', () => this.needs.messengerHost);
    this.openForAgents(ipc);
  }

  private openForAgents(ipc: Pick<IpcGuard, 'handle'>): void {
    /** The page stays awake until it has answered. */
    const use = <T>(id: unknown, tab: unknown, work: (page: GuestPage) => Promise<T>): Promise<PortalAnswer<T>> => {
      // The page is woken at once and then at every half of `linger`, so a long task does not
      // outlast its waking time. With 10000 ms it is woken each 5000 ms, until the work ends or
      // fails.
      const page = this.guest(id).page(tab);
      page.wake();
      const again = setInterval(() => page.wake(), this.needs.linger / 2);
      return answered(work(page)).finally(() => clearInterval(again));
    };
    ipc.handle('portal:agentScript', (id: unknown, tab: unknown, code: unknown, world: unknown) =>
      use(id, tab, ({ reader }) => reader.run(String(code), world === 'own')),
    );
    ipc.handle('portal:shot', (id: unknown, tab: unknown, shot: unknown) =>
      use(id, tab, ({ reader }) => reader.shot({ full: fieldsOf(shot).full === true })),
    );
    ipc.handle('portal:tabs', (id: unknown) => this.guest(id).tabs());
    ipc.handle('portal:cookies', (id: unknown, url: unknown) =>
      answered(this.guest(id).page().reader.cookies(String(url))),
    );
    ipc.handle('portal:network', (id: unknown, tab: unknown, limit: unknown) =>
      answered(Promise.resolve(this.guest(id).page(tab).network.requests.slice(-Number(limit)))),
    );
    ipc.handle('portal:console', (id: unknown, limit: unknown) =>
      answered(Promise.resolve(this.guest(id).console.slice(-Number(limit)))),
    );
  }

  /**
   * The fields come from outside and are checked or turned into text here. A notice is dropped
   * when its card is no longer open or its node or workspace is not text.
   */
  private notify({ node, workspace, title, body, id, card, guest }: Record<string, unknown>): void {
    const place = this.guests.get(guest as number)?.place;
    if (!place || typeof node !== 'string' || typeof workspace !== 'string') return;
    const name = String(card ?? 'Portal').slice(0, 80);
    const said = String(title ?? '').slice(0, 200);
    // The card's name goes in the text only when the title is taken: title `Ana`, card `Chat` and
    // body `Hi` show `Ana` over `Chat · Hi`. Without a title, `Chat` moves up and the text is
    // `Hi`.
    const text = [said && name, String(body ?? '')].filter(Boolean).join(' · ').slice(0, 500);
    void this.needs.notifier.show({ title: said || name, body: text, node, workspace, page: String(id ?? '') });
  }
}

/**
 * Turns a failure into a value, so the caller gets the message as `err`. This covers the promise
 * alone: a closed card makes `guest` throw before it gets here, and that rejects the request
 * itself.
 */
async function answered<T>(work: Promise<T>): Promise<PortalAnswer<T>> {
  try {
    return { ok: await work };
  } catch (error) {
    return { err: error instanceof Error ? error.message : String(error) };
  }
}
