/*
 * Shows one web page as a card on the canvas, with its bar, start page, failure message, notices,
 * downloads and find bar around the view that draws it. Commands go through go, begin and load to
 * the view. What the view reports comes back through take, which compares it with the last state,
 * updates url, failure and stats, and calls show to bring the elements in line with those fields.
 * The card's record is written through the host; updated then tells a new wish from an echo of the
 * page's own address. look passes on size and visibility, and wakes a page that has not started.
 */
import type { HostKey } from '../../shared/machine-records.ts';
import { stepOf, type PortalSigned, type PortalState } from '../../shared/portal-bridge.ts';
import { PHONE_SIZE, savedDevice } from '../../shared/portal-device.ts';
import { EngineError } from '../../shared/protocol.ts';
import { report } from '../../shared/report.ts';
import { say, type Said } from '../../shared/said.ts';
import { LOCAL, type Target } from '../../shared/target.ts';
import { isLoopback, isWebAddress, short } from '../../shared/web-address.ts';
import type { Node, Size } from '../../shared/workspace.ts';
import { saidText } from '../base/engine-text.ts';
import { t } from '../base/i18n.ts';
import { keepLast } from '../base/keep-last.ts';
import { CardView } from '../cards/card.ts';
import { claim, h, listen } from '../ui/element.ts';
import { FindBar, isFindKey } from '../ui/find-bar.ts';
import { button } from '../ui/forms.ts';
import { PortalDownloads } from './downloads.ts';
import { whyFailed, type Failure } from './failure.ts';
import { FootChoices } from './foot-choices.ts';
import type { GuestView } from './guest-view.ts';
import type { PortalFields, PortalHost } from './host.ts';
import { leftPages } from './left-pages.ts';
import { MissingPage } from './missing-page.ts';
import { PortalNotices } from './notices.ts';
import { PageMemory } from './page-memory.ts';
import { pageList, pageMenu, pagePicker } from './page-menus.ts';
import { PortalBar } from './portal-bar.ts';
import { SendingRows } from './sending-jobs.ts';
import { StartPage } from './shortcuts.ts';
import { StreamedView } from './streamed-view.ts';

/**
 * Bounds stats.navigations, which would otherwise grow with each finished load for as long as the
 * card lives.
 */
const NAVIGATIONS = 50;
/**
 * When this runs out, ready() answers without an error, unless a failure is known by then.
 */
const READY_MS = 20_000;
const MOST_REQUESTS = 200;
/** What the person uses without selecting the card first. */
const OWN =
  '.pt-bar, .pt-tabs, .pt-start, .pt-notices, .pt-downloads, .card-find, .card-foot button, .pt-message button';

/** A page of the web on the canvas. */
export class PortalCard extends CardView {
  readonly bar: PortalBar;
  readonly downloads = new PortalDownloads();
  /**
   * Field initialisers run before the body of the constructor, when host and view are not set yet.
   * They are read inside arrow functions, so only once something is called; that also finds the
   * present view after a replacement.
   */
  readonly sending = new SendingRows((id) => void this.host.request('whatsapp.cancel', { id }).catch(report));
  readonly notices = new PortalNotices({
    hasKeyboard: () => this.hasKeyboard,
    leave: () => this.view.focus(),
  });
  /**
   * begin counts starts; take counts a load when loading falls from true to false, and a failure
   * when its text differs from the last state's. A plain reload, back or forward can add a load
   * without adding a start.
   */
  readonly stats = { loads: 0, starts: 0, failures: 0, navigations: [] as string[] };
  /** Requests of agents that run now. */
  agentDepth = 0;
  /** Why the page is not there. */
  failure: Said | null = null;
  /**
   * replaceView puts another one here, so code that awaits has to hold on to the view it began
   * with, as load and whyFailed do.
   */
  view: GuestView;
  readonly workspace: string;
  private readonly host: PortalHost;
  private readonly stage = h('div', 'pt-stage');
  private readonly start: StartPage;
  private readonly message = h('div', 'pt-message');
  private readonly find: FindBar;
  private readonly foot: FootChoices;
  /**
   * The last state that the view reported, null before the first one and after the view has gone
   * or been replaced. take needs the old one to notice what has changed.
   */
  private page: PortalState | null = null;
  /** Whose page the view shows; another place needs another one. */
  private placeKey = '';
  /**
   * Where the card is or is going: begin sets it before the page answers, and take follows the
   * page from there. While it is null the start page shows.
   */
  private url: string | null;
  /** The record's address, which follows the page a little later. */
  private recorded: string | null;
  private readonly memory: PageMemory;
  private readonly missing = new MissingPage({
    ask: (error) => this.whyFailed(error),
    isShown: () => this.host.isShown(this.id),
    say: (why) => this.fail(why),
    load: () => this.startOn(this.url!),
  });
  /**
   * By the number of the notice. The host gets that number as a string, and noticeClicked needs
   * the whole sign again to answer the view.
   */
  private readonly noticed = new Map<number, PortalSigned>();
  /**
   * Keeps wake from loading twice: look calls it at every change of size. updated and replaceView
   * set it back to false when another address or view is wanted.
   */
  private started = false;
  private press: PointerEvent | null = null;
  private readonly unwatch: () => void;

  constructor(node: Node, workspace: string, host: PortalHost) {
    super(node, true);
    this.workspace = workspace;
    this.host = host;
    // Both begin alike, so an update that leaves the address alone is not taken for a wish.
    this.url = this.recorded = node.browser?.url ?? null;
    this.memory = new PageMemory(host, (fields) => host.set(this.id, fields));
    this.shield!.classList.add('pt-shield');
    this.content.classList.add('pt');
    this.bar = new PortalBar({
      go: (to) => void this.go(to).catch(report),
      device: (device) => this.setDevice(device),
      tab: (tab, close) => this.view.tab(tab, close),
      leave: () => this.focusPage(),
    });
    this.start = new StartPage((url) => void this.go({ url }).catch(report));
    this.find = new FindBar(
      {
        find: (text, forward, fresh) =>
          void this.view.find(text, forward, fresh).then((found) => this.find.say(found), report),
        closed: () => {
          void this.view.find('', true, true).catch(report);
          this.focusPage();
        },
      },
      t('Buscar na página'),
      'portal-find',
    );
    this.foot = new FootChoices(host, () => this.spec, {
      // The page's present address goes along, because the record's may lag behind. When the
      // record comes back, updated sees another place, replaces the view and loads this.url there,
      // so the person stays on the same page.
      target: (target) => host.set(this.id, { url: this.url, device: this.spec.device, target }),
      profile: (profile) => void this.changeProfile(profile).catch(report),
    });
    // Comes after the other parts, since newView wires them to the view and puts its element into
    // the stage.
    this.view = this.newView();
    this.downloads.el.append(this.sending.el);
    this.stage.append(this.start.el, this.message, this.notices.el, this.downloads.el, this.find.el);
    this.content.append(this.bar.el, this.bar.tabs, this.stage, this.foot.el);
    listen(this.content, 'keydown', (event) => {
      if (!isFindKey(event) || event.defaultPrevented) return;
      event.preventDefault();
      event.stopPropagation();
      this.showFind();
    });
    // Lets focusPage give the message the keyboard by script, without making it a stop of the Tab
    // key.
    this.message.tabIndex = -1;
    listen(this.message, 'keydown', (event) => this.missedKey(event));
    // The press that selects the card is meant for the page too, which hears of it as soon as it has the mouse.
    listen(this.stage, 'wheel', (event) => this.scrollDevice(event), { capture: true, passive: false });
    // Captured, so that the two side buttons are claimed before the press gets to the elements
    // inside the stage.
    listen(this.stage, 'pointerdown', (event) => this.sideButton(event), true);
    const resized = new ResizeObserver(() => this.look());
    resized.observe(this.stage);
    // Captured on the window, so that press is set before handlers further in run; focusContent
    // has to take it during the same event. The timeout then clears it, so that a later focus does
    // not send an old press to the page.
    const unlisten = listen(
      window,
      'pointerdown',
      (event) => {
        if (event.target !== this.shield || event.button !== 0) return;
        this.press = event;
        setTimeout(() => (this.press = null));
      },
      true,
    );
    // The window outlives the card and would keep it alive through this listener, so dispose has
    // to call this.
    this.unwatch = () => {
      resized.disconnect();
      unlisten();
    };
    // A view can have a state as soon as it is made. The page then counts as started, and the next
    // look does not load it again.
    this.started = this.view.latest !== null;
    if (this.view.latest) this.take(this.view.latest);
    this.show();
  }

  /**
   * A node without a browser record reads as a local card with no address, device or profile. The
   * object is new at each call, so compare its fields and not the object.
   */
  get spec(): { target: Target; url: string | null; device: string | null; profile: string | null } {
    const { target = LOCAL, url = null, device = null, profile = null } = this.node.browser ?? {};
    return { target, url, device, profile };
  }

  /** Of the page, in its own pixels. */
  get pageSize(): Size {
    // Layout sizes, which a CSS transform around the card does not change; getBoundingClientRect
    // would give the zoomed ones.
    const { offsetWidth: w, offsetHeight: height } = this.view.el;
    return { w, h: height };
  }

  get guestId(): number {
    return this.view.id;
  }

  get address(): string {
    return this.url ?? '';
  }

  /** Also while it is found out why the page did not come. */
  get busy(): boolean {
    // Loading comes first, even over an old failure. A page that reports a failure while
    // this.failure is still null is having its reason looked up, which counts as busy. Without any
    // state, having started is enough.
    const page = this.page?.page;
    if (page?.loading) return true;
    return this.failure === null && (page ? page.failure !== null : this.started);
  }

  get messageText(): string {
    return this.message.hidden ? '' : (this.message.querySelector('p')?.textContent ?? '');
  }

  state() {
    const { back = false, forward = false, title = '' } = this.page?.page ?? {};
    const { busy, url } = this;
    const { device, target } = this.spec;
    const failure = this.failure && saidText(this.failure);
    return { url, back, forward, title, busy, device, target, failure, whatsapp: this.node.browser?.whatsapp === true };
  }

  async go(to: Parameters<GuestView['go']>[0]): Promise<void> {
    if (this.agentDepth === 0) this.host.touched(this.id); // an agent's page leaves the person where they are
    this.missing.end();
    // A page that failed, or a view with no id yet, has nothing to reload, so its address is
    // opened from the start. Read this before begin, which clears failure.
    const again = to === 'reload' && (this.failure || !this.view.id);
    const next = again && this.url ? { url: this.url } : to;
    // back, forward and a plain reload skip begin: url and the message stay until take hears from
    // the page.
    if (typeof next === 'object') this.begin(next.url);
    if (again) await this.host.reach(this.spec.target);
    await this.load(next);
  }

  /** The person sees the card or not, and its page in this size. */
  look(): void {
    const shown = this.host.isShown(this.id);
    const { clientWidth: w, clientHeight: height } = this.stage;
    // A stage without layout measures zero. Stopping here keeps the page at its last size instead
    // of shrinking it to nothing.
    if (w === 0 || height === 0) return;
    const device = savedDevice(this.spec.device);
    const size: Size = device.kind === 'phone' ? PHONE_SIZE : device.kind === 'custom' ? device.size : { w, h: height };
    this.stage.classList.toggle('pt-device', device.kind !== 'desktop');
    const { style } = this.view.el;
    if (style.width !== `${size.w}px`) style.width = `${size.w}px`;
    if (style.height !== `${size.h}px`) style.height = `${size.h}px`;
    this.view.look({ size, phone: device.kind === 'phone', shown });
    // A page that has not started is not loaded from here while its card is out of sight; the next
    // look that finds it shown wakes it.
    if (!shown) return;
    this.missing.seen();
    void this.wake();
  }

  /** Loads the card's page unless it is there. Answers when it may be asked. */
  async wake(): Promise<void> {
    if (this.started || !this.url || this.id.startsWith('~')) return; // the engine has not named the card yet
    this.missing.end();
    await this.startOn(this.url);
  }

  /** For agents: the page is there and has loaded, or has failed to. */
  async ready(): Promise<void> {
    // look gives the page its size and may wake it already; the wake after it is for a card that
    // is not shown. If look was first, that wake returns at once, which is why the end of loading
    // is polled below.
    this.look();
    await this.wake();
    for (const end = performance.now() + READY_MS; this.busy && performance.now() < end;) {
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
    if (this.failure) throw new EngineError('failed', this.failure);
  }

  noticeClicked(id: number): void {
    const from = this.noticed.get(id);
    if (from) this.view.choose(from, id, null);
  }

  /** More cards are selected: the canvas has the mouse. */
  setAlone(alone: boolean): void {
    this.el.classList.toggle('pt-shared', !alone);
  }

  setDevice(device: string | null): void {
    this.set({ url: this.url, device });
  }

  set(fields: PortalFields): void {
    this.host.set(this.id, fields);
  }

  override ownsPointer(target: Element): boolean {
    return target.closest(OWN) !== null;
  }

  override focusContent(): void {
    const { press } = this;
    // Taken out before use, so that one press reaches the page once at most. With a failure
    // showing it is not passed on, and the message gets the keyboard instead.
    this.press = null;
    if (press && !this.failure) {
      this.view.press(press);
      this.host.forwarded();
    } else if (this.url) this.focusPage();
    else this.bar.address.focus();
  }

  /** An address, until there is one. */
  override goOnTyping(text: string): void {
    if (!this.url) this.bar.address.value = text;
  }

  override copyChosen(): boolean {
    return this.edit('copy');
  }

  override pasteHere(): boolean {
    return this.edit('paste');
  }

  override showFind(): void {
    if (this.url) this.find.show();
  }

  override didResize(): void {
    this.look();
  }

  override settled(): void {
    this.look();
  }

  override mounted(): void {
    this.look();
  }

  /** Whoever comes back finds the page as they left it: logged in, and with what they had written. */
  override get staysBehind(): boolean {
    return this.view.id !== 0;
  }

  override wentBehind(): void {
    this.look();
  }

  override updated(): void {
    const { url } = this.spec;
    // A wish has to differ from the last record, from where the page is, and from what memory
    // knows. If the page goes from /a to /b and the record follows, /b equals this.url and nothing
    // loads. memory.knows is asked for the case that the page is at /c already when /b comes back.
    const isWish = url !== this.recorded && url !== this.url && !this.memory.knows(url);
    this.recorded = url;
    // Before look, which wakes the new view. The same holds for a wish below: a shown card loads
    // it right away, a hidden one when it is next seen.
    if (this.placeKey !== this.placeOf()) this.replaceView();
    if (isWish) {
      this.url = url;
      this.started = false;
    }
    this.show();
    this.look();
  }

  override dispose(): void {
    this.unwatch();
    this.memory.dispose();
    this.missing.end();
    if (leftPages.isMoving(this.id, this.workspace)) this.view.leave();
    else this.view.dispose();
    super.dispose();
  }

  /** A device that is larger than the card is scrolled to its edge first, and then its page. */
  private scrollDevice(event: WheelEvent): void {
    const { clientHeight, scrollHeight, scrollTop } = this.stage;
    // What is left to scroll in the wheel's direction. With 400 px visible of 844 and scrollTop at
    // 300, 144 are left downwards, so the stage scrolls and claims the event. At 444 none are left
    // and the event goes on to the page. Less than 1 counts as none because scrollTop can be
    // fractional.
    const room = event.deltaY > 0 ? scrollHeight - clientHeight - scrollTop : scrollTop;
    if (room < 1 || event.deltaY === 0 || !this.stage.classList.contains('pt-device')) return;
    claim(event);
    this.stage.scrollTop += event.deltaY;
  }

  /** Those of a mouse, as in any browser. */
  private sideButton(event: PointerEvent): void {
    // Any other button finds no entry, and its press goes on untouched.
    const to = ({ 3: 'back', 4: 'forward' } as const)[event.button];
    if (!to) return;
    claim(event);
    void this.go(to).catch(report);
  }

  /** Whatever a page opens takes the keyboard, so it opens only where the person's keys are the page's already. */
  private get hasKeyboard(): boolean {
    return this.view.el.contains(document.activeElement);
  }

  /** While there is no page, its keys stay here: on the canvas the Delete of somebody who writes would be about the card. */
  private focusPage(): void {
    if (this.failure) this.message.focus({ preventScroll: true });
    else this.view.focus();
  }

  private missedKey(event: KeyboardEvent): void {
    const { code, ctrlKey, key, target } = event;
    // Keys on the message's buttons have another target and keep working. Tab stays free to reach
    // those buttons, and Ctrl+C to copy the text.
    if (target !== this.message || key === 'Tab' || (ctrlKey && code === 'KeyC')) return;
    claim(event);
    // The repeats of a held key are claimed as well but start nothing, so holding it down does not
    // ask for the page again and again.
    const step = event.repeat ? undefined : stepOf(event);
    if (step === 'back' || step === 'forward') void this.go(step).catch(report);
    else if (step) void this.retry().catch(report);
  }

  /** The page's own command, if it has the keyboard. */
  private edit(command: 'copy' | 'paste'): boolean {
    if (!this.hasKeyboard) return false;
    // Not awaited: true says that the command was handed to the page, and a failure is only
    // reported.
    this.view.edit(command).catch(report);
    return true;
  }

  private placeOf(): string {
    const { profile, target } = this.spec;
    // As text, since spec builds new objects and targets have to be compared by content.
    return JSON.stringify([profile, target]);
  }

  private newView(): GuestView {
    // Remembers what this view was made for; updated replaces the view once the record says
    // otherwise.
    this.placeKey = this.placeOf();
    const view = new StreamedView({ node: this.id, ...this.spec });
    view.state.on((state) => this.take(state));
    view.asked.on((asked) => this.notices.permission(asked));
    view.dialog.on((dialog) => this.notices.dialog(dialog));
    view.moot.on((id) => this.notices.withdraw(id));
    view.download.on((download) => this.downloads.show(download));
    view.gone.on(() => {
      // started stays true, so look does not bring a stopped page back by itself. It takes a go,
      // such as the one behind the message's button, which starts afresh because failure is set.
      this.page = null;
      this.notices.clear();
      this.fail(say('A página parou de funcionar.'));
    });
    view.sign.on((sign) => {
      // Notices pass whoever has the keyboard. Menus, lists and pickers open only while the page
      // has it, since they would take it from elsewhere.
      if (sign.kind === 'notice') return this.notify(sign);
      if (!this.hasKeyboard || sign.kind === 'cursor') return;
      const { back = false, forward = false } = this.page?.page ?? {};
      const corner = view.el.getBoundingClientRect();
      // Turns the page's pixels into those of the window. A page 1000 px wide that is drawn 500
      // wide gives 0.5, so a menu at dx 40 opens 20 px from its origin. A hidden view has an
      // offsetWidth of 0, hence the 1.
      const zoom = corner.width / (view.el.offsetWidth || 1);
      const from = sign.fromCorner ? corner : view.pointer;
      const at = { x: from.x + sign.dx * zoom, y: from.y + sign.dy * zoom };
      const around = { view, at, zoom, back, forward };
      if (sign.kind === 'menu') pageMenu(sign, around);
      else if (sign.kind === 'choices') pageList(sign, around);
      else pagePicker(sign, around);
    });
    listen(view.el, 'focusin', () => this.notices.takeKeyboard());
    // First in the stage also when it replaces another view, so that the overlays keep following
    // it in the document.
    this.stage.prepend(view.el);
    return view;
  }

  private notify(sign: Extract<PortalSigned, { kind: 'notice' }>): void {
    const { id, title, body } = sign;
    this.noticed.set(id, sign);
    this.host.notify(this, { title, body, id: String(id) });
  }

  /** Other cookies, or another machine: the page starts anew. */
  private replaceView(): void {
    // url is kept, so the new view opens the same address. Nothing is shown or loaded here:
    // updated goes on to show and look.
    this.view.dispose();
    this.page = null;
    this.notices.clear();
    this.failure = null;
    this.started = false;
    this.view = this.newView();
  }

  private startOn(url: string): Promise<void> {
    this.begin(url);
    return this.load({ url });
  }

  private begin(url: string): void {
    // Has to be set before look below, which calls wake: with false, wake would begin the same
    // page again from within this call.
    this.started = true;
    this.failure = null;
    this.url = url;
    this.stats.starts++;
    this.show();
    this.look();
  }

  private async load(to: Parameters<GuestView['go']>[0]): Promise<void> {
    // An error of view.go ends here as a message in the card, so wake can be left unawaited.
    const { view } = this;
    try {
      await view.go(to);
    } catch (error) {
      if (view !== this.view) return; // another machine or profile was chosen meanwhile
      report(error);
      this.fail(say('O Kestrun não conseguiu abrir a página.'));
    }
  }

  /** Of the server that the page needs. */
  private get waitingKey(): HostKey | undefined {
    const { spec, url } = this;
    const isThere = url && isWebAddress(url) && isLoopback(new URL(url).hostname);
    return isThere ? this.host.waitingKey(spec.target) : undefined;
  }

  private async retry(): Promise<void> {
    const key = this.waitingKey;
    // If the person does not accept the key, the page is not asked for again and the message
    // stays.
    if (!key || (await this.host.trustKey(key))) await this.go('reload');
  }

  private async changeProfile(profile: string | null): Promise<void> {
    // Cookies go first: writing the profile changes the place, and the view made for it may load
    // at once. If the move fails, the record keeps the old profile.
    await this.foot.moveCookies(this.id, this.spec.profile, profile);
    this.host.set(this.id, { profile });
  }

  private take(state: PortalState): void {
    const { loading, url, failure } = state.page;
    // This and failed compare with the previous state, so both have to be worked out before
    // this.page is overwritten. States that repeat the same failure do not look up its reason
    // again; after a state without one, the same error counts anew.
    const finished = this.page?.page.loading === true && !loading;
    if (finished) {
      this.stats.loads++;
      keepLast(this.stats.navigations, url, NAVIGATIONS);
    }
    const failed = failure !== null && failure !== this.page?.page.failure;
    this.page = state;
    // An address of another kind leaves url alone, so that a retry still knows where to go.
    if (isWebAddress(url)) this.url = url;
    if (failure === null) {
      this.failure = null;
      this.missing.end(finished);
    }
    if (failed) {
      this.stats.failures++;
      this.missing.follow(failure).catch(report);
    }
    this.show();
    // Passed as a function, so that memory gets the news of the moment when it asks.
    this.memory.keepSoon(() => this.news());
  }

  private async whyFailed(error: string): Promise<Failure> {
    // Held from before the waiting, during which the card may move on to another address or view.
    const { url, view } = this;
    const failure = await whyFailed(this.host, this.spec.target, url ?? '', error);
    if (failure.comes === undefined) return failure;
    const requests = await view.requests(MOST_REQUESTS).catch(() => []); // the page has gone meanwhile
    const asked = requests.findLast((request) => request.url === url?.split('#')[0]);
    return asked?.method === 'GET' ? failure : { why: failure.why }; // what the person has sent would not be sent again
  }

  private fail(why: Said): void {
    this.failure = why;
    this.show();
  }

  /** What the card's record lacks. It has the page's title until the person names the card. */
  private news(): (PortalFields & { url: string }) | null {
    const { url, page, spec } = this;
    // Without any state, failure defaults to an empty string and not to null, so that a page that
    // never came is titled like a failed one: with the node's title, or else the short address.
    const { failure = '', loading = true, title: own = '' } = page?.page ?? {};
    const address = url ? short(url) : ''; // for a page without a title, or that never came
    const title = failure === null ? own || (loading ? '' : address) : this.node.title || address;
    const named = this.node.browser?.named === true;
    // Nothing to write without an address, or when the address is the record's and the title is
    // empty, unchanged or overruled by the person's own name for the card.
    if (!url || (url === spec.url && (named || !title || title === this.node.title))) return null;
    return { url, device: spec.device, ...(title && { title }) };
  }

  private show(): void {
    const { bar, failure, message, page, url } = this;
    // Read before anything is hidden, because an element that gets hidden loses the focus.
    const hadKeyboard = this.hasKeyboard || message.contains(document.activeElement);
    const isOther = message.hidden !== (failure === null);
    bar.show(page?.page ?? null, url ?? '', page?.tabs ?? [], savedDevice(this.spec.device));
    const isEmpty = !url;
    const why = failure ? saidText(failure) : '';
    // Filled the first time it is needed, so a card that begins with an address does not build it.
    if (isEmpty && !this.start.el.firstChild) this.start.show();
    this.start.el.hidden = !isEmpty;
    this.view.el.hidden = isEmpty || failure !== null;
    message.hidden = failure === null;
    // Rebuilt only for another text: show runs at every state, and new buttons would take the
    // focus from the one in use.
    if (failure && this.messageText !== why) {
      const retry = () => void this.retry().catch(report);
      const label = this.waitingKey ? t('Conferir a chave…') : t('Tentar de novo');
      message.replaceChildren(h('p', '', why), button(label, 'secondary small', retry, 'again'));
      // ERR_CERT_DATE_INVALID, for one, gets the extra button; ERR_CERT_REVOKED does not.
      const isStranger = /ERR_CERT_(?!REVOKED)/.test(page?.page.failure ?? '');
      const anyway = () => void this.go('anyway').catch(report);
      if (isStranger) message.append(button(t('Abrir mesmo assim'), 'ghost small', anyway, 'anyway'));
    }
    // Only when page and message have changed places, so that an ordinary state does not move the
    // focus.
    if (hadKeyboard && isOther) this.focusPage();
    this.el.classList.toggle('pt-loading', this.busy);
    this.body.style.setProperty('--pt-top', `${bar.tabs.hidden ? 37 : 66}px`);
    const agents = this.agentDepth > 0 ? t('Um agente usa esta página') : '';
    this.foot.show(agents || (this.busy ? t('Carregando…') : ''));
  }

  setAgents(by: 1 | -1): void {
    // A count, since several agents may overlap. Each 1 needs its -1: while the sum is above zero,
    // go does not tell the host that the person touched the card.
    this.agentDepth += by;
    this.show();
  }
}
