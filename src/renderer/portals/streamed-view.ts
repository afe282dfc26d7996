// A page that another browser shows: its pictures come here, or its own window lies over this element, and what the person
// does goes there.
import { Disposers, type Disposer } from '../../shared/disposers.ts';
import type {
  PortalAnswer,
  PortalGo,
  PortalInput,
  PortalPlace,
  PortalSigned,
  PortalView,
} from '../../shared/portal-bridge.ts';
import { report } from '../../shared/report.ts';
import { Signal } from '../../shared/signal.ts';
import type { Point } from '../../shared/workspace.ts';
import { native } from '../base/native.ts';
import { h, listen } from '../ui/element.ts';
import type { GuestLook, GuestPlace, GuestView } from './guest-view.ts';
import { leftPages, type OpenPage } from './left-pages.ts';
import { PageKeyboard } from './page-keyboard.ts';
import { pagePlaces } from './page-places.ts';
import { PageMouse } from './page-mouse.ts';
import { PictureStream } from './picture-stream.ts';

/** Pixels of the picture for each of the page. Between these steps the browser scales the picture. */
const SCALES = [0.25, 0.5, 0.75, 1, 1.25, 1.5, 2];

/**
 * The page opens on first need: go(), script() and picture() wait for open(), which shares one
 * start() among all callers. An id of 0 means there is no page, before opening, after the page has
 * gone and after dispose(), and most calls check it before they reach the main process. A view
 * made for a place where a page was left takes that page over and opens no new one.
 */
export class StreamedView implements GuestView {
  readonly el = h('div', 'pt-page');
  id = 0;
  readonly state: GuestView['state'] = new Signal();
  readonly sign: GuestView['sign'] = new Signal();
  readonly asked: GuestView['asked'] = new Signal();
  readonly dialog: GuestView['dialog'] = new Signal();
  readonly moot: GuestView['moot'] = new Signal();
  readonly download: GuestView['download'] = new Signal();
  readonly gone: GuestView['gone'] = new Signal();
  latest: GuestView['latest'] = null;
  private readonly place: GuestPlace;
  private readonly pictures = new PictureStream();
  private readonly mouse: PageMouse;
  private readonly keyboard: PageKeyboard;
  private readonly owned = new Disposers();
  /**
   * Holds the running or finished opening, so that callers arriving together get one page. It is
   * null before the first attempt, after a failed one and once the page is gone, and then the next
   * open() starts again.
   */
  private opening: Promise<void> | null = null;
  private shown: GuestLook = { size: { w: 800, h: 600 }, phone: false, shown: false };
  /**
   * The last view sent, as JSON. look() compares against it to skip repeats, and show() empties it
   * so that a page just taken on gets its view in any case.
   */
  private told = '';
  private disposed = false;
  /** Null: the page has no window that could lie here. */
  private at: PortalPlace | null = null;
  /** Pixels of the screen for each of the page, where the card last rested. */
  private scale = 1;
  private isLaid = false;
  private unwatch: Disposer | null = null;

  constructor(place: GuestPlace) {
    this.place = place;
    const send = (input: PortalInput) => void this.give(input, false).catch(() => {}); // the page has gone meanwhile
    this.keyboard = new PageKeyboard(send, (command) => void this.edit(command).catch(report));
    this.mouse = new PageMouse(
      this.el,
      () => this.shown.size,
      send,
      () => this.focus(),
    );
    this.el.append(this.pictures.el, this.keyboard.el);
    this.owned.add(() => this.mouse.dispose());
    for (const type of ['focus', 'blur'] as const) {
      const tell = () => this.id && native().portalKeyboard(this.id, type === 'focus');
      this.owned.add(listen(this.keyboard.el, type, tell));
    }
    // The listeners are set before a left page is taken over, so that nothing it tells after
    // portalAskAgain is missed.
    this.hear();
    const page = leftPages.take(place);
    if (!page) return;
    this.latest = page.state;
    // The page already runs, so the opening counts as done; otherwise the next go() would open a
    // second one.
    this.opening = Promise.resolve();
    this.show(page);
    native().portalAskAgain(page.guest);
  }

  async go(to: PortalGo): Promise<void> {
    await this.open();
    await native().portalGo(this.id, to);
  }

  /**
   * Before there is a page this only stores the look, which start() reads when it opens one. Later
   * it is also called by the place watcher, so it must stay cheap when nothing has changed: an
   * equal view is not sent again.
   */
  look(look: GuestLook): void {
    this.shown = look;
    if (!this.id) return;
    // This comes before view(), so that the watch matches what is about to be told.
    if (this.isLaid) this.follow(look.shown);
    const view = this.view();
    const told = JSON.stringify(view);
    if (told !== this.told) native().portalView(this.id, view);
    this.told = told;
    if (view.shown) this.pictures.run();
  }

  get drawn(): number {
    return this.pictures.drawn;
  }

  get pointer(): Point {
    return this.mouse.at;
  }

  focus(): void {
    this.keyboard.focus();
  }

  press(event: PointerEvent): void {
    this.mouse.press(event);
  }

  /**
   * Without a page the search answers at once with no matches and does not open one.
   */
  find(text: string, forward: boolean, fresh: boolean) {
    return this.id ? native().portalFind(this.id, text, forward, fresh) : Promise.resolve({ index: 0, count: 0 });
  }

  async edit(command: 'copy' | 'cut' | 'paste' | 'selectAll'): Promise<void> {
    if (this.id) await native().portalEdit(this.id, command);
  }

  async copyImage(address: string): Promise<void> {
    await native().portalCopyImage(this.id, address);
  }

  choose({ tab, context }: PortalSigned, id: number, value: number | string | null): void {
    native().portalChosen(this.id, tab, context, id, value);
  }

  tab(tab: number, close = false): void {
    native().portalTab(this.id, tab, close);
  }

  async script(code: string): Promise<unknown> {
    await this.open();
    return given(await native().portalAgentScript(this.id, null, code, 'page'));
  }

  input(input: PortalInput): Promise<void> {
    return this.give(input, true);
  }

  async picture(): Promise<string> {
    await this.open();
    return given(await native().portalShot(this.id, null, {}));
  }

  async tabs() {
    return this.id ? native().portalTabs(this.id) : [];
  }

  async cookies(url: string) {
    return given(await native().portalSiteCookies(this.id, url));
  }

  async requests(limit: number) {
    return given(await native().portalNetwork(this.id, null, limit));
  }

  async console(limit: number) {
    return given(await native().portalConsole(this.id, limit));
  }

  /**
   * If an opening is still under way there is no id to close yet; the flag set here makes start()
   * close the page when it arrives.
   */
  dispose(): void {
    this.disposed = true;
    this.owned.dispose();
    this.unwatch?.();
    this.pictures.stop();
    if (this.id) native().portalClose(this.id);
    this.id = 0;
    this.el.remove();
  }

  /**
   * Gives the page to leftPages for a later view of the same place, and does not close it. The
   * page is first told that it is not shown. Then id becomes 0, because dispose() would otherwise
   * close the page just left. A page that has not told a state yet is not kept: it is closed with
   * the view.
   */
  leave(): void {
    const { id: guest, isLaid: laid, latest: state, pictures, place } = this;
    if (guest && state) {
      this.look({ ...this.shown, shown: false });
      leftPages.leave(place, { guest, laid, pictures: pictures.address, state });
      this.id = 0;
    }
    this.dispose();
  }

  /**
   * Without a page the input is dropped. An error in the answer is thrown: input() passes it to
   * its caller, while the person's own mouse and keyboard ignore it.
   */
  private async give(input: PortalInput, byAgent: boolean): Promise<void> {
    if (this.id) given(await native().portalInput(this.id, null, input, byAgent));
  }

  private open(): Promise<void> {
    this.opening ??= this.start().catch((error: unknown) => {
      // A rejected promise kept here would fail each later call too.
      this.opening = null; // the next attempt starts anew
      throw error;
    });
    return this.opening;
  }

  private async start(): Promise<void> {
    const { node, profile, target } = this.place;
    // At this point it is not yet known whether the page is laid over the element, so a new view
    // sends the scale of a picture and no place.
    const view = this.view();
    const { guest, laid, pictures } = await native().portalOpen({
      node,
      profile,
      target,
      view,
      ratio: devicePixelRatio,
    });
    // The view was disposed while the page was opening, and nobody else knows this guest, so it is
    // closed here.
    if (this.disposed) return native().portalClose(guest);
    this.show({ guest, laid, pictures });
    // The look may have changed during the wait. As show() has emptied what was told, the current
    // view is sent in any case, and the watch begins if the page is laid and shown.
    this.look(this.shown);
  }

  private show({ guest, laid, pictures }: OpenPage): void {
    this.id = guest;
    this.isLaid = laid;
    this.pictures.address = pictures;
    this.told = '';
  }

  /** Only what is seen is watched. */
  private follow(shown: boolean): void {
    // Nothing to do when the watch already stands as wanted. The watcher calls look(), which comes
    // back here, so without this test each change of place would start a new watch.
    if (shown === (this.unwatch !== null)) return;
    this.unwatch?.();
    this.unwatch = null;
    if (!shown) return;
    this.unwatch = pagePlaces.watch(this.el, (place) => {
      this.at = place;
      this.look(this.shown);
    });
  }

  private view(): PortalView {
    const { size, phone, shown } = this.shown;
    const box = this.el.getBoundingClientRect();
    // Pixels of the screen for each of the page: the drawn width over the laid-out width, times
    // the device's ratio. An element 800 wide drawn at 400 on a screen of ratio 2 gives 400 / 800
    // * 2 = 1. An element without width divides by 1 and not by 0.
    const wanted = (box.width / (this.el.offsetWidth || 1)) * devicePixelRatio;
    const dark = document.documentElement.dataset.theme === 'dark';
    if (!this.isLaid) {
      // The smallest step that is enough, with 0.02 of tolerance: 0.51 still takes 0.5, while 0.6
      // takes 0.75. Beyond the last step, 2 is used and the picture is stretched.
      const scale = SCALES.find((step) => step >= wanted - 0.02) ?? SCALES.at(-1)!;
      return { size, scale, phone, dark, shown, place: null };
    }
    // While the card moves or zooms the scale of its last rest is kept, and only the place
    // follows.
    if (this.at?.rests) this.scale = wanted;
    return { size, scale: this.scale, phone, dark, shown, place: this.at };
  }

  /** The main process tells all portals; each takes what is about its own page. */
  private hear(): void {
    const { owned } = this;
    const bridge = native();
    // Passes a message on when its guest is this view's page. The test against 0 keeps a view
    // without a page from taking a message whose guest is 0.
    const own = <T extends { guest: number }>(signal: Signal<T>) => {
      return (about: T) => about.guest === this.id && this.id !== 0 && signal.emit(about);
    };
    owned.add(bridge.onPortalState(own(this.state)));
    owned.add(bridge.onPortalSign(own(this.sign)));
    owned.add(bridge.onPortalPermission(own(this.asked)));
    owned.add(bridge.onPortalDialog(own(this.dialog)));
    // Unlike the others this is not compared with the page's id: each view emits it, and who
    // listens has to know the id.
    owned.add(bridge.onPortalMoot(({ id }) => this.moot.emit(id)));
    owned.add(bridge.onPortalDownload(own(this.download)));
    owned.add(
      bridge.onPortalGone(({ guest }) => {
        if (guest !== this.id) return;
        // With both reset, the next open() starts a new page, and dispose() does not try to close
        // the one that has gone.
        this.id = 0;
        this.opening = null;
        this.gone.emit();
      }),
    );
    // Kept because leave() hands the last state on with the page, and without one it does not
    // leave the page at all.
    this.state.on((state) => (this.latest = state));
    this.sign.on((sign) => {
      if (sign.kind !== 'cursor') return;
      this.el.style.cursor = sign.cursor;
      this.el.title = String(sign.tip);
    });
  }
}

/**
 * Turns the bridge's answer into a value or a thrown error, so that callers here need only the one
 * way to fail.
 */
function given<T>(answer: PortalAnswer<T>): T {
  if ('err' in answer) throw new Error(answer.err);
  return answer.ok;
}
