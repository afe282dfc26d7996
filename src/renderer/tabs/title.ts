// The band across the top of tabs mode: the tabs, the rest of them behind a number, the "+", and the workspace's corner.

import { t } from '../base/i18n.ts';
import { fontsLoaded } from '../cards/text-width.ts';
import { h, listen } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';
import { drawUnpressed } from '../ui/press.ts';
import { tip } from '../ui/tip.ts';
import { TIPS } from '../ui/tips.ts';
import type { ChipHandlers, TabLook } from './chip.ts';
import { WorkspaceCorner } from './corner.ts';
import type { TabsHost } from './host.ts';
import { TabStrip } from './strip.ts';
import { acceptTabs } from './tab-data.ts';

export const TITLE_HEIGHT = 54;
/** Beside the panes and the title. */
export const PANE_MARGIN = 12;
/** The gaps between strip, "+", spacer and corner, and the spacer's least width. */
const GAPS = 36;

export interface TitleHandlers extends ChipHandlers {
  toggleAdd(): void;
  toggleList(): void;
  /** A tab was dropped on the strip. */
  dropped(card: string): void;
  /** All tabs fit again. */
  allFit(): void;
}

export class TabsTitle {
  readonly el = h('div', 'tabs-title');
  readonly strip: TabStrip;
  readonly add = h('button', 'tabs-round round glass');
  readonly corner: WorkspaceCorner;
  private readonly host: TabsHost;
  private readonly handlers: TitleHandlers;
  /** The width of what never gives way, the "+" and the corner, in a window of this width. */
  private fixed = 0;
  private fixedIn = 0;
  private frame = 0;

  constructor(host: TabsHost, handlers: TitleHandlers) {
    this.host = host;
    this.handlers = handlers;
    const { add, el } = this;
    this.strip = new TabStrip(handlers, handlers.toggleList);
    this.corner = new WorkspaceCorner(host, 'tabs-corner');
    add.type = 'button';
    add.innerHTML = markup(icon('plus', 17, { stroke: 1.8 }));
    tip(add, TIPS.newTab(), t('Nova aba: terminal, agente, nota, portal…'));
    onClick(add, handlers.toggleAdd);
    const lead = h('div', 'tabs-lead');
    lead.append(this.strip.el, this.strip.more, add);
    el.append(lead, h('i', 'tabs-spacer'), this.corner.el);
    acceptTabs(this.strip.el, handlers.dropped);
    listen(el, 'mousedown', (event) => {
      const button = (event.target as Element).closest('button');
      if (button && !button.closest('.tab-chip')) event.preventDefault(); // the pane keeps the keyboard
    });
    fontsLoaded.on(() => {
      this.fixed = 0;
      this.strip.remeasure();
      this.fitSoon();
    });
  }

  private get left(): number {
    const { host } = this;
    const beside = host.sidebarHidden() ? host.floatingRight() + PANE_MARGIN : 0;
    return host.leftInset() + Math.max(PANE_MARGIN, beside);
  }

  draw(tabs: readonly TabLook[]): void {
    const left = `${this.left}px`;
    if (this.el.style.left !== left) this.el.style.left = left;
    drawUnpressed(this.strip.el, () => {
      this.strip.draw(tabs);
      this.fitSoon();
    });
  }

  /** In the next frame, before it is painted: several drawings are fitted once. */
  private fitSoon(): void {
    cancelAnimationFrame(this.frame);
    this.frame = requestAnimationFrame(() => {
      const { add, corner, host, strip } = this;
      const { w } = host.canvas.areas.size;
      if (w !== this.fixedIn) this.fixed = 0; // in a narrow window the corner has no words
      this.fixedIn = w;
      this.fixed ||= corner.el.offsetWidth + add.offsetWidth;
      if (this.fixed === 0) return; // the canvas shows
      strip.fit(w - this.left - PANE_MARGIN - this.fixed - GAPS);
      if (strip.leftOut.length === 0) this.handlers.allFit();
    });
  }
}
