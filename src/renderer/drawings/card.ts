// A whiteboard on the canvas. Its page loads when the card comes near the view, and draws; this card stores what is drawn.

import type { DrawLook, DrawMessage, DroppedPicture } from '../../shared/drawings.ts';
import { report } from '../../shared/report.ts';
import type { DrawInfo, Node } from '../../shared/workspace.ts';
import { fullText } from '../base/engine-text.ts';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { CardView } from '../cards/card.ts';
import { drawn, h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { DRAW_FOOT_CLEAN, DRAW_FOOT_SKETCH } from '../ui/icons/draw-icons.ts';
import { tip } from '../ui/tip.ts';
import { DrawFrame, lookName } from './draw-frame.ts';
import type { DrawHost } from './host.ts';
import { OpenDrawing } from './open-drawing.ts';

/** More pixels than these cost more than they show. */
const SHARPEST = 3;
/**
 * The longest that dispose() waits for the page to hand over its last stroke.
 */
const LEAVING_MS = 1500;

/**
 * Joins the page (frameView) with the stored drawing (drawing). The page's "ready" message starts
 * load(), and from then on the card counts as loaded, sharpens the page and shows the count.
 * Messages from the page arrive in heard(), while changes of the node arrive in updated().
 */
export class DrawCard extends CardView {
  /** Each resolves when the drawing of a card that has gone is stored. */
  static readonly leaving = new Set<Promise<void>>();
  readonly drawing: OpenDrawing;
  readonly frameView: DrawFrame;
  readonly stats = { cameras: 0, escapes: 0 };
  private readonly foot = h('div', 'card-foot draw-foot');
  private readonly waiting = h('p', 'draw-waiting', t('Carregando…'));
  private readonly lookButton = h('button', 'draw-look');
  private readonly size = h('span', 'draw-count');
  private readonly host: DrawHost;
  private shownLook: DrawLook;
  /**
   * What the footer last showed. A built key is never empty, so the first showFoot() draws.
   */
  private footKey = '';
  /**
   * The scale last sent to the page; 0 means none, as sharpen() sends at least 1.
   */
  private scale = 0;

  constructor(node: Node, workspace: string, host: DrawHost) {
    super(node, true);
    this.host = host;
    this.shownLook = this.spec.look;
    this.frameView = new DrawFrame({ mode: 'card', theme: host.theme(), look: this.shownLook });
    this.drawing = new OpenDrawing(host, { workspace, node: node.id }, this.frameView);
    // The handlers are set before the frame joins the content: an iframe loads once it is in the
    // document, so "ready" cannot come too early.
    this.frameView.onMessage = (message) => this.heard(message);
    this.frameView.onTouch = () => host.touched(this.id);
    this.frameView.onZoom = (...wheel) => host.zoom(this.id, ...wheel);
    this.drawing.onRefused = (why) => host.toast(why, 'error');
    this.drawing.onFull = () => host.toast(fullText(), 'error');
    this.lookButton.type = 'button';
    onClick(this.lookButton, () => this.setLook(this.spec.look === 'clean' ? 'sketch' : 'clean'));
    this.foot.append(this.lookButton, this.size);
    this.content.append(this.waiting, this.frameView.el, this.foot);
    this.showFoot();
  }

  get spec(): DrawInfo {
    return this.node.draw ?? { look: 'sketch' };
  }

  get footerText(): string {
    return this.foot.textContent;
  }

  get ready(): boolean {
    return this.frameView.isReady;
  }

  get loaded(): boolean {
    return this.drawing.loaded;
  }

  get knownRev(): number {
    return this.drawing.rev;
  }

  get count(): number {
    return this.drawing.count;
  }

  /** Pictures that were dropped on the card. */
  add(pictures: readonly DroppedPicture[]): void {
    this.frameView.call('add', { pictures });
  }

  showTheme(): void {
    this.frameView.call('theme', this.host.theme());
  }

  wheelChanged(): void {
    this.frameView.call('wheel', this.host.wheelZooms());
  }

  /**
   * A loaded drawing catches up by itself. If the page is ready but its load did not succeed, the
   * load is tried again. A page that is not ready needs nothing here, because its "ready" message
   * will start the load.
   */
  engineChanged(): void {
    if (this.loaded) this.drawing.engineChanged();
    else if (this.ready) void this.load().catch(report);
  }

  override ownsPointer(target: Element): boolean {
    return this.lookButton.contains(target);
  }

  override focusContent(): void {
    this.frameView.el.focus({ preventScroll: true });
  }

  override updated(): void {
    const { look } = this.spec;
    // setLook() sends an intent and leaves the page alone; the page hears of the new look here,
    // once the node carries it.
    if (look !== this.shownLook) this.frameView.call('look', look);
    this.shownLook = look;
    this.showFoot();
  }

  override settled(): void {
    this.sharpen();
  }

  override didResize(): void {
    this.sharpen();
  }

  /** The page stays, unseen, until it has handed over the last stroke: the card may come back. */
  override dispose(): void {
    // The element stays in the document for a while, so it gives up its id to a card that may come
    // back under the same one.
    delete this.el.dataset.id;
    this.el.classList.add('leaving');
    const late = new Promise((resolve) => setTimeout(resolve, LEAVING_MS));
    // Goes on at the handover or after 1500 ms, whichever comes first. The frame must outlive the
    // handover, since the page holds the last stroke; flush() then stores what was handed over.
    const left = Promise.race([this.drawing.handedOver(), late]).then(() => {
      this.drawing.close();
      this.frameView.dispose();
      super.dispose();
      return this.drawing.flush();
    });
    // Registered at once, so that DrawHub.flushAll() can wait for a card that has left its board.
    // The entry goes away after a failure too.
    DrawCard.leaving.add(left);
    void left.catch(report).finally(() => DrawCard.leaving.delete(left));
  }

  private heard(message: DrawMessage): void {
    if (message.type === 'camera') this.stats.cameras++;
    // The drawing gets each message first, and true means that it has dealt with it. A save may
    // change the number of elements, hence the footer.
    if (this.drawing.message(message)) {
      if (message.type === 'save') this.showFoot();
      return;
    }
    switch (message.type) {
      case 'ready':
        void this.load().catch(report);
        break;
      case 'escape':
        this.stats.escapes++;
        this.host.released(this.id);
        break;
      case 'link':
        void native().openExternal(message.url).catch(report);
        break;
      case 'look':
        this.setLook(message.look);
    }
  }

  private setLook(look: DrawLook): void {
    this.host.intent({ kind: 'setDrawLook', node: this.id, look });
  }

  private async load(): Promise<void> {
    // When the drawing does not load, the card keeps its waiting text, and engineChanged() can try
    // again.
    if (!(await this.drawing.load(this.shownLook))) return;
    this.showTheme();
    this.wheelChanged();
    // Forgets the last scale, so that sharpen() sends one even if the number is the same as
    // before.
    this.scale = 0;
    this.sharpen();
    this.showFoot();
    this.frameView.el.classList.add('loaded');
    this.waiting.remove();
  }

  /** The page paints as many pixels as the window shows of it. */
  private sharpen(): void {
    if (!this.loaded) return;
    // Kept between 1 and 3. With a pixel ratio of 2, a frame shown at 0.25 gives 0.5 and is raised
    // to 1; one shown at 2 gives 4 and is cut to 3.
    const scale = Math.min(SHARPEST, Math.max(1, this.frameView.scale * devicePixelRatio));
    // Compared with the last scale sent, not the last one measured, so small steps add up until
    // one is sent. From 1.5, a move to 1.53 sends nothing and 1.56 does.
    if (Math.abs(scale - this.scale) < 0.05) return;
    this.scale = scale;
    this.frameView.call('scale', scale);
  }

  private showFoot(): void {
    const { look } = this.spec;
    const { count, loaded } = this;
    const elements = count === 1 ? t('1 elemento') : t('%lld elementos', count);
    // Before loading the key ends in "false", so the footer is drawn again once the count is
    // known, even if the count is 0.
    const key = `${look} ${loaded && elements}`;
    if (key === this.footKey) return;
    this.footKey = key;
    this.lookButton.replaceChildren(
      drawn('ico', look === 'clean' ? DRAW_FOOT_CLEAN : DRAW_FOOT_SKETCH),
      h('span', 'cut', lookName(look)),
    );
    tip(this.lookButton, { title: t('Traço') }, `${t('Traço')}: ${lookName(look)}`);
    this.size.textContent = loaded && count > 0 ? elements : '';
  }
}
