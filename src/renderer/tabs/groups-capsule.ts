/*
 * Draws a button with the name of the group in view and the summed signals of the other groups,
 * and opens a panel that lists them all. `update` reads the provider and redraws the button only
 * when what it shows has changed. The panel's rows are built from the provider on opening; a click
 * on one selects its group, and a tab dropped there goes to the provider with that group.
 */
import { t } from '../base/i18n.ts';
import { signalMarks } from '../cards/group-signals.ts';
import { AnchoredPanel } from '../ui/anchored-panel.ts';
import { drawn, h, listen } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import { tip } from '../ui/tip.ts';
import { groupIcon, groupMarks, type GroupsProvider, type TabsGroupRow } from './groups.ts';
import { acceptTabs, carriesTab } from './tab-data.ts';

type CapsuleHost = Pick<GroupsProvider, 'rows' | 'shown' | 'select' | 'drop'>;

const EDGE = 8;

/** While the sidebar is hidden: the group whose tabs show, what goes on in the others, and the way to them. */
export class TabsGroupCapsule {
  readonly el = h('button', 'tabs-group-capsule glass');
  private readonly host: CapsuleHost;
  private readonly panel: AnchoredPanel;
  /**
   * What the button was last drawn from. It survives hiding, because the children stay in the
   * element too.
   */
  private drawnKey = '';

  /** `giveBack` gives the keyboard to what the person works in. */
  constructor(host: CapsuleHost, giveBack: () => void) {
    this.host = host;
    this.panel = new AnchoredPanel(giveBack);
    const { el } = this;
    el.type = 'button';
    el.dataset.test = 'tabs-group-capsule';
    el.ariaHasPopup = 'dialog';
    el.hidden = true;
    onClick(el, () => this.open());
    // a tab can be dropped on a group of the list: the press on the tab has closed it
    listen(el, 'dragenter', (event) => carriesTab(event) && !this.panel.shown && this.open());
  }

  update(): void {
    const rows = this.host.rows();
    const shown = this.host.shown();
    // `shown()` is undefined while no workspace shows as tabs. That equals neither an id nor the
    // null of the cards without a group, so no row is found, the button hides and the panel
    // closes.
    const current = rows.find(({ group }) => group === shown);
    this.el.hidden = !current;
    if (!current) return this.close();
    const others = rows.filter((row) => row !== current);
    // The group in view is left out, since its tabs are on screen. Two others with 1 and 2 asking
    // give 3; one working group is enough for `working`.
    const signals = {
      asking: others.reduce((sum, row) => sum + row.asking, 0),
      done: others.reduce((sum, row) => sum + row.done, 0),
      working: others.some((row) => row.working),
    };
    // Holds just what the button draws, so a change in card counts alone causes no redraw.
    const key = JSON.stringify([current.name, signals]);
    if (key === this.drawnKey) return;
    this.drawnKey = key;
    this.el.replaceChildren(
      drawn('group-glyph', groupIcon(15)),
      h('span', 'cut', current.name),
      ...signalMarks(signals),
      drawn('group-chevron', icon('chevronDown', 10, { stroke: 2.2 })),
    );
    const help = t('Grupos deste workspace: as abas de um por vez (⌃⌘1–9)').replace('⌃⌘1–9', 'Alt 1–9');
    tip(this.el, { title: help }, current.name);
  }

  /** Opens the list of groups, or closes it. */
  open(): void {
    this.panel.toggle(
      this.el,
      () => this.list(),
      (panel, { left, bottom }) => {
        // Four pixels left of the button, but at least `EDGE` from the window's side: a left of 40
        // gives 36, a left of 5 gives 8.
        panel.style.left = `${Math.max(EDGE, left - 4)}px`;
        panel.style.top = `${bottom + 6}px`;
      },
    );
  }

  close(): void {
    this.panel.close();
  }

  private list(): HTMLElement {
    const el = h('div', 'button-panel tabs-groups panel');
    el.role = 'dialog';
    el.ariaLabel = t('Grupos');
    const rows = h('div', 'tabs-groups-rows');
    rows.append(...this.host.rows().map((row) => this.row(row)));
    el.append(h('div', 'tabs-groups-title', t('Grupos')), rows);
    return el;
  }

  private row(row: TabsGroupRow): HTMLElement {
    const { group, name } = row;
    const el = h('button', 'panel-row');
    el.type = 'button';
    el.dataset.test = `tabs-groups:${group ?? 'none'}`;
    el.classList.toggle('selected', group === this.host.shown());
    el.append(drawn('ico', groupIcon(15)), h('span', 'grow cut', name), ...groupMarks(row));
    onClick(el, () => {
      // The list goes first, so it is already closed when the provider changes the group.
      this.close();
      this.host.select(group);
    });
    acceptTabs(el, (card) => {
      this.close();
      this.host.drop(card, group);
    });
    return el;
  }
}
