// The bars between the panes of a split. While one is dragged its new shares live here only; letting go sends them once.

import { isSplit, normalizedFractions, paneAt, paneCards } from '../../shared/panes.ts';
import { roundEdges } from '../../shared/rects.ts';
import { dragDivider, paneKey, type PaneGap } from '../../shared/tabs-placement.ts';
import { followPointer } from '../canvas/gestures/pointer.ts';
import { claim, h, listen, placeAt } from '../ui/element.ts';
import type { PaneArea } from './panes.ts';
import type { TabsScreen } from './screen.ts';

/**
 * `gap` is replaced on every `place`, while the element and its listeners stay; a press therefore
 * reads the latest gap.
 */
interface Divider {
  readonly el: HTMLElement;
  gap: PaneGap;
}

/**
 * Built from the split's path and the gap's index, not its position, so a bar keeps its element
 * while it moves.
 */
const dividerKey = ({ path, index }: PaneGap) => `${paneKey(path)}|${index}`;

export class Dividers {
  /** By the split's key: the shares of the drag under way. */
  readonly liveFractions = new Map<string, readonly number[]>();
  private readonly screen: TabsScreen;
  private readonly panes: PaneArea;
  private readonly dividers = new Map<string, Divider>();
  private drag: { divider: Divider; end(): void } | null = null;

  constructor(screen: TabsScreen, panes: PaneArea) {
    this.screen = screen;
    this.panes = panes;
  }

  get dragging(): boolean {
    return this.drag !== null;
  }

  place(gaps: readonly PaneGap[]): void {
    const { area } = this.panes;
    const used = new Set<string>();
    for (const gap of gaps) {
      const key = dividerKey(gap);
      used.add(key);
      const divider = this.dividers.get(key) ?? this.make(key, gap);
      divider.gap = gap;
      divider.el.classList.toggle('row', gap.row);
      divider.el.classList.toggle('column', !gap.row);
      const { x, y, w, h: height } = roundEdges(gap.rect);
      // The gap's rectangle shares its coordinates with `area`; taking off the area's corner makes
      // it relative to the panes' element.
      placeAt(divider.el, { x: x - area.x, y: y - area.y, w, h: height });
    }
    // Removing entries while going through a Map's keys is well defined in JavaScript, so no copy
    // is needed.
    for (const key of this.dividers.keys()) if (!used.has(key)) this.remove(key);
  }

  clear(): void {
    for (const key of this.dividers.keys()) this.remove(key);
  }

  /** Ends the drag under way as if the pointer had been let go. */
  finish(): void {
    this.drag?.end();
  }

  private letGo(): void {
    // One release can arrive twice, from the followed pointer and from the lost capture. The
    // second finds no drag and stops here.
    if (!this.drag) return;
    this.finish();
    this.screen.sync();
  }

  private make(key: string, gap: PaneGap): Divider {
    const divider: Divider = { el: h('div', 'pane-divider'), gap };
    this.dividers.set(key, divider);
    this.panes.el.prepend(divider.el); // below the mark of a drop
    listen(divider.el, 'pointerdown', (event) => this.press(divider, event));
    listen(divider.el, 'lostpointercapture', () => this.letGo());
    return divider;
  }

  private remove(key: string): void {
    const divider = this.dividers.get(key);
    // A bar that goes away in the middle of its drag ends it first, which still sends the shares
    // reached so far.
    if (this.drag?.divider === divider) this.finish();
    divider?.el.remove();
    this.dividers.delete(key);
  }

  private press(divider: Divider, event: PointerEvent): void {
    const { activeCard, board, openTab } = this.screen;
    if (!board || !openTab || event.button !== 0) return;
    claim(event);
    const { gap } = divider;
    const split = paneAt(openTab, gap.path);
    const card = activeCard ?? paneCards(openTab)[0];
    if (!isSplit(split) || card === undefined) return;
    // An earlier drag must end before this one records anything, since its `end` clears
    // `liveFractions`.
    this.finish();
    const key = paneKey(gap.path);
    // Shares and pointer position are fixed at the press, and each move applies the whole distance
    // from there. Pressed at 400, a move to 430 gives 30 and one back to 420 gives 20, so steps do
    // not add up errors.
    const start = normalizedFractions(split);
    const from = gap.row ? event.clientX : event.clientY;
    const stopFollowing = followPointer(event, {
      move: (move) => {
        const to = gap.row ? move.clientX : move.clientY;
        const shares = dragDivider(start, gap.index, gap, to - from);
        // Without a result the last shares stay in force.
        if (!shares) return;
        this.liveFractions.set(key, shares);
        this.panes.layout(board);
      },
      end: () => this.letGo(),
    });
    const end = () => {
      // Cleared first, so an end that arrives during the steps below finds no drag.
      this.drag = null;
      stopFollowing();
      divider.el.classList.remove('dragging');
      const fractions = this.liveFractions.get(key);
      // A press without a move has set no shares, so nothing is sent.
      if (fractions) this.screen.host.intent(board, { kind: 'tabsSetFractions', card, path: gap.path, fractions });
      this.liveFractions.clear();
      this.panes.release();
    };
    this.drag = { divider, end };
    divider.el.classList.add('dragging');
  }
}
