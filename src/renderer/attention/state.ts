// Who waits for the person and who works, in all workspaces: the window's one copy of what the engine tells. An alert goes
// as soon as the person looks at its card; until the engine has heard of it, its lists may still hold that alert.
import type { AttentionItem, Work, WorkStatus } from '../../shared/attention.ts';
import type { Attention } from '../canvas/board.ts';
import type { CardSignal } from '../cards/card-signal.ts';
import type { GroupSignals } from '../cards/group-signals.ts';

interface WorkState {
  readonly cards: ReadonlySet<string>;
  readonly groups: ReadonlySet<string>;
  readonly workspaces: ReadonlySet<string>;
  readonly asking: ReadonlySet<string>;
  /** Milliseconds since 1970, by card. */
  readonly since: ReadonlyMap<string, number>;
  readonly status: ReadonlyMap<string, WorkStatus>;
}

const EMPTY_WORK: WorkState = {
  cards: new Set(),
  groups: new Set(),
  workspaces: new Set(),
  asking: new Set(),
  since: new Map(),
  status: new Map(),
};

/** A time that does not read counts as now. */
export function sinceMs({ since }: AttentionItem, now = Date.now()): number {
  const time = Date.parse(since);
  return Number.isNaN(time) ? now : time;
}

export class AttentionState implements Attention {
  private alerts = new Map<string, AttentionItem>();
  private work = EMPTY_WORK;
  /** The alerts that the person has dismissed, as long as the engine has not answered: card → `since`. */
  private readonly clearing = new Map<string, string>();

  get items(): AttentionItem[] {
    return [...this.alerts.values()];
  }

  /** All that the engine knows. */
  setItems(items: readonly AttentionItem[]): void {
    this.alerts = new Map(
      items.filter(({ node, since }) => this.clearing.get(node) !== since).map((item) => [item.node, item]),
    );
    for (const [card, since] of this.clearing) {
      if (items.find(({ node }) => node === card)?.since !== since) this.clearing.delete(card);
    }
  }

  setWork({ cards, groups, workspaces, asking = [], since = {}, status = {} }: Work): void {
    const times = Object.entries(since).map(([card, time]): [string, number] => [card, Date.parse(time)]);
    this.work = {
      cards: new Set(cards),
      groups: new Set(groups),
      workspaces: new Set(workspaces),
      asking: new Set(asking),
      since: new Map(times.filter(([, time]) => !Number.isNaN(time))),
      status: new Map(Object.entries(status)),
    };
  }

  /** Without the engine nobody knows who works. */
  resetWork(): void {
    this.work = EMPTY_WORK;
  }

  reset(): void {
    this.resetWork();
    this.alerts.clear();
    this.clearing.clear();
  }

  alert(card: string): AttentionItem | null {
    return this.alerts.get(card) ?? null;
  }

  clearLocal(card: string): AttentionItem | null {
    const item = this.alert(card);
    if (!item) return null;
    this.alerts.delete(card);
    this.clearing.set(card, item.since);
    return item;
  }

  /** The engine has answered. */
  cleared(card: string): void {
    this.clearing.delete(card);
  }

  cardWorking(card: string): boolean {
    return this.work.cards.has(card) && !this.alerts.has(card);
  }

  signal(card: string): CardSignal | null {
    const item = this.alerts.get(card);
    if (item) return { kind: item.kind, reason: item.reason, text: item.text };
    return this.cardWorking(card) ? { kind: 'working', reason: '', text: '' } : null;
  }

  isQuiet(card: string): boolean {
    return !this.work.cards.has(card) && !this.work.asking.has(card);
  }

  group(group: string, members: readonly string[]): GroupSignals {
    const alerts = members.flatMap((card) => this.alerts.get(card) ?? []);
    const asking = alerts.filter(({ kind }) => kind === 'asking').length;
    const knowsCards = members.some((card) => this.work.cards.has(card));
    const working = knowsCards
      ? members.some((card) => this.cardWorking(card))
      : this.work.groups.has(group) && alerts.length === 0;
    return { asking, done: alerts.length - asking, working };
  }

  waiting(cards: readonly string[]): string[] {
    return this.oldestFirst().flatMap(({ node }) => (cards.includes(node) ? node : []));
  }

  /** How many cards of the workspace wait for the person. */
  count(workspace: string): number {
    return this.items.filter((item) => item.workspace === workspace).length;
  }

  /** `cards`: those of the workspace, when the window has it open. */
  workspaceWorking(workspace: string, cards: readonly string[] = []): boolean {
    const known = cards.filter((card) => this.work.cards.has(card));
    if (known.length > 0) return known.some((card) => this.cardWorking(card));
    return this.work.workspaces.has(workspace);
  }

  get workingCards(): string[] {
    return [...this.work.cards].filter((card) => !this.alerts.has(card));
  }

  /** Agents that work or ask behind a conversation. Unlike those in terminals they end with the engine. */
  get chatsAtWork(): number {
    return this.work.status.size;
  }

  get workingWorkspaces(): string[] {
    return [...this.work.workspaces];
  }

  workingSince(card: string): number | null {
    return this.work.since.get(card) ?? null;
  }

  workingStatus(card: string): WorkStatus | null {
    return this.work.status.get(card) ?? null;
  }

  /** The alert that waits longest comes first. */
  oldestFirst(now = Date.now()): AttentionItem[] {
    return this.items.toSorted((one, other) => sinceMs(one, now) - sinceMs(other, now));
  }
}
