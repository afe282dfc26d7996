// A tab dragged over the panes: dropped there, its card goes into a split beside the pane under it. A shield over the
// panes takes the drag, which the pages inside cards would keep; a mark shows where the card would stand.

import type { Frame } from '../../shared/frame.ts';
import type { Side } from '../../shared/panes.ts';
import { inset, roundEdges } from '../../shared/rects.ts';
import { dropTarget } from '../../shared/tabs-placement.ts';
import { t } from '../base/i18n.ts';
import { claim, drawn, h, listen, placeAt } from '../ui/element.ts';
import { drawing } from '../ui/icons/drawing.ts';
import { titleOf } from './chip.ts';
import type { TabsScreen } from './screen.ts';
import { carriesTab, TAB_DRAG } from './tab-data.ts';

const MARK_INSET = 3;
/** From the pointer to the picture of the dragged tab. */
const AWAY = { x: 20, y: 16 };

const WORDS: Readonly<Record<Side, () => string>> = {
  left: () => t('Dividir à esquerda'),
  right: () => t('Dividir à direita'),
  top: () => t('Dividir em cima'),
  bottom: () => t('Dividir embaixo'),
};

const FILLED: Readonly<Record<Side, string>> = {
  left: 'x="4" y="6" width="7" height="12"',
  right: 'x="13" y="6" width="7" height="12"',
  top: 'x="4" y="6" width="16" height="5"',
  bottom: 'x="4" y="13" width="16" height="5"',
};

/** A window with the part filled where the card would stand. */
export function sideIcon(side: Side): string {
  const part = `<rect ${FILLED[side]} rx="1.2" fill="currentColor" stroke="none"/>`;
  return drawing(`<rect x="2" y="4" width="20" height="16" rx="3"/>${part}`, 16, { stroke: 1.6 });
}

interface Drop {
  readonly card: string;
  readonly target: string;
  readonly side: Side;
}

export class TabDrops {
  readonly mark = h('div', 'pane-drop-mark');
  readonly shield = h('div', 'pane-drop-shield');
  private readonly screen: TabsScreen;
  private draggedCard: string | null = null;
  private drop: Drop | null = null;

  constructor(screen: TabsScreen) {
    this.screen = screen;
    const { mark, shield } = this;
    mark.hidden = shield.hidden = true;
    // No drag is under way any more. Its end is not told when the dragged chip was drawn anew meanwhile.
    listen(shield, 'pointermove', () => this.stop());
    listen(shield, 'dragover', (event) => this.over(event));
    listen(shield, 'dragleave', ({ relatedTarget }) => {
      if (!shield.contains(relatedTarget as Node | null)) this.hideMark();
    });
    listen(shield, 'drop', (event) => {
      claim(event);
      const { drop } = this;
      this.stop();
      if (drop) screen.splitBeside(drop.card, drop.target, drop.side);
    });
  }

  dragStart({ dataTransfer }: DragEvent, card: string): void {
    if (!dataTransfer) return;
    dataTransfer.setData(TAB_DRAG, card);
    dataTransfer.effectAllowed = 'move';
    this.draggedCard = card;
    this.showPicture(dataTransfer, card);
    requestAnimationFrame(() => {
      this.shield.hidden = this.draggedCard === null; // shown at once it would end the drag that begins
    });
  }

  /** The press that began the drag took the keyboard from the pane. */
  dragEnd(): void {
    this.stop();
    const { activeCard } = this.screen;
    if (activeCard !== null) this.screen.focusCard(activeCard);
  }

  stop(): void {
    this.draggedCard = null;
    this.shield.hidden = true;
    this.hideMark();
  }

  /** Shows what a drop at that point of the window would do. */
  at(card: string, x: number, y: number): { side: Side; rect: Frame } | null {
    const { openTab, panes } = this.screen;
    const placed = [...panes.frames].map(([id, rect]) => ({ card: id, rect }));
    const found = openTab && dropTarget(openTab, placed, panes.area, card, { x, y });
    if (!found) {
      this.drop = null;
      return null;
    }
    const { side, target } = found;
    const rect = roundEdges(found.rect);
    if (this.drop?.side !== side || this.mark.hidden) this.showWords(side);
    this.drop = { card, target, side };
    const { area } = panes;
    placeAt(this.mark, inset({ ...rect, x: rect.x - area.x, y: rect.y - area.y }, MARK_INSET, MARK_INSET));
    this.mark.hidden = false;
    return { side, rect };
  }

  hideMark(): void {
    this.mark.hidden = true;
    this.drop = null;
  }

  private over(event: DragEvent): void {
    const card = this.draggedCard;
    if (card === null || !carriesTab(event)) return;
    if (!this.at(card, event.clientX, event.clientY)) return this.hideMark();
    event.preventDefault();
    event.dataTransfer!.dropEffect = 'move';
  }

  private showWords(side: Side): void {
    const pill = h('span', 'pane-drop-pill panel');
    pill.append(drawn('ico', sideIcon(side)), WORDS[side]());
    this.mark.replaceChildren(pill);
  }

  /** The browser takes its picture right after this event, of an element that stands in the page. */
  private showPicture(dataTransfer: DataTransfer, id: string): void {
    const { board, host } = this.screen;
    const node = board?.store.view.nodes.find((one) => one.id === id);
    if (!board || !node) return;
    const pill = h('div', 'pane-drop-pill dragged panel');
    pill.append(drawn('ico', host.cardIcon(node, board.cards.get(id) ?? null, 15)), h('span', 'cut', titleOf(node)));
    document.body.append(pill);
    dataTransfer.setDragImage(pill, -AWAY.x, -AWAY.y);
    setTimeout(() => pill.remove());
  }
}
