// The tabs view shows one group of cards at a time as tabs; the cards without a group make a group of their own. These
// rules change the workspace given; each stores the group that it touches in resolved form, with all of its cards.

import type { Draft } from './draft.ts';
import {
  dropGroupNames,
  isCard,
  joinGroup,
  nodeOf,
  setShownFrame,
  shownCard,
  shownFrame,
  withFolderMates,
} from './folders.ts';
import { isLooseId } from './groups.ts';
import {
  dropping,
  isSplit,
  keeping,
  paneAt,
  paneCards,
  settingFractions,
  single,
  type PanePath,
  type Side,
} from './panes.ts';
import { maxX, unique } from './rects.ts';
import { freePlace, placeWithoutCanvas } from './tabs-placement.ts';
import {
  activeTabCard,
  groupMembers,
  resolvedTabs,
  savedEntry,
  showsTabs,
  shownTabsGroup,
  tabGroups,
  tabIndex,
  tabsKey,
} from './tabs-reading.ts';
import type { Point, Size, TabsEntry, Workspace } from './workspace.ts';

export * from './panes.ts';
export * from './tabs-reading.ts';

const GROUP_GAP = 40;

export interface TabPlacement {
  readonly group: string | null;
  readonly origin: Point;
  /** The card after whose tab the new one goes. */
  readonly insertAfter?: string;
}

/** Where a card goes that is about to be made with this size. */
export function newTabPlacement(workspace: Workspace, size: Size): TabPlacement {
  // On the canvas the left side is false, and without any cards it is undefined. Both become null,
  // the same value as for the cards without a group.
  const group = (showsTabs(workspace) && shownTabsGroup(workspace)) || null;
  const active = activeTabCard(workspace);
  return {
    group,
    origin: placeWithoutCanvas(workspace, size, group),
    ...(active !== null && { insertAfter: active }),
  };
}

/**
 * Replaces one group's entry and keeps the others. The first call on a workspace creates `tabs`
 * without a `group`, and from then on that reads as the cards without a group being shown.
 */
export function store(draft: Draft, group: string | null, entry: TabsEntry): void {
  draft.tabs = { ...draft.tabs, groups: { ...draft.tabs?.groups, [tabsKey(group)]: entry } };
}

/**
 * The cards without a group are shown by leaving `group` out, so the object is built anew here
 * instead of spreading the old one, which could carry a former group along.
 */
export function showTabs(draft: Draft, group: string | null): void {
  draft.tabs = { groups: draft.tabs?.groups ?? {}, ...(group !== null && { group }) };
}

/** A card has come into the group's tabs, or the whole group from elsewhere. Which group shows stays as it is. */
export function bringTabs(draft: Draft, group: string | null, entry: TabsEntry): void {
  // Must be read before `store`. While nothing is saved the first group shows, but once `tabs`
  // exists without a `group`, the loose cards would take its place.
  const shown = draft.tabs ? undefined : shownTabsGroup(draft);
  store(draft, group, entry);
  if (shown !== undefined) showTabs(draft, shown);
}

function storeAndShow(draft: Draft, group: string | null, entry: TabsEntry): void {
  store(draft, group, entry);
  showTabs(draft, group);
}

/**
 * Ids that belong to no card are ignored. Opening a card also turns the view to its group.
 */
export function activateTab(draft: Draft, card: string): void {
  const node = nodeOf(draft, card);
  if (isCard(node)) storeAndShow(draft, node.group, { ...resolvedTabs(draft, node.group), active: card });
}

export function splitTab(draft: Draft, card: string, target: string, side: Side): void {
  const node = nodeOf(draft, card);
  const beside = nodeOf(draft, target);
  // Both cards must be in the same group already, since one group's entry is all that gets
  // rewritten. `splitTabMoving` sees to that beforehand.
  if (card === target || !isCard(node) || !isCard(beside) || node.group !== beside.group) return;
  const entry = resolvedTabs(draft, node.group);
  const at = tabIndex(entry, target);
  const dropped = dropping(entry.tabs[at]!, card, target, side);
  if (!dropped) return;
  // The card may come from another tab and must be taken out there, or it would be listed twice. A
  // tab that held nothing else disappears.
  const tabs = entry.tabs.flatMap((tab, index) => {
    const left = index === at ? dropped : keeping(tab, (other) => other !== card);
    return left ? [left] : [];
  });
  storeAndShow(draft, node.group, { tabs, active: card });
}

/** As `splitTab`, for a card of any group: it moves to the target's group first. */
export function splitTabMoving(draft: Draft, card: string, target: string, side: Side, newGroup: () => string): void {
  const beside = nodeOf(draft, target);
  if (!beside || card === target) return;
  if (nodeOf(draft, card)?.group !== beside.group) moveCardsToGroup(draft, [card], beside.group, newGroup);
  splitTab(draft, card, target, side);
}

/** Takes a card out of its split, into a tab of its own right after it. */
export function unsplit(draft: Draft, card: string): void {
  const node = nodeOf(draft, card);
  if (!isCard(node)) return;
  const entry = resolvedTabs(draft, node.group);
  const at = tabIndex(entry, card);
  const tab = entry.tabs[at];
  if (!isSplit(tab)) return;
  const cards = paneCards(tab);
  const place = cards.indexOf(card);
  // If the card was the open one, the pane before it opens instead, or the second when it was
  // first: taking b out of a, b, c opens a, taking a out opens b.
  const active =
    entry.active === undefined || entry.active === card ? cards[place === 0 ? 1 : place - 1] : entry.active;
  const rest = keeping(tab, (other) => other !== card)!;
  const tabs = entry.tabs.toSpliced(at, 1, rest, single(card));
  store(draft, node.group, { tabs, ...(active !== undefined && { active }) });
}

export function setSplitFractions(
  draft: Draft,
  fractions: readonly number[],
  path: PanePath,
  card: string,
  minimumShare = 0.05,
): void {
  const node = nodeOf(draft, card);
  if (!isCard(node)) return;
  const entry = resolvedTabs(draft, node.group);
  const at = tabIndex(entry, card);
  const tab = entry.tabs[at]!;
  const pane = paneAt(tab, path);
  // The path and the number of shares may stem from an earlier shape of the tab. Shares that no
  // longer match are ignored.
  if (!isSplit(pane) || pane.children?.length !== fractions.length) return;
  // The floor cannot exceed an even share, or many panes could not all have it: with 25 panes it
  // is 0.04, not 0.05.
  const floor = Math.min(minimumShare, 1 / fractions.length);
  const raised = fractions.map((share) => Math.max(share, floor));
  const sum = raised.reduce((total, share) => total + share, 0);
  // Written as a negation so that NaN ends here too, as well as a sum of 0, before anything is
  // divided by it.
  if (!(sum > 0)) return;
  // Raising small shares can push the sum past 1, so all are scaled back: 0 and 1 become 0.05 and
  // 1, then about 0.048 and 0.952.
  const shares = raised.map((share) => share / sum);
  store(draft, node.group, { ...entry, tabs: entry.tabs.with(at, settingFractions(tab, shares, path)) });
}

/** Reconciles every group's tabs with its cards, and forgets groups that have none. */
export function pruneTabs(draft: Draft): void {
  if (!draft.tabs) return;
  // Groups without a saved entry are left out, as `resolvedTabs` can work out theirs when needed.
  // The group shown is not touched; if it has gone, `shownTabsGroup` falls back to the first.
  const entries = tabGroups(draft)
    .filter((group) => savedEntry(draft, group))
    .map((group) => [tabsKey(group), resolvedTabs(draft, group)] as const);
  draft.tabs = { ...draft.tabs, groups: Object.fromEntries(entries) };
}

export function setWorkspaceView(
  draft: Draft,
  view: 'tabs' | 'canvas',
  selected?: string | null,
  inView?: string | null,
): void {
  // A missing `view` means the canvas. Asking for the view that is on already changes nothing, not
  // even the open card.
  if (view === (draft.view ?? 'canvas')) return;
  if (view === 'canvas') {
    delete draft.view;
    return;
  }
  draft.view = 'tabs';
  if (selected != null) activateTab(draft, selected);
  else if (inView != null) {
    const group = isLooseId(inView) ? null : inView;
    // A group without cards has no tabs to show, so the group saved before stays.
    if (tabGroups(draft).includes(group)) showTabs(draft, group);
  }
}

/** Puts cards into one group: one that they all but fill, else the best of those chosen whole, else a new one. */
export function groupCards(draft: Draft, ids: readonly string[], newGroup: () => string): string | null {
  const nodes = new Map(draft.nodes.map((node) => [node.id, node]));
  // Cards that share a folder are brought in together, so that no folder ends up divided between
  // groups. Ids without a node drop out.
  const chosen = withFolderMates(draft, ids).flatMap((id) => nodes.get(id) ?? []);
  if (chosen.length === 0) return null;
  const groups = new Set(chosen.flatMap((node) => node.group ?? []));
  const [only] = groups;
  // Loose cards chosen along with cards of a single group join it, even if that group is only
  // partly chosen. Without a loose card, part of a group goes on to become a new one.
  if (only !== undefined && groups.size === 1 && chosen.some((node) => node.group === null)) {
    joinGroup(
      draft,
      chosen.map((node) => node.id),
      only,
    );
    return only;
  }
  const whole = [...groups].flatMap((id) => {
    const size = groupMembers(draft, id).length;
    const all = chosen.filter((node) => node.group === id).length === size;
    return all ? [{ id, named: Object.hasOwn(draft.groups, id) && draft.groups[id] !== '', size }] : [];
  });
  // Named groups come first, then larger ones, then the greater id, so that the result does not
  // depend on the order of the choice.
  whole.sort(
    (one, other) => Number(other.named) - Number(one.named) || other.size - one.size || (one.id < other.id ? 1 : -1),
  );
  // The id generator is called only when no group was chosen whole.
  const group = whole[0]?.id ?? newGroup();
  joinGroup(
    draft,
    chosen.map((node) => node.id),
    group,
  );
  dropGroupNames(draft);
  return group;
}

export function ungroupCards(draft: Draft, ids: readonly string[]): void {
  joinGroup(draft, withFolderMates(draft, ids), null);
  dropGroupNames(draft);
}

export function moveCardsToGroup(
  draft: Draft,
  ids: readonly string[],
  group: string | null,
  newGroup: () => string,
): void {
  const moving = ids.filter((id) => {
    const node = nodeOf(draft, id);
    return isCard(node) && node.group !== group;
  });
  if (moving.length === 0) return;
  // Has to be read before the moves, which can change the group shown and its open card.
  const active = activeTabCard(draft);
  for (const id of moving) {
    // Cards that leave for no group keep their place on the canvas.
    if (group === null) {
      ungroupCards(draft, [id]);
      continue;
    }
    if (nodeOf(draft, id)!.group === group) continue; // it came with another card of its folder
    const frame = shownFrame(draft, id)!;
    const place = placeWithoutCanvas(draft, frame, group);
    // The card must be loose before `groupCards` runs. If it were the last of its old group, that
    // group would count as chosen whole and could win over the target by its name or size.
    ungroupCards(draft, [id]);
    setShownFrame(draft, shownCard(draft, id), { ...frame, ...place });
    const members = groupMembers(draft, group).map((node) => node.id);
    groupCards(draft, [id, ...members], newGroup);
  }
  if (active !== null && moving.includes(active)) activateTab(draft, active);
}

/** Unicode space separators and tabs, not line breaks. */
const trimWhitespaces = (text: string) => text.replace(/^[\p{Zs}\t]+|[\p{Zs}\t]+$/gu, '');

export function makeTabsGroup(
  draft: Draft,
  name: string,
  ids: readonly string[],
  newGroup: () => string,
): string | null {
  // Filtering the workspace's nodes puts the cards in the workspace's order, whatever the order of
  // `ids`, and removes duplicates.
  const cards = draft.nodes.filter((node) => ids.includes(node.id) && isCard(node));
  const [anchor] = cards;
  if (!anchor) return null;
  const active = activeTabCard(draft);
  const members = cards.map((node) => node.id);
  // With every card loose, `groupCards` finds no group to keep and has to take a new id.
  ungroupCards(draft, members);
  const group = groupCards(draft, members, newGroup)!;
  const trimmed = trimWhitespaces(name);
  if (trimmed !== '') draft.groups = { ...draft.groups, [group]: trimmed };
  // Cards that are drawn as one through their folder are placed once. The first stays where it is,
  // and the others line up to its right.
  const [first, ...others] = unique(members.map((id) => shownCard(draft, id)));
  const start = shownFrame(draft, first!)!;
  let x = maxX(start) + GROUP_GAP;
  for (const id of others) {
    const frame = shownFrame(draft, id)!;
    // The card's present place and its folder mates do not count as obstacles, nor does the
    // outline of the group being made.
    const place = freePlace(draft, { ...frame, x, y: start.y }, withFolderMates(draft, [id]), group);
    setShownFrame(draft, id, { ...frame, ...place });
    // Goes on from the place really given: a card of width 100 put at 140 lets the next one start
    // at 280, and one that had to give way shifts those after it.
    x = place.x + frame.w + GROUP_GAP;
  }
  // The card that was open stays open if it came along, otherwise the group's first card opens.
  activateTab(draft, active !== null && members.includes(active) ? active : anchor.id);
  return group;
}

/** Cards dropped on the tab strip: each gets a tab of its own in the group shown. */
export function dropOnTabs(draft: Draft, cards: readonly string[], newGroup: () => string): void {
  // Settled once for all the cards, because moving them may change which group shows.
  const group = shownTabsGroup(draft);
  if (group === undefined) return;
  for (const card of cards) {
    const node = nodeOf(draft, card);
    if (!node) continue;
    if (node.group !== group) moveCardsToGroup(draft, [card], group, newGroup);
    // A card that has just come from another group has a tab of its own already, so this matters
    // for those that were in a split here.
    unsplit(draft, card);
  }
  const last = cards.at(-1);
  if (last !== undefined) activateTab(draft, last);
}
