/*
 * Turns the stored connections, and the one being pulled, into specs for the cable layer, with
 * ends taken from the rectangles of the cards that the board holds now.
 */
import { shownCard } from '../../shared/folders.ts';
import type { Board } from './board.ts';
import type { CableSpec } from './cables.ts';

const PREVIEW = '~preview';

/** A closed tab's cable ends at its folder's open card, and two cards have one cable at most. */
export function cableSpecs({ store: { view }, cards, chosen }: Board): CableSpec[] {
  const pairs = new Set<string>();
  return view.connections.flatMap(({ id, from, to }) => {
    const [a, b] = view.folders ? [shownCard(view, from), shownCard(view, to)] : [from, to];
    // The ids are put in order, so links a to b and b to a share one key.
    const pair = a < b ? `${a} ${b}` : `${b} ${a}`;
    const [one, other] = [cards.get(a), cards.get(b)];
    if (a === b || pairs.has(pair) || !one || !other) return [];
    pairs.add(pair);
    const selected = id === chosen.selectedCable;
    const active = selected || chosen.selection.has(a) || chosen.selection.has(b);
    return [{ id, from: one.cableRect, to: other.cableRect, active, selected }];
  });
}

/** The cable being pulled. */
export function previewCable({ linkPreview, cards }: Board): CableSpec[] {
  const source = linkPreview && cards.get(linkPreview.from);
  if (!source) return [];
  // Over no card the end is a rectangle without size, so the anchor of every face falls on the
  // pointer itself.
  const end = cards.get(linkPreview.target ?? '')?.cableRect ?? { ...linkPreview.to, w: 0, h: 0, tab: 0 };
  return [{ id: PREVIEW, from: source.cableRect, to: end, active: true, selected: false, preview: true }];
}
