// A tab of the tabs view is a tree of panes: a leaf shows one card, a split holds panes side by side ("row", also when it
// names no axis) or one above the other ("column"). All functions answer new trees.

import type { TabPane } from './workspace.ts';

export type Side = 'left' | 'right' | 'top' | 'bottom';

/** The child indices that lead from the root to a pane. */
export type PanePath = readonly number[];

const axisOf = (pane: TabPane) => pane.axis ?? 'row';

export const single = (card: string): TabPane => ({ card });

export function split(
  axis: 'row' | 'column' | undefined,
  children: readonly TabPane[],
  fractions?: readonly number[],
): TabPane {
  return { ...(axis && { axis }), children, ...(fractions && { fractions }) };
}

export function isSplit(pane: TabPane | null | undefined): pane is TabPane {
  return pane != null && pane.card === undefined;
}

/** Depth first, in child order. */
export function paneCards(pane: TabPane): string[] {
  return pane.card === undefined ? (pane.children ?? []).flatMap(paneCards) : [pane.card];
}

export const paneContains = (pane: TabPane, card: string): boolean => paneCards(pane).includes(card);

export function paneAt(pane: TabPane, path: PanePath): TabPane | null {
  let at: TabPane | undefined = pane;
  for (const index of path) at = isSplit(at) ? at.children?.[index] : undefined;
  return at ?? null;
}

/** The shares of a split's children, summing to 1. */
export function normalizedFractions(pane: TabPane): number[] {
  const count = pane.children?.length ?? 0;
  const fractions = pane.fractions?.length === count ? pane.fractions : [];
  const sum = fractions.reduce((total, share) => total + share, 0);
  return sum > 0 ? fractions.map((share) => share / sum) : Array<number>(count).fill(1 / count);
}

/** Prunes a tree to the cards that pass, and tidies it: no split of one child, no split inside one of the same axis. */
export function keeping(pane: TabPane, passes: (card: string) => boolean): TabPane | undefined {
  if (pane.card !== undefined) return passes(pane.card) ? pane : undefined;
  const kept: { pane: TabPane; share: number }[] = [];
  for (const [index, child] of (pane.children ?? []).entries()) {
    const left = keeping(child, passes);
    if (!left) continue;
    const share = pane.fractions?.[index] ?? 1;
    if (isSplit(left) && left.children?.length && axisOf(left) === axisOf(pane)) {
      const shares = normalizedFractions(left);
      left.children.forEach((inner, at) => kept.push({ pane: inner, share: share * shares[at]! }));
    } else kept.push({ pane: left, share });
  }
  if (kept.length < 2) return kept[0]?.pane;
  const children = kept.map((child) => child.pane);
  if (!pane.fractions) return split(axisOf(pane), children);
  const fractions = kept.map((child) => child.share);
  return split(axisOf(pane), children, normalizedFractions({ children, fractions }));
}

/** Puts the card beside the target, which gives it half of its room. */
export function inserting(pane: TabPane, card: string, target: string, side: Side): TabPane {
  if (pane.card !== undefined) {
    if (pane.card !== target) return pane;
    const first = side === 'left' || side === 'top';
    const pair = first ? [single(card), pane] : [pane, single(card)];
    return split(side === 'left' || side === 'right' ? 'row' : 'column', pair, [0.5, 0.5]);
  }
  const children = (pane.children ?? []).map((child) => inserting(child, card, target, side));
  return split(pane.axis, children, normalizedFractions(pane));
}

/** The tab after dropping the card beside the target; undefined when that changes nothing. */
export function dropping(tab: TabPane, card: string, target: string, side: Side): TabPane | undefined {
  if (card === target || !paneContains(tab, target)) return undefined;
  const within = paneContains(tab, card);
  const rest = within ? keeping(tab, (other) => other !== card)! : tab;
  const dropped = keeping(inserting(rest, card, target, side), () => true)!;
  return within && hasSameShape(tab, dropped) ? undefined : dropped;
}

/** The same cards in the same places along the same axes; shares do not count. */
export function hasSameShape(one: TabPane, other: TabPane): boolean {
  if (one.card !== undefined || other.card !== undefined) return one.card === other.card;
  if (axisOf(one) !== axisOf(other) || !one.children || one.children.length !== other.children?.length) return false;
  return one.children.every((child, index) => hasSameShape(child, other.children![index]!));
}

/** A path that names no split, or a count that does not match, leaves the tree as it was. */
export function settingFractions(pane: TabPane, fractions: readonly number[], path: PanePath): TabPane {
  if (pane.card !== undefined || !pane.children) return pane;
  const [index, ...rest] = path;
  if (index === undefined) return pane.children.length === fractions.length ? { ...pane, fractions } : pane;
  const child = pane.children[index];
  if (!child) return pane;
  return { ...pane, children: pane.children.with(index, settingFractions(child, fractions, rest)) };
}
