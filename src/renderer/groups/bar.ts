// The groups of the workspace, in a capsule at the foot of the canvas. It follows the view on every camera frame, so its
// places come from measured texts and never from the page's layout.
import type { Disposer } from '../../shared/disposers.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { askingText, CHECK, doneText, signalMarks, type GroupSignals } from '../cards/group-signals.ts';
import { textWidth as measured } from '../cards/text-width.ts';
import { barFit, groupsOffset, type BarGroup } from '../geometry/group-summaries.ts';
import { onEscape, onPressOutside } from '../ui/dismiss.ts';
import { claim, drawn, h, leavesKeyboard, listen } from '../ui/element.ts';
import { icon } from '../ui/icons.ts';
import { drawUnpressed } from '../ui/press.ts';
import { isReordering, reorderable } from '../ui/reorder.ts';
import { tip } from '../ui/tip.ts';
import { TIPS } from '../ui/tips.ts';

/** What the bar tells of a group beside its name. */
export interface GroupState extends GroupSignals {
  /**
   * Null when no card is pinned; the tooltip then leaves that part out.
   */
  pinnedTitle: string | null;
}

/** Where the bar may lie, in window pixels. */
export interface BarSpace {
  left: number;
  width: number;
  /** Kept free at both lower corners of the canvas. */
  leftCorner: number;
  right: number;
}

export type MenuPlace = { x: number; y: number } | DOMRect;

/**
 * menu and reorder may be missing: the bar then leaves the context menu to the browser and lets no
 * group be dragged.
 */
export interface GroupBarHost {
  click(group: string): void;
  doubleClick(group: string): void;
  menu?(group: string, at: MenuPlace): void;
  reorder?(group: string, before: string | null): void;
}

interface Item extends GroupState {
  group: BarGroup;
  /** Its place on the bar, from 1; hidden groups count. Alt and the number go to it. */
  number: number;
}

const DIVIDER = 4;
/**
 * Room for the symbol at the start of the bar, given up when the window is too narrow.
 */
const LEAD = 38;
const INNER = 12;
const GAP = 6;
const SPINNER = 11;
const CHEVRON = 10;
const LONGEST_NAME = 160;
const REORDER_REACH = 60;

/**
 * Rounded up with a pixel to spare, so 40.2 becomes 42 and a label of this width is not cut by a
 * fraction.
 */
export const textWidth = (text: string, size = 13, weight = 500): number =>
  Math.ceil(measured(text, `${weight} ${size}px`)) + 1;

/** The room of a count; one that counts finished cards begins with a check mark. */
export function badgeWidth(count: number, check: boolean): number {
  // A single finished card shows the check mark alone, so its number takes no room. From two on,
  // the number follows with 2 pixels between.
  const number = check && count === 1 ? 0 : textWidth(String(count), 11, 600) + (check ? 2 : 0);
  return Math.max(18, (check ? CHECK : 0) + number + 10);
}

export const cardsText = (count: number): string => (count === 1 ? t('1 cartão') : t('%lld cartões', count));

/**
 * Each mark brings its own gap, and a count of zero takes no room.
 */
function signalsWidth({ working, done, asking }: GroupSignals): number {
  return (
    (working ? GAP + SPINNER : 0) +
    (done ? GAP + badgeWidth(done, true) : 0) +
    (asking ? GAP + badgeWidth(asking, false) : 0)
  );
}

const nameWidth = (name: string) => Math.min(LONGEST_NAME, textWidth(name));
const itemWidth = (item: Item) => INNER + nameWidth(item.group.name) + signalsWidth(item) + INNER;

/**
 * The hidden groups as one: counts are added up, and one working group is enough to show the
 * spinner.
 */
function together(items: readonly Item[]): GroupSignals {
  return {
    asking: items.reduce((sum, item) => sum + item.asking, 0),
    done: items.reduce((sum, item) => sum + item.done, 0),
    working: items.some((item) => item.working),
  };
}

const moreTitle = (count: number) => t('Outros · %lld', count);
const moreWidth = (hidden: readonly Item[]) =>
  INNER + textWidth(moreTitle(hidden.length)) + signalsWidth(together(hidden)) + GAP + CHEVRON + INNER;

function help({ group, number, asking, done, working, pinnedTitle }: Item): string {
  const parts = [
    cardsText(group.members.length),
    asking && askingText(asking),
    done && doneText(done),
    working && t('trabalhando'),
    pinnedTitle !== null && t('fixado: %@', pinnedTitle),
  ];
  // Just the digits 1 to 9 have a shortcut: the ninth group shows " (Alt+9)", the tenth nothing.
  const key = number <= 9 ? ` (Alt+${number})` : '';
  return t('%@: %@%@. Dois cliques: modo padrão.', group.name, parts.filter(Boolean).join(', '), key);
}

/**
 * update runs often, so it splits the work. Each call measures the groups, decides how many fit
 * and places the bar; the buttons are drawn again only when something they show has changed.
 * Groups from index fit on go behind a "more" button, whose panel lists them. Widths are computed
 * from texts and then set on the buttons, so the sums in update and the drawn bar agree.
 */
export class GroupBar {
  readonly el = h('div', 'groupbar');
  private readonly capsule = h('div', 'gb-capsule glass');
  private readonly panel = h('div', 'gb-panel panel group-more');
  private readonly host: GroupBarHost;
  private items: readonly Item[] = [];
  private fit = 0;
  private inView: string | null = null;
  private moreShown = false;
  private readonly untilClosed: Disposer[] = [];
  /**
   * What the last accepted drawing showed, as one string to compare with.
   */
  private key = '';

  constructor(parent: HTMLElement, host: GroupBarHost) {
    this.host = host;
    this.el.id = 'groupbar';
    this.el.hidden = true;
    this.panel.hidden = true;
    this.el.append(this.panel, this.capsule);
    parent.append(this.el);
    leavesKeyboard(this.el);
    for (const type of ['pointerdown', 'wheel'] as const) {
      // Keeps presses and wheel turns on the bar from reaching listeners further up. Passive,
      // because the default action is never prevented.
      listen(this.el, type, (event) => event.stopPropagation(), { passive: true });
    }
  }

  get shownIds(): string[] {
    return this.shown.map((item) => item.group.id);
  }

  get hiddenIds(): string[] {
    return this.hidden.map((item) => item.group.id);
  }

  get isMoreOpen(): boolean {
    return this.moreShown;
  }

  groupAt(number: number): string | null {
    // Numbers start at 1 and count hidden groups too; 0 or a number past the end gives null.
    return this.items[number - 1]?.group.id ?? null;
  }

  closeMore(): void {
    this.setMore(false);
  }

  update(
    groups: readonly BarGroup[],
    signalsOf: (group: BarGroup) => GroupState,
    inView: string | null,
    space: BarSpace,
  ): void {
    this.items = groups.map((group, index) => ({ group, number: index + 1, ...signalsOf(group) }));
    this.inView = inView;
    const available = space.width - space.leftCorner - space.right;
    const widths = this.items.map(itemWidth);
    // The room of the "more" button depends on which groups it stands for, so it is passed as a
    // function of how many are shown.
    this.fit = barFit(
      widths,
      available - LEAD - DIVIDER,
      DIVIDER,
      (count) => DIVIDER + moreWidth(this.items.slice(count)),
    );
    const { hidden } = this;
    // Groups of 80 and 100 pixels make 38 + 84 + 104 = 226.
    const items = widths.slice(0, this.fit).reduce((sum, width) => sum + width + DIVIDER, LEAD);
    const whole = items + (hidden.length > 0 ? DIVIDER + moreWidth(hidden) : 0);
    const bare = whole > available; // without its symbol it may still fit into a narrow window
    // With 400 pixels available, a bar of 420 goes bare and takes 382.
    const width = bare ? whole - LEAD : whole;
    const shift = groupsOffset(space.width, space.left, width, space.leftCorner, space.right);
    // Centred in the space, then shifted: from 200 with a width of 1000, a bar of 400 and no shift
    // starts at 500.
    const left = Math.round(space.left + (space.width - width) / 2 + shift);

    this.el.hidden = this.items.length === 0;
    this.el.classList.toggle('bare', bare);
    this.el.style.left = `${left}px`;
    this.el.style.width = `${Math.ceil(width)}px`;
    // Must come before the key is built, which contains the state of the panel. Without hidden
    // groups there would be no button left to close it.
    if (hidden.length === 0) this.closeMore();
    const state = this.items.map(({ group, asking, done, working, pinnedTitle }) => [
      group.id,
      group.name,
      group.members.length,
      asking,
      done,
      working,
      pinnedTitle,
    ]);
    // Anything new that render or the panel shows must go in here, or its changes will not be
    // drawn. The position is left out: it is already set above, so a mere camera move ends at the
    // next line.
    const key = JSON.stringify([state, this.fit, inView, this.moreShown]);
    if (key === this.key) return;
    this.key = key;
    // The drawing waits while the capsule is pressed; replacing a button between press and release
    // would lose its click. An empty bar is hidden, so its old buttons may stay.
    if (this.items.length > 0) drawUnpressed(this.capsule, () => this.render());
  }

  private get shown(): readonly Item[] {
    return this.items.slice(0, this.fit);
  }

  private get hidden(): readonly Item[] {
    return this.items.slice(this.fit);
  }

  private setMore(open: boolean): void {
    if (open === this.moreShown) return;
    this.moreShown = open;
    this.panel.hidden = !open;
    // splice empties the list while handing over its disposers, so each runs once and listeners
    // never pile up over several openings.
    this.untilClosed.splice(0).forEach((dispose) => dispose());
    const close = (): void => this.closeMore();
    if (open) this.untilClosed.push(onPressOutside(close, this.el), onEscape(close));
    // Changes the button in place, so it shows the new state without waiting for the next update.
    this.capsule.querySelector('.gb-more')?.classList.toggle('open', open);
    if (open) this.renderPanel();
  }

  private render(): void {
    const lead = drawn('gb-lead', icon('group', 18, { stroke: 1.6 }));
    tip(lead, TIPS.groups(), t('Grupos deste workspace: um clique leva a vista ao grupo, dois o põem no modo padrão'));
    // All buttons are made before any becomes movable, since each drag needs the whole map to find
    // its neighbours.
    const buttons = new Map(this.shown.map((item) => [item, this.button(item)]));
    for (const [item, button] of buttons) if (!item.group.loose) this.makeMovable(item, button, buttons);
    this.capsule.replaceChildren(lead, ...buttons.values(), ...(this.hidden.length > 0 ? [this.moreButton()] : []));
    // The panel shows the same items, so while open it is refreshed along with the capsule.
    if (this.moreShown) this.renderPanel();
  }

  private button(item: Item): HTMLButtonElement {
    const { group } = item;
    const button = h('button', 'gb-item');
    button.dataset.group = group.id;
    button.style.width = `${itemWidth(item)}px`;
    button.title = help(item);
    button.setAttribute('aria-label', button.title);
    if (group.id === this.inView) {
      button.classList.add('in-view');
      button.setAttribute('aria-current', 'true');
    }
    const name = h('span', 'gb-name cut', group.name);
    name.style.width = `${nameWidth(group.name)}px`;
    button.append(name, ...signalMarks(item));
    listen(button, 'click', (event) => {
      // A double click arrives as a click with detail 1 and then one with 2, so the host hears
      // click first and doubleClick next. A third quick click does nothing.
      if (event.detail === 2) this.host.doubleClick(group.id);
      else if (event.detail < 2) this.host.click(group.id); // 0: pressed by the keyboard
    });
    this.menuOn(button, group.id);
    return button;
  }

  private makeMovable(item: Item, handle: HTMLElement, buttons: ReadonlyMap<Item, HTMLElement>): void {
    reorderable(handle, item.group.id, {
      axis: 'x',
      // The loose group has no place in the order, so it is neither dragged nor a neighbour to
      // drop beside.
      items: () =>
        [...buttons].filter(([{ group }]) => !group.loose).map(([{ group }, el]) => ({ id: group.id, els: [el] })),
      enabled: () => has('reorder') && this.host.reorder !== undefined,
      away: (event) => {
        const { top, bottom } = this.capsule.getBoundingClientRect();
        // For a capsule from 700 to 740, a pointer above 640 or below 800 has left the bar.
        return event.clientY < top - REORDER_REACH || event.clientY > bottom + REORDER_REACH;
      },
      drop: (id, math, slot) => {
        const firstHidden = this.hidden.find(({ group }) => !group.loose);
        // Behind the last shown group there may be hidden ones. With A, B and C shown and D
        // hidden, dropping A after C means "before D", not the very end. Null remains when nothing
        // movable follows.
        this.host.reorder?.(id, math.before(id, slot) ?? firstHidden?.group.id ?? null);
      },
    });
  }

  private moreButton(): HTMLElement {
    const { hidden } = this;
    const button = h('button', 'gb-item gb-more');
    button.style.width = `${moreWidth(hidden)}px`;
    button.classList.toggle('open', this.moreShown);
    // Stands in for a lit group that is hidden; with the panel open, that group's own row carries
    // the mark.
    button.classList.toggle('in-view', !this.moreShown && hidden.some(({ group }) => group.id === this.inView));
    tip(button, TIPS.moreGroups(), t('Os grupos que não couberam na barra'));
    const chevron = drawn('gb-chevron', icon('chevronDown', CHEVRON, { stroke: 2.2 }));
    button.append(h('span', '', moreTitle(hidden.length)), ...signalMarks(together(hidden)), chevron);
    listen(button, 'click', () => this.setMore(!this.moreShown));
    return button;
  }

  private renderPanel(): void {
    const rows = this.hidden.map((item) => {
      const { group, number } = item;
      const row = h('button', group.id === this.inView ? 'panel-row gb-row in-view' : 'panel-row gb-row');
      row.dataset.group = group.id;
      row.title = help(item);
      row.append(
        h('span', 'grow cut', group.name),
        ...signalMarks(item),
        h('span', 'gb-cards', cardsText(group.members.length)),
        h('span', 'gb-key', number <= 9 ? `Alt+${number}` : ''),
      );
      listen(row, 'click', () => {
        // Closed first, so the panel is already gone when the host acts on the click.
        this.closeMore();
        this.host.click(group.id);
      });
      this.menuOn(row, group.id);
      return row;
    });
    this.panel.replaceChildren(h('div', 'gb-title', t('Outros grupos')), ...rows);
  }

  private menuOn(el: HTMLElement, group: string): void {
    listen(el, 'contextmenu', (event) => {
      // Leaves the event unclaimed, so the browser's own menu can still appear.
      if (!this.host.menu) return;
      claim(event);
      // During a drag the event is claimed, but no menu opens.
      if (isReordering()) return;
      // A menu asked for by the keyboard has no useful pointer position. It then opens at the
      // element's rectangle instead of in the window's corner.
      const pointed = event.button === 2 && (event.clientX !== 0 || event.clientY !== 0);
      this.host.menu(group, pointed ? { x: event.clientX, y: event.clientY } : el.getBoundingClientRect());
    });
  }
}
