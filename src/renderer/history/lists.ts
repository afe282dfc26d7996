import {
  parseArchivedWorkspaces,
  parseHistoryList,
  type ArchivedWorkspace,
  type HistoryList,
} from '../../shared/history.ts';
import type { EngineApi } from '../base/api.ts';
import { logged } from '../base/logged.ts';

/** The closed cards of every workspace read so far, and the archived workspaces, as the engine last told them. */
export class HistoryLists {
  archived: readonly ArchivedWorkspace[] = [];
  private readonly api: EngineApi;
  private readonly kept = new Map<string, HistoryList>();

  constructor(api: EngineApi) {
    this.api = api;
  }

  get(workspace: string | null): HistoryList | null {
    return this.kept.get(workspace ?? '') ?? null;
  }

  /** `connect` also asks machines that are not connected which sessions still run there. */
  async fetch(workspace: string, connect: boolean): Promise<HistoryList | null> {
    const reply = await this.api.request('history.list', { workspace, connect });
    return 'err' in reply ? null : logged('history.list', () => parseHistoryList(reply.ok));
  }

  async refresh(workspace: string): Promise<HistoryList | null> {
    const list = await this.fetch(workspace, false);
    if (list) this.kept.set(workspace, list);
    return list;
  }

  /** Answers whether the engine told the list. */
  async loadArchived(): Promise<boolean> {
    const reply = await this.api.request('workspace.archived', {});
    const list = 'err' in reply ? null : logged('workspace.archived', () => parseArchivedWorkspaces(reply.ok));
    if (list) this.archived = list;
    return list !== null;
  }

  forget(workspace: string): void {
    this.kept.delete(workspace);
  }

  clear(): void {
    this.kept.clear();
  }
}
