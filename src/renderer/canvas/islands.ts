/*
 * Each drawing measures the cards of every group that are still in their places and fits a box and
 * a badge to them, in two separate layers. One map by group holds the elements between drawings,
 * each with a key of what was last drawn, so an unchanged group costs no work on the page. Groups
 * that a drawing does not reach lose their elements at its end.
 */
import { groupMembers, islandRect } from '../../shared/beside.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { signalMarks, type GroupSignals } from '../cards/group-signals.ts';
import { snapRect } from '../cards/outline.ts';
import { drawn, h, placeAt } from '../ui/element.ts';
import { icon } from '../ui/icons.ts';
import type { Board } from './board.ts';

interface Island {
  box: HTMLElement;
  badge: HTMLElement;
  name: HTMLElement;
  signals: HTMLElement;
  count: HTMLElement;
  key: string;
}

const QUIET: GroupSignals = { asking: 0, done: 0, working: false };
/** The box around each group's cards, and the badge with the group's name, which is where the person takes hold of it. */
export class Islands {
  /** Under the cards. */
  readonly layer = h('div', 'islands');
  /** Over the cards that are not selected. */
  readonly badges = h('div', 'group-badges');
  private readonly shown = new Map<string, Island>();

  badge(group: string): HTMLElement | null {
    return this.shown.get(group)?.badge ?? null;
  }

  draw(board: Board): void {
    const { view } = board.store;
    // Without the feature, groups that nodes already carry are still drawn.
    const members = has('groups') || view.nodes.some((node) => node.group) ? groupMembers(view) : [];
    const drawn = new Set<string>();
    for (const [group, ids] of members) {
      const cards = ids.flatMap((id) => board.cards.get(id) ?? []);
      // Cards that are away do not stretch the box but still count on the badge: with three cards
      // and one docked, the box encloses two and the badge says 3.
      const frame = islandRect(cards.filter((card) => !board.away.isAway(card.id)).map((card) => card.frame));
      // A group without a rectangle stays out of `drawn`, so the loop at the end removes its
      // elements.
      if (!frame) continue;
      drawn.add(group);
      const island = this.shown.get(group) ?? this.create(group);
      const selected = board.chosen.selectedGroup === group;
      const name = view.groups[group] || t('Grupo');
      const signals = board.attention?.group(group, ids) ?? QUIET;
      const { asking, done, working } = signals;
      const at = [...Object.values(frame), ...Object.values(board.grid)];
      // Everything drawn below has to be part of this key, or a change to it alone would not show.
      // The grid is in it because the box is snapped to it.
      const key = [...at, cards.length, selected, asking, done, working, name].join(' ');
      if (key === island.key) continue;
      island.key = key;
      const marks = signalMarks(signals);
      island.signals.replaceChildren(...marks);
      island.signals.hidden = marks.length === 0;
      placeAt(island.box, snapRect(frame, board.grid));
      for (const el of [island.box, island.badge]) el.classList.toggle('selected', selected);
      // A box 300 wide at x 100 puts the badge at 115 with at most 270, which leaves 15 on both
      // sides.
      const place = { left: `${frame.x + 15}px`, top: `${frame.y + 8}px`, maxWidth: `${frame.w - 30}px` };
      Object.assign(island.badge.style, place);
      island.name.textContent = name;
      island.count.hidden = cards.length < 2;
      island.count.textContent = t('%lld cartões', cards.length);
    }
    for (const [group, { box, badge }] of this.shown) {
      if (drawn.has(group)) continue;
      box.remove();
      badge.remove();
      this.shown.delete(group);
    }
  }

  private create(group: string): Island {
    const box = this.layer.appendChild(h('div', 'island'));
    const badge = this.badges.appendChild(h('div', 'group-badge'));
    box.dataset.group = badge.dataset.group = group;
    badge.title = t('Clique para selecionar o grupo inteiro, arraste para movê-lo; dois cliques renomeiam');
    badge.append(drawn('gico', icon('group', 16, { stroke: 1.75 })));
    const name = badge.appendChild(h('span', 'gname cut'));
    const signals = badge.appendChild(h('span', 'gsignals'));
    const count = badge.appendChild(h('span', 'gcount'));
    signals.hidden = true;
    const island = { box, badge, name, signals, count, key: '' };
    this.shown.set(group, island);
    return island;
  }
}
