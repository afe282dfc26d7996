/*
 * Fills the panel with a row for each workspace and, below them, a foot of commands that depends
 * on what the host offers. The rows and counts are read from the host when `make` runs, and
 * nothing here redraws them afterwards. Rows and foot commands alike go through `choose`, so
 * picking one takes the panel away before the host acts.
 */
import type { Summary } from '../../shared/answers.ts';
import { t } from '../base/i18n.ts';
import { leader, withKeys } from '../base/shortcuts.ts';
import { type AnchoredPanel, panelMenuRow } from '../ui/anchored-panel.ts';
import { h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { hicon, cloudIcon } from '../ui/icons.ts';
import { panelHeader } from '../ui/panel.ts';
import { workspaceRow, type WorkspaceSignal } from '../workspaces/row.ts';
import type { HistoryShown, SavedShown } from './workspaces-section.ts';

/** As things stand when the panel opens: it does not change while it is open. */
export interface WorkspaceListHost {
  workspaces: readonly Summary[];
  current: string | null;
  terminals: ReadonlyMap<string, number>;
  signals: ReadonlyMap<string, WorkspaceSignal>;
  open(id: string): void;
  newWorkspace(): void;
  history?: HistoryShown | null | undefined;
  openHistory(): void;
  saved?: SavedShown | null | undefined;
  openSaved(): void;
  allSessions(): void;
  /** How many cards wait for the person; null while nobody watches them. */
  waiting: number | null;
  nextAttention(): void;
  closeOthers(): void;
}

/** While the sidebar is hidden, this panel is the way to the other workspaces. */
export function toggleWorkspaceList(holder: AnchoredPanel, button: HTMLElement, host: WorkspaceListHost): void {
  // The panel closes first, so whatever the action shows or focuses comes after the closing and is
  // not undone by it. The action is called bare, so host methods handed over directly, such as
  // `openHistory`, must not rely on `this`.
  const choose = (run: () => void) => () => {
    holder.close();
    run();
  };
  const make = () => {
    const rows = host.workspaces.map((workspace) => {
      const { id } = workspace;
      const row = workspaceRow(workspace, {
        selected: id === host.current,
        terminals: host.terminals.get(id) ?? 0,
        signal: host.signals.get(id),
      });
      onClick(
        row,
        choose(() => host.open(id)),
      );
      return row;
    });
    const list = h('div', 'ws-list');
    list.append(...rows);
    const foot = h('div', 'ws-foot');
    const { current, history, saved } = host;
    // Zero gives no `trailing` key at all, so the row stands without a number; 3 gives the text
    // "3".
    const counted = (count: number) => (count > 0 ? { trailing: String(count) } : {});
    // The closed cards belong to one workspace, so this row needs a current one as well as a
    // history.
    if (history && current !== null) {
      const options = { shortcut: 'Ctrl⇧Y', ...counted(history.closed) };
      const open = choose(host.openHistory);
      foot.append(panelMenuRow(hicon('archive', 15), t('Histórico deste workspace'), open, options));
    }
    if (saved && current !== null) {
      const options = { shortcut: leader('Y'), ...counted(saved.count) };
      const open = choose(host.openSaved);
      foot.append(panelMenuRow(cloudIcon('bookmark', 15), t('Grupos salvos deste workspace'), open, options));
    }
    // Sessions of all workspaces need no current one, so this row shows even when `current` is
    // null.
    if (history) {
      const options = { shortcut: 'Ctrl⇧H' };
      foot.append(panelMenuRow(hicon('clock', 15), t('Todas as sessões'), choose(host.allSessions), options));
    }
    const { waiting } = host;
    // Null drops the row, while zero keeps it in place but disabled and without a number.
    if (waiting !== null) {
      const options = { shortcut: leader('J'), ...counted(waiting) };
      const next = panelMenuRow('bell', t('Precisam de você'), choose(host.nextAttention), options);
      next.disabled = waiting === 0;
      foot.append(next);
    }
    // The separator needs something above it: with no optional rows, the foot holds only the
    // command for a new workspace.
    if (foot.hasChildNodes()) foot.append(h('div', 'kest-menu-sep'));
    foot.append(panelMenuRow('plus', t('Novo workspace…'), choose(host.newWorkspace), { shortcut: 'Ctrl⇧N' }));
    const head = panelHeader({
      icon: 'grid',
      title: 'Workspaces',
      subtitle: withKeys(t('⌘↑ e ⌘↓ trocam de workspace')),
      closeTitle: t('Fechar'),
      close: () => holder.close(),
    });
    const el = h('div', 'workspace-list panel');
    el.role = 'dialog';
    el.ariaLabel = 'Workspaces';
    el.append(head, list, foot);
    return el;
  };
  // Must be read before `toggle`, which changes what is shown. A click that closes this panel
  // leaves the others alone.
  if (!holder.shown) host.closeOthers();
  holder.toggle(button, make, () => {}); // its place is fixed, below the floating bar
}
