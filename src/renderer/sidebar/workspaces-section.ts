import type { Summary } from '../../shared/answers.ts';
import type { ArchivedWorkspace } from '../../shared/history.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { afterPaint } from '../ui/after-paint.ts';
import { awayFrom } from '../ui/away.ts';
import { claim, listen } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import type { ReorderList } from '../ui/reorder.ts';
import { movable, replaceRows } from '../ui/row-keys.ts';
import { onMenu } from '../ui/side-row.ts';
import { TIPS } from '../ui/tips.ts';
import { workspaceRow, type WorkspaceSignal } from '../workspaces/row.ts';
import type { SidebarCallbacks } from './callbacks.ts';
import type { Filter } from './filter.ts';
import { historyRow } from './history-rows.ts';
import { savedRow } from './saved-row.ts';
import { SideSection } from './section.ts';

export interface WorkspacesShown {
  readonly workspaces: readonly Summary[];
  /** The workspace that the person is in, or on the way to. */
  readonly current: string | null;
  readonly terminals: ReadonlyMap<string, number>;
  readonly signals: ReadonlyMap<string, WorkspaceSignal>;
  /** null while the engine keeps no history. */
  readonly history?: HistoryShown | null;
  /** null while the engine saves no groups. */
  readonly saved?: SavedShown | null;
}

export interface SavedShown {
  /** Saved groups of the current workspace. */
  readonly count: number;
  readonly panelOpen: boolean;
}

export interface HistoryShown {
  /** Closed cards of the current workspace. */
  readonly closed: number;
  readonly panelOpen: boolean;
  readonly archived: readonly ArchivedWorkspace[];
}

export class WorkspacesSection {
  readonly section: SideSection;
  private readonly callbacks: SidebarCallbacks;
  private readonly filter: Filter;
  /** Stands below the row of the current workspace. */
  below: HTMLElement | null = null;
  private drawn = '';
  private drawnBelow: HTMLElement | null = null;
  private current: string | null = null;

  constructor(callbacks: SidebarCallbacks, filter: Filter) {
    this.callbacks = callbacks;
    this.filter = filter;
    this.section = new SideSection({
      title: 'Workspaces',
      menu: () => [{ label: t('Novo workspace…'), run: callbacks.onCreate }],
      add: { tip: TIPS.newWorkspace(), run: callbacks.onCreate },
    });
    // the rows below the current workspace go along with it, so the second click of two would hit another row
    listen(this.section.list, 'click', (event) => event.detail > 1 && claim(event), true);
  }

  /** Runs with every change of any card, so rows that would look the same stay. */
  render({ workspaces, current, terminals, signals, history, saved }: WorkspacesShown): void {
    const shown = workspaces
      .filter(({ name }) => this.filter.matches(name))
      .map((workspace) => ({
        workspace,
        state: {
          selected: workspace.id === current,
          terminals: terminals.get(workspace.id) ?? 0,
          signal: signals.get(workspace.id),
        },
        history: workspace.id === current && history?.closed ? ([history.closed, history.panelOpen] as const) : null,
        saved: workspace.id === current && saved?.count ? ([saved.count, saved.panelOpen] as const) : null,
      }));
    const key = JSON.stringify(shown);
    if (key === this.drawn && this.below === this.drawnBelow) return;
    this.drawn = key;
    this.drawnBelow = this.below;

    const rows = shown.map(({ workspace, state }) => workspaceRow(workspace, state));
    const blocks = shown.map(({ history: closed, saved: kept, state }, index) => {
      const block: HTMLElement[] = [rows[index]!];
      if (closed) block.push(historyRow(...closed, () => this.callbacks.onHistory()));
      if (kept) block.push(savedRow(...kept, () => this.callbacks.onSaved()));
      if (state.selected && this.below) block.push(this.below);
      return block;
    });
    const order: Omit<ReorderList, 'axis'> = {
      items: () => blocks.map((els) => ({ id: els[0]!.dataset.key!, els })),
      enabled: () => has('reorder') && !this.filter.active,
      away: awayFrom(this.section.list),
      drop: (id, math, slot) => this.callbacks.onWorkspaceMove(id, math.before(id, slot) ?? null),
    };
    shown.forEach(({ workspace }, index) => {
      const row = rows[index]!;
      onClick(row, () => this.callbacks.onOpen(workspace.id));
      onMenu(row, (at) => this.callbacks.onWorkspaceMenu(workspace, at));
      movable(row, workspace.id, order);
    });
    replaceRows(this.section.list, blocks.flat());
    if (current !== this.current) this.reveal(current);
  }

  /** Keys and the palette also lead to workspaces whose rows are scrolled away. */
  private reveal(current: string | null): void {
    const isFirst = this.current === null;
    this.current = current;
    if (isFirst) return;
    afterPaint(() => this.section.list.querySelector('.selected')?.scrollIntoView({ block: 'nearest' }));
  }
}
