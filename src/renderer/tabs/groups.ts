import type { Point } from '../../shared/frame.ts';
import { type GroupSignals, signalMarks } from '../cards/group-signals.ts';
import { h } from '../ui/element.ts';
import { icon } from '../ui/icons.ts';

/** A group of tabs as lists show it; `group` is null for the cards without one. */
export interface TabsGroupRow extends GroupSignals {
  readonly group: string | null;
  readonly name: string;
  /** How many its tabs hold. */
  readonly cards: number;
}

/** The groups of the workspace that shows as tabs. */
export interface GroupsProvider {
  rows(): readonly TabsGroupRow[];
  /** The group whose tabs show; undefined while no workspace shows as tabs. */
  shown(): string | null | undefined;
  select(group: string | null): void;
  menu(group: string | null, at: Point): void;
  /** A tab was dropped on the group. */
  drop(card: string, group: string | null): void;
  /** The group now stands before `before`, or last. */
  reorder(group: string, before: string | null): void;
}

export const groupIcon = (size: number): string => icon('squareDashed', size, { stroke: 1.6 });

/** What happens in the group, and how many cards it has. */
export const groupMarks = (row: TabsGroupRow): HTMLElement[] => [
  ...signalMarks(row),
  h('span', 'number', String(row.cards)),
];
