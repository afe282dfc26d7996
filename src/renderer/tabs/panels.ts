// The two panels under the title's buttons: what can be opened in a new tab, and the tabs that did not fit.

import { agentTraits, offeredAgents } from '../../shared/coding-agents.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { leader } from '../base/shortcuts.ts';
import { newTabs } from '../cards/kinds.ts';
import { AnchoredPanel, panelMenuRow } from '../ui/anchored-panel.ts';
import { drawn, h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { filterField } from '../ui/panel.ts';
import { type TabLook, titleOf } from './chip.ts';
import type { NewTabKind } from './host.ts';
import { statusMark } from './status-mark.ts';

/**
 * Panel widths in px; toggle() needs them to place a panel before it reads any layout of the panel
 * itself.
 */
const ADD_WIDTH = 270;
const LIST_WIDTH = 320;
/** More tabs than these get a filter. */
const MOST_WITHOUT_FILTER = 12;
/**
 * Least distance in px that toggle() keeps from the window's left edge, and from the right edge
 * for a left-aligned panel.
 */
const EDGE = 8;

interface NewTabRow {
  readonly icon: string;
  readonly title: string;
  readonly kind: NewTabKind;
  readonly shortcut?: string;
}

/**
 * Runs each time the add panel is built, so features switched on or off since then show at the
 * next opening.
 */
function newTabRows(): (NewTabRow | 'separator')[] {
  const agents = offeredAgents(has('moreAgents')).map((kind) => {
    const { icon, label } = agentTraits(kind);
    return { icon, title: label, kind };
  });
  // A card whose feature is off becomes an empty array, which flatMap drops. The shortcut is
  // spread in only when there is a key, so the property is absent rather than undefined.
  const cards = newTabs().flatMap(({ make, icon, title, feature, key }): NewTabRow[] =>
    feature && !has(feature) ? [] : [{ icon, title: title(), kind: make, ...(key && { shortcut: leader(key) }) }],
  );
  const programs = [{ icon: 'terminal', title: t('Shell'), kind: 'shell' as const }, ...agents];
  return [...programs, 'separator', ...cards];
}

/**
 * Both panels share one holder. Each toggle method notes which panel it asks for and passes a
 * function that builds the rows, so the content is made afresh from the current tabs and features.
 */
export class TabsPanels {
  private readonly holder: AnchoredPanel;
  /**
   * Which panel the holder was last asked for: true for the list of tabs.
   */
  private listShown = false;

  constructor(giveBack: () => void) {
    this.holder = new AnchoredPanel(giveBack);
  }

  close(): void {
    this.holder.close();
  }

  /** There are no tabs left for it. */
  closeList(): void {
    // The add panel uses the same holder and must stay open when the list loses its tabs.
    if (this.listShown) this.close();
  }

  toggleAdd(button: HTMLElement, create: (kind: NewTabKind) => void): void {
    this.listShown = false;
    this.toggle(button, ADD_WIDTH, 'left', () =>
      newTabRows().map((row) => {
        if (row === 'separator') return h('div', 'kest-menu-sep');
        const { icon, title, kind, shortcut } = row;
        const options = { name: kind, ...(shortcut && { shortcut }) };
        return panelMenuRow(
          icon,
          title,
          this.choose(() => create(kind)),
          options,
        );
      }),
    );
  }

  /** `tabs` are those that the strip leaves out. */
  toggleList(button: HTMLElement, tabs: readonly TabLook[], activate: (card: string) => void): void {
    this.listShown = true;
    this.toggle(button, LIST_WIDTH, 'right', () => {
      const list = h('div', 'tabs-list');
      // Rows are made once and the filter only swaps which of them are attached, so their click
      // handlers last. Names are lowercased here, once for all searches.
      const rows = tabs.map((tab) => {
        const el = listRow(tab);
        onClick(
          el,
          this.choose(() => activate(tab.card)),
        );
        return { el, name: titleOf(tab.node).toLocaleLowerCase() };
      });
      list.append(...rows.map(({ el }) => el));
      if (rows.length <= MOST_WITHOUT_FILTER) return [list];
      const filter = filterField(t('Filtrar abas'), (text) => {
        // Blank text becomes an empty string, which every name includes, so clearing the field
        // brings all the rows back in order.
        const wanted = text.trim().toLocaleLowerCase();
        const found = rows.filter(({ name }) => name.includes(wanted)).map(({ el }) => el);
        list.replaceChildren(...(found.length > 0 ? found : [h('div', 'empty', t('Nenhuma aba com esse nome'))]));
      });
      // The field is still detached while the content is being built, and a detached element
      // cannot take focus; hence the wait for a frame.
      requestAnimationFrame(() => filter.input.focus());
      return [filter.el, list];
    });
  }

  /**
   * Closes the panel before the action runs, so any focus the action sets comes after the closing.
   */
  private choose(run: () => void): () => void {
    return () => {
      this.close();
      run();
    };
  }

  private toggle(
    button: HTMLElement,
    width: number,
    align: 'left' | 'right',
    content: () => readonly HTMLElement[],
  ): void {
    const make = () => {
      const el = h('div', 'tabs-panel panel');
      el.style.width = `${width}px`;
      el.append(...content());
      return el;
    };
    this.holder.toggle(button, make, (el) => {
      const anchor = (button.closest('.tabs-capsule') ?? button).getBoundingClientRect();
      // Left: with the anchor at 1000 in a window of 1200 and a width of 270, min(996, 922) gives
      // 922. Right: an anchor ending at 300 with a width of 320 gives -16, which the next line
      // raises to 8.
      const wanted = align === 'left' ? Math.min(anchor.left - 4, innerWidth - width - EDGE) : anchor.right - width + 4;
      el.style.left = `${Math.max(EDGE, wanted)}px`;
      el.style.top = `${anchor.bottom + 6}px`;
    });
  }
}

function listRow({ icon, node, open, status }: TabLook): HTMLButtonElement {
  const el = h('button', open ? 'tabs-list-row panel-row active' : 'tabs-list-row panel-row');
  el.type = 'button';
  el.append(drawn('ico', icon), h('span', 'grow cut', titleOf(node)));
  const mark = statusMark(status);
  if (mark) el.append(mark);
  return el;
}
