/*
 * Fills the free area with a notice and a button for a new terminal, built at the first show and
 * kept for later ones.
 */
import { t } from '../base/i18n.ts';
import { withKeys } from '../base/shortcuts.ts';
import { drawn, h, placeAt } from '../ui/element.ts';
import { button } from '../ui/forms.ts';
import { kestrunMark } from '../ui/icons.ts';
import type { TabsHost } from './host.ts';
import { TITLE_HEIGHT } from './title.ts';

/** What a group without tabs shows. */
export class EmptyTabs {
  readonly el = h('div', 'tabs-empty');
  private readonly host: TabsHost;

  constructor(host: TabsHost) {
    this.host = host;
    this.el.hidden = true;
  }

  /**
   * Hiding returns before the canvas is read. Showing measures anew each time, so a changed size
   * or inset takes effect only with another `show(true)`.
   */
  show(on: boolean): void {
    this.el.hidden = !on;
    if (!on) return;
    if (!this.el.firstChild) this.el.append(this.notice());
    const { w, h: height } = this.host.canvas.areas.size;
    const x = this.host.leftInset();
    // With a width of 1000 and an inset of 240 the notice is 760 wide; an inset beyond the width
    // still leaves 1.
    placeAt(this.el, { x, y: TITLE_HEIGHT, w: Math.max(1, w - x), h: Math.max(1, height - TITLE_HEIGHT) });
  }

  private notice(): HTMLElement {
    const el = h('div', 'tabs-empty-notice');
    const text = withKeys(t('Abra um terminal ou um agente com ⌘T, ou crie uma nota, um portal ou um Draw pelo +.'));
    el.append(
      drawn('tabs-empty-mark', kestrunMark(44)),
      h('strong', 'notice-title', t('Nenhuma aba')),
      h('p', '', text),
      button(t('Novo terminal…'), 'secondary', () => this.host.newTab('terminal', null)),
    );
    return el;
  }
}
