/*
 * Lists the archived workspaces whose names pass the sidebar's filter, in a section that starts
 * folded. Each render filters the list, hides the section if nothing is left, and rebuilds the
 * rows only when what they would show has changed. Clicks and menu requests go to the callbacks
 * with the workspace's id.
 */
import { conversationAge } from '../base/age.ts';
import { t } from '../base/i18n.ts';
import { replaceRows } from '../ui/row-keys.ts';
import type { SidebarCallbacks } from './callbacks.ts';
import type { Filter } from './filter.ts';
import { archivedRow } from './history-rows.ts';
import { SideSection } from './section.ts';
import type { WorkspacesShown } from './workspaces-section.ts';

/** Archived workspaces, out of the way until somebody looks for one. */
export class ArchivedSection {
  readonly section = new SideSection({ title: t('Arquivados'), folded: true });
  private readonly callbacks: SidebarCallbacks;
  private readonly filter: Filter;
  /**
   * The key of the rows now in the list. It starts as a text that no key equals, since even an
   * empty list gives "[]", so the first render gets through.
   */
  private drawn = '';

  constructor(callbacks: SidebarCallbacks, filter: Filter) {
    this.callbacks = callbacks;
    this.filter = filter;
  }

  /** Runs with every change of any card, so rows that would look the same stay. */
  render({ history }: WorkspacesShown): void {
    const { callbacks, section } = this;
    const shown = (history?.archived ?? []).filter(({ name }) => this.filter.matches(name));
    section.el.hidden = shown.length === 0;
    // The age is part of the key because it changes with time while the workspace stays the same;
    // without it an old age would remain on screen.
    const key = JSON.stringify(shown.map((workspace) => [workspace, conversationAge(workspace.archivedAt)]));
    if (key === this.drawn) return;
    this.drawn = key;
    const rows = shown.map((workspace) =>
      archivedRow(
        workspace,
        () => callbacks.onArchived(workspace.id),
        (at) => callbacks.onArchivedMenu(workspace.id, at),
      ),
    );
    replaceRows(section.list, rows);
  }
}
