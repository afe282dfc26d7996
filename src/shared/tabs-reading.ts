// What a workspace says about the tabs view. The saved arrangement may name cards that have gone or moved to another
// group, and may miss new ones: it is always read through `resolvedTabs`.

import { isCard, nodeOf, readsBefore } from './folders.ts';
import { groupSummaries, type GroupSummary } from './groups.ts';
import { keeping, paneCards, paneContains, single } from './panes.ts';
import { stableSorted } from './stable-sorted.ts';
import type { Frame, Node, TabPane, TabsEntry, Workspace } from './workspace.ts';

export const NO_GROUP_KEY = 'none';

export const tabsKey = (group: string | null): string => group ?? NO_GROUP_KEY;

export const isTabCard = isCard;

export const showsTabs = (workspace: Workspace): boolean => workspace.view === 'tabs';

export const groupMembers = (workspace: Workspace, group: string): Node[] =>
  workspace.nodes.filter((node) => node.group === group);

/** The frames that cards are drawn at: a folder's for all of its cards. */
function drawnFrames(workspace: Workspace): (node: Node) => Frame {
  const frames = new Map<string, Frame>();
  for (const folder of Object.values(workspace.folders ?? {})) {
    for (const id of folder.order) if (!frames.has(id)) frames.set(id, folder.frame);
  }
  return (node) => frames.get(node.id) ?? node.frame;
}

export function tabGroupSummaries(workspace: Workspace, unnamed = 'Grupo'): GroupSummary[] {
  return groupSummaries(workspace.nodes, workspace.groups, unnamed, drawnFrames(workspace), workspace.groupOrder);
}

/** A group's cards in reading order. */
export function tabCards(workspace: Workspace, group: string | null): string[] {
  const frameOf = drawnFrames(workspace);
  const cards = workspace.nodes.filter((node) => node.group === group && isCard(node));
  return stableSorted(cards, (one, other) => readsBefore(frameOf(one), frameOf(other))).map((node) => node.id);
}

/** The groups that have tabs; null, the cards without a group, comes last. */
export function tabGroups(workspace: Workspace): (string | null)[] {
  const used = new Set(workspace.nodes.filter(isCard).map((node) => node.group));
  const groups: (string | null)[] = tabGroupSummaries(workspace).map((group) => group.id);
  return [...groups, null].filter((group) => used.has(group));
}

/** The group that the tabs view shows; undefined when there are no cards at all. */
export function shownTabsGroup(workspace: Workspace): string | null | undefined {
  const groups = tabGroups(workspace);
  const saved = workspace.tabs && (workspace.tabs.group ?? null);
  return saved !== undefined && groups.includes(saved) ? saved : groups[0];
}

export const savedEntry = (workspace: Workspace, group: string | null): TabsEntry | undefined => {
  const groups = workspace.tabs?.groups ?? {};
  return Object.hasOwn(groups, tabsKey(group)) ? groups[tabsKey(group)] : undefined;
};

export function resolvedTabs(workspace: Workspace, group: string | null): TabsEntry {
  const cards = tabCards(workspace, group);
  const missing = new Set(cards);
  const saved = savedEntry(workspace, group);
  const tabs: TabPane[] = [];
  for (const tab of saved?.tabs ?? []) {
    const left = keeping(tab, (card) => missing.delete(card)); // a card listed twice stays where it comes first
    if (left) tabs.push(left);
  }
  tabs.push(...[...missing].map(single));
  const present = new Set(cards);
  const active =
    saved?.active !== undefined && present.has(saved.active)
      ? saved.active
      : (nearestTab(saved?.active, saved?.tabs ?? [], present) ?? (tabs[0] && paneCards(tabs[0])[0]));
  return { tabs, ...(active !== undefined && { active }) };
}

/** The card to open in place of one that has gone: beside it in its tab, else in the next tabs, else in those before. */
function nearestTab(
  gone: string | undefined,
  saved: readonly TabPane[],
  present: ReadonlySet<string>,
): string | undefined {
  const lists = saved.map(paneCards);
  const at = gone === undefined ? -1 : lists.findIndex((cards) => cards.includes(gone));
  if (at < 0) return undefined;
  const place = lists[at]!.indexOf(gone!);
  const around = [
    lists[at]!.slice(0, place).reverse(),
    lists[at]!.slice(place + 1),
    ...lists.slice(at + 1),
    ...lists.slice(0, at).reverse(),
  ];
  return around.flat().find((card) => present.has(card));
}

export const tabIndex = (entry: TabsEntry, card: string): number =>
  entry.tabs.findIndex((tab) => paneContains(tab, card));

export function openTabOf(entry: TabsEntry): TabPane | null {
  return (entry.active !== undefined && entry.tabs[tabIndex(entry, entry.active)]) || null;
}

export function activeTabCard(workspace: Workspace): string | null {
  const group = shownTabsGroup(workspace);
  return group === undefined ? null : (resolvedTabs(workspace, group).active ?? null);
}

export function tabContaining(workspace: Workspace, card: string): TabPane | null {
  const node = nodeOf(workspace, card);
  if (!node) return null;
  const entry = resolvedTabs(workspace, node.group);
  return entry.tabs[tabIndex(entry, card)] ?? null;
}

/** The n-th group, from 1, counting those without cards; null when that one has no tabs. */
export function tabsGroupForNumber(workspace: Workspace, number: number): string | null {
  const group = tabGroupSummaries(workspace)[number - 1];
  return group?.members.some((id) => isCard(nodeOf(workspace, id))) ? group.id : null;
}

/** Which whole chips of the tab strip are shown: the longest run from the first, and always the open one. */
export function tabStripShown(
  widths: readonly number[],
  divider: number,
  room: number,
  more: number,
  open: number | null,
): number[] {
  const widthOf = (chips: readonly number[]) =>
    chips.reduce((sum, chip) => sum + widths[chip]!, 0) + divider * Math.max(0, chips.length - 1);
  const all = [...widths.keys()];
  if (widthOf(all) <= room + 0.5) return all;
  const space = room - more + 0.5;
  const shown: number[] = [];
  while (shown.length < all.length && widthOf([...shown, shown.length]) <= space) shown.push(shown.length);
  if (open !== null && all.includes(open) && !shown.includes(open)) {
    while (shown.length > 0 && widthOf([...shown, open]) > space) shown.pop();
    shown.push(open);
  }
  return shown.length > 0 ? shown : all.slice(0, 1);
}
