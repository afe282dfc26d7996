import type { Summary } from '../../shared/answers.ts';
import type { Point } from '../../shared/frame.ts';
import type { Server, ServerPlace } from '../machines/book.ts';

/** Everything that a person can ask for in the sidebar. It changes nothing by itself. */
export interface SidebarCallbacks {
  onToggle(): void;
  onSettings(): void;
  /** The footer panels stand above the button that asked for them. */
  onTheme(anchor: HTMLElement): void;
  onLanguage(anchor: HTMLElement): void;

  onOpen(workspace: string): void;
  onCreate(): void;
  onWorkspaceMenu(workspace: Summary, at: Point): void;
  /** The workspace now stands before `before`, or last. */
  onWorkspaceMove(workspace: string, before: string | null): void;
  onWorkspaceList(anchor: HTMLElement): void;

  /** The panel of closed cards opens or closes. */
  onHistory(): void;
  /** The panel of saved groups opens or closes. */
  onSaved(): void;
  onSessions(): void;
  onArchived(workspace: string): void;
  onArchivedMenu(workspace: string, at: Point): void;

  /** null is this computer. */
  onServerTerminal(server: Server | null): void;
  onServerAdd(): void;
  onServerAddPanel(anchor: HTMLElement): void;
  onServerEdit(server: Server): void;
  onServerRemove(server: Server): void;
  onServerDuplicate(server: Server): void;
  /** null takes it out of its group. */
  onServerMove(server: Server, group: string | null): void;
  onServerMoveToNewGroup(server: Server): void;
  onServerOrder(servers: readonly ServerPlace[], groups: readonly string[]): void;
  onNewServerGroup(): void;
  onImportSSH(): void;
  onServerGroupMenu(action: 'newServer' | 'rename' | 'delete', group: string): void;
}
