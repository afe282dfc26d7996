// The bar of the selected cards. It draws what it is told and reports clicks; what applies is decided outside.
import { t } from '../base/i18n.ts';
import { button, separator } from '../ui/bar-button.ts';
import { h, leavesKeyboard, listen } from '../ui/element.ts';
import { icon, moreIcon } from '../ui/icons.ts';
import type { ActionBarState, ActionBarHost } from './host.ts';
import { oneCardButtons } from './one-card.ts';
import { severalCardsButtons } from './several-cards.ts';

/**
 * Keeps one bar element in the parent and refills it from each state that differs in content from
 * the last. The card buttons come from `oneCardButtons` or `severalCardsButtons`, which get the
 * host to report to; this class adds the closing delete and reconnect buttons itself. An empty
 * selection hides the bar and clears it.
 */
export class ActionBar {
  readonly el = h('div', 'bar actionbar glass');
  private readonly host: ActionBarHost;
  private key = '';

  constructor(parent: HTMLElement, host: ActionBarHost) {
    this.host = host;
    this.el.id = 'actionbar';
    this.el.hidden = true;
    parent.append(this.el);
    listen(this.el, 'pointerdown', (event) => event.stopPropagation());
    leavesKeyboard(this.el);
    listen(this.el, 'wheel', (event) => event.stopPropagation(), { passive: true });
  }

  update(state: ActionBarState): void {
    const key = JSON.stringify(state);
    // An equal state leaves the present buttons in place, along with any keyboard focus on them.
    if (key === this.key) return;
    this.key = key;
    const [id] = state.ids;
    this.el.hidden = id === undefined;
    if (id === undefined) return this.el.replaceChildren();
    // A named group takes the second builder even when it holds just one card.
    const buttons = state.ids.length === 1 && !state.group ? oneCardButtons : severalCardsButtons;
    this.el.replaceChildren(...buttons(id, state, this.host), ...this.end(state));
  }

  private end({ ids, reconnect }: ActionBarState): HTMLElement[] {
    const remove = button({
      action: 'delete',
      icon: icon('trash', 17, { stroke: 1.6 }),
      title: `${t('Excluir')} (Delete)`,
      tip: 'delete',
      run: () => this.host.remove(),
    });
    if (!reconnect) return [separator(), remove];
    const again = button({
      action: 'reconnect',
      icon: moreIcon('reload', 17, { stroke: 1.7 }),
      title: t('Reconectar'),
      tip: 'reconnect',
      run: () => this.host.reconnect(ids),
    });
    return [separator(), again, separator(), remove];
  }
}
