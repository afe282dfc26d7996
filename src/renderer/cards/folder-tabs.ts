import { t } from '../base/i18n.ts';
import { h, placeAt } from '../ui/element.ts';
import { icon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';
import { svgElement } from './card-outline.ts';
import { TAB_RADIUS, numbers, roundedPolygon } from './outline.ts';
import { textWidth } from './text-width.ts';

// The closed tabs of a folder, beside the tab of its open card:
//
//   ╭ closed ╮╭ open card's own tab ╮╭ closed ● ╮╭ + ╮
//
// The row keeps the folder's order, so closed tabs before the open one push it to the right.

export interface FolderTab {
  id: string;
  title: string;
  /** Constant markup. */
  icon: string;
  status: 'working' | 'asking' | null;
}

export interface FolderInfo {
  /** The folder's key in its workspace. */
  key: string;
  /** The open card's id. */
  open: string;
  /** In the folder's order, the open card among them. */
  tabs: readonly FolderTab[];
}

export interface FolderTabsLayout {
  openX: number;
  openWidth: number;
  others: { id: string; x: number; width: number; titleWidth: number }[];
  plusX: number;
  row: number;
}

export const TabMetrics = {
  /** How much lower than the open tab the closed ones stand. */
  behind: 3,
  gap: 3,
  plus: 30,
  maxTitle: 140,
  /** Two letters and the dots: a title that is cut to less has the icon's room too. */
  cutTitle: 28,
  fontSize: 13,
  iconSize: 13.3,
  dot: 7,
  /** What the open tab keeps: its icon and a few letters. */
  openAtLeast: 104,
} as const;

const SIDE = 10;
const INNER_GAP = 6;
const ICON = Math.ceil(TabMetrics.iconSize * 1.2);

export function tabWidth(titleWidth: number, dotted: boolean): number {
  const { dot } = TabMetrics;
  return SIDE + ICON + INNER_GAP + titleWidth + (dotted ? INNER_GAP + dot : 0) + SIDE;
}

export const measureTitle = (title: string): number => Math.ceil(textWidth(title, `400 ${TabMetrics.fontSize}px`));

const shownTitle = (tab: FolderTab) => tab.title || t('Sem título');

/** Lays the row out within `width`; titles shrink to one shared width when the open tab would get too narrow. */
export function layoutTabs(
  info: FolderInfo,
  width: number,
  openNatural: number,
  measure: (title: string) => number,
): FolderTabsLayout {
  const { gap, plus, maxTitle, openAtLeast } = TabMetrics;
  const closed = info.tabs.filter((tab) => tab.id !== info.open);
  const titles = new Map(closed.map((tab) => [tab.id, Math.min(maxTitle, measure(shownTitle(tab)) + 2)]));
  const widthOf = (tab: FolderTab, title = titles.get(tab.id)!) => tabWidth(title, tab.status !== null);
  const rowOf = (title?: number) =>
    closed.reduce((sum, tab) => sum + gap + widthOf(tab, title), closed.length > 0 ? gap + plus : 0);
  if (closed.length > 0 && rowOf() > width - openAtLeast) {
    const share = Math.max(0, (width - openAtLeast - rowOf(0)) / closed.length);
    for (const [id, title] of titles) titles.set(id, Math.min(title, share));
  }
  const openWidth = Math.min(Math.max(0, width - rowOf()), openNatural);
  let x = 0;
  let openX = 0;
  const others: FolderTabsLayout['others'] = [];
  for (const tab of info.tabs) {
    if (tab.id === info.open) {
      openX = x;
      x += openWidth + gap;
    } else {
      others.push({ id: tab.id, x, width: widthOf(tab), titleWidth: titles.get(tab.id)! });
      x += widthOf(tab) + gap;
    }
  }
  const plusX = x;
  if (closed.length > 0) x += plus;
  return { openX, openWidth, others, plusX, row: Math.min(width, x) };
}

export function closedTabPath(x: number, y: number, w: number, height: number, radius = TAB_RADIUS): string {
  const r = Math.max(0, Math.min(radius, w / 2, height / 2));
  return roundedPolygon([
    [x, y + height, 0],
    [x, y, r],
    [x + w, y, r],
    [x + w, y + height, 0],
  ]);
}

/** Open at the bottom, and inset by half a line so that the stroke stays inside the tab. */
export function closedTabBorder(
  x: number,
  y: number,
  w: number,
  height: number,
  line: number,
  radius = TAB_RADIUS,
): string {
  const left = x + line / 2;
  const right = x + w - line / 2;
  const top = y + line / 2;
  const r = Math.max(0, Math.min(radius - line / 2, (w - line) / 2, height / 2));
  const turn = (tx: number, ty: number) => `A${numbers(r, r)} 0 0 1 ${numbers(tx, ty)}`;
  return (
    `M${numbers(left, y + height)}L${numbers(left, top + r)}${turn(left + r, top)}` +
    `L${numbers(right - r, top)}${turn(right, top + r)}L${numbers(right, y + height)}`
  );
}

interface TabElement {
  el: HTMLElement;
  ico: HTMLElement;
  title: HTMLElement;
  shown?: FolderTab;
}

const PLUS = icon('plus', 14, { stroke: 1.7 });

/** Shows the closed tabs on the folder's open card. The canvas gives them their behaviour. */
export class FolderTabsView {
  /** In the card's outline drawing. */
  readonly group = svgElement('g', 'ftabs-art');
  readonly plus = h('button', 'ftab-new');
  info: FolderInfo | null = null;
  layout: FolderTabsLayout | null = null;
  private readonly host: HTMLElement;
  private readonly elements = new Map<string, TabElement>();

  constructor(host: HTMLElement, outlineGroup: SVGGElement, before: SVGPathElement) {
    this.host = host;
    outlineGroup.insertBefore(this.group, before);
    this.plus.type = 'button';
    this.plus.tabIndex = -1;
    this.plus.innerHTML = markup(PLUS);
    this.plus.title = this.plus.ariaLabel = t('Novo cartão na pasta');
    this.plus.hidden = true;
    host.append(this.plus);
  }

  set(info: FolderInfo | null): void {
    this.info = info;
    const closed = new Map((info?.tabs ?? []).filter((tab) => tab.id !== info?.open).map((tab) => [tab.id, tab]));
    for (const [id, { el }] of this.elements) {
      if (closed.has(id)) continue;
      el.remove();
      this.elements.delete(id);
    }
    for (const tab of closed.values()) this.show(this.elements.get(tab.id) ?? this.add(tab.id), tab);
    this.plus.hidden = !info;
    this.host.classList.toggle('folder', info !== null);
    if (info) return;
    this.layout = null;
    this.group.replaceChildren();
  }

  private add(id: string): TabElement {
    const el = h('div', 'ftab');
    el.dataset.tab = id;
    const ico = h('span', 'ftab-ico');
    const title = h('span', 'ftab-title');
    el.append(ico, title, h('i', 'ftab-dot'));
    this.host.append(el);
    const made = { el, ico, title };
    this.elements.set(id, made);
    return made;
  }

  private show(element: TabElement, tab: FolderTab): void {
    const { el, ico, title, shown } = element;
    element.shown = tab;
    if (tab.icon !== shown?.icon) ico.innerHTML = markup(tab.icon);
    if (tab.title !== shown?.title) title.textContent = el.title = el.ariaLabel = shownTitle(tab);
    if (tab.status === shown?.status) return;
    if (tab.status) el.dataset.status = tab.status;
    else delete el.dataset.status;
  }

  /** Lays the row out on a card `width` wide and draws the closed tabs with the line widths of the current zoom. */
  place(width: number, openNatural: number, header: number, line: number, band: number): FolderTabsLayout | null {
    if (!this.info) return null;
    const layout = layoutTabs(this.info, width, openNatural, measureTitle);
    this.layout = layout;
    const { behind, plus } = TabMetrics;
    const height = header - behind;
    const drawn: SVGPathElement[] = [];
    const path = (className: string, d: string, stroke?: number) => {
      const el = svgElement('path', className);
      el.setAttribute('d', d);
      if (stroke) el.setAttribute('stroke-width', numbers(stroke));
      drawn.push(el);
    };
    const stand = (el: HTMLElement, x: number, w: number) => {
      placeAt(el, { x, y: behind, w, h: height });
      path('ftab-fill', closedTabPath(x, behind, w, height - line));
      path('ftab-border', closedTabBorder(x, behind, w, height - line, line), line);
    };
    for (const { id, x, width: w, titleWidth } of layout.others) {
      const { el, ico, title, shown } = this.elements.get(id)!;
      stand(el, x, w);
      ico.hidden = titleWidth < Math.min(TabMetrics.cutTitle, measureTitle(title.textContent));
      title.style.width = `${titleWidth + (ico.hidden ? ICON + INNER_GAP : 0)}px`;
      if (!shown?.status) continue;
      const top = behind + band;
      const corners = [
        [x, top, 0],
        [x, behind, TAB_RADIUS],
        [x + w, behind, TAB_RADIUS],
        [x + w, top, 0],
      ] as const;
      path(`ftab-band ${shown.status}`, roundedPolygon(corners));
    }
    stand(this.plus, layout.plusX, plus);
    this.group.replaceChildren(...drawn);
    return layout;
  }

  dispose(): void {
    this.set(null); // the card may still be about to draw
    this.plus.remove();
    this.group.remove();
  }
}
