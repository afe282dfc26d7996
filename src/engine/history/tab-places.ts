// Where closed cards stood in the tabs view, so that they come back there: among the tabs of their group, and beside what was
// left of their split.

import type { Draft } from '../../shared/draft.ts';
import { nodeOf } from '../../shared/folders.ts';
import { keeping, paneCards, paneContains, resolvedTabs, savedEntry, single, store } from '../../shared/tabs.ts';
import type { Node, TabPane, Workspace } from '../../shared/workspace.ts';

export interface TabPlace {
  /** The tab, with all of its cards. */
  readonly pane: TabPane;
  readonly at: number;
}

/** null: the group has not been shown as tabs, so they follow the canvas. */
export function tabPlaceOf(workspace: Workspace, { id, group }: Node): TabPlace | null {
  const tabs = savedEntry(workspace, group) ? resolvedTabs(workspace, group).tabs : [];
  const at = tabs.findIndex((pane) => paneContains(pane, id));
  return at < 0 ? null : { pane: tabs[at]!, at };
}

/** The cards stand in the workspace again, maybe in another group than before. */
export function putTabsBack(draft: Draft, cards: readonly { node: Node; tab: TabPlace | null }[]): void {
  const back = cards.flatMap(({ node: { id, group }, tab }) =>
    tab && nodeOf(draft, id)?.group === group ? { ...tab, id, group } : [],
  );
  const waiting = new Set(back.map(({ id }) => id));
  for (const { at, group, id, pane } of back.toSorted((one, other) => one.at - other.at)) {
    const entry = resolvedTabs(draft, group);
    const tabs = entry.tabs.flatMap((tab) => keeping(tab, (card) => !waiting.has(card)) ?? []);
    waiting.delete(id);
    const rest = tabs.findIndex((tab) => paneCards(tab).every((card) => paneContains(pane, card)));
    if (rest < 0) tabs.splice(at, 0, single(id));
    else {
      const together = new Set([id, ...paneCards(tabs[rest]!)]);
      tabs[rest] = keeping(pane, (card) => together.has(card))!;
    }
    store(draft, group, { ...entry, tabs });
  }
}
