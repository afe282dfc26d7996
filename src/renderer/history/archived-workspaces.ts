/*
 * Carries out what can be done with a workspace and the archive: archiving, restoring, deleting
 * for good, and opening the sheet or menu of an archived one. Each change follows one path: a
 * question where something may be lost, a request to the engine, and a reload of the archived list
 * once the engine agreed. A refused request ends in a toast and leaves the lists alone. The sheet
 * gets its host from here, so its buttons run through the same methods as the menu.
 */
import { parseOpened, type Summary } from '../../shared/answers.ts';
import { report } from '../../shared/report.ts';
import { t } from '../base/i18n.ts';
import { logged } from '../base/logged.ts';
import type { MenuEntry } from '../ui/menu.ts';
import { confirmArchive, confirmDeleteForever } from './archive-questions.ts';
import { ArchivedSheet } from './archived-sheet.ts';
import type { HistoryHost } from './host.ts';
import type { HistoryLists } from './lists.ts';
import type { Reopening } from './reopening.ts';

/**
 * Together with the number below this bounds the wait in restore(): the loop counts from 1 to 39,
 * so it pauses at most 39 times 50 ms, about 2 seconds.
 */
const LISTED_MS = 50;
const LISTED_LOOKS = 40;

export interface ArchivedWorkspacesHost extends HistoryHost {
  readonly lists: HistoryLists;
  readonly reopening: Reopening;
  /** The list of archived workspaces is to be read again. */
  reload(): Promise<void>;
}

/** Workspaces leave the list for the archive, come back from it, or go for good. */
export class ArchivedWorkspaces {
  private readonly host: ArchivedWorkspacesHost;

  constructor(host: ArchivedWorkspacesHost) {
    this.host = host;
  }

  /** Answers whether it was archived. `working`: the titles of its cards that work now. */
  async archive({ id, name }: Summary, working: readonly string[]): Promise<boolean> {
    const choice = await confirmArchive(name, working);
    if (choice === null) return false;
    // Deleting asks a second question of its own, so giving up there also leaves the workspace
    // where it is.
    if (choice === 'delete') return this.deleteForever(id, name);
    const done = await this.ask('workspace.archive', { id, stopAgents: choice === 'stop' }, (reason) =>
      t('Não deu para arquivar: %@', reason),
    );
    if (done) await this.host.reload();
    return done;
  }

  async deleteForever(id: string, name: string): Promise<boolean> {
    const picker = this.host.savedGroupsPicker(id);
    if (!(await confirmDeleteForever(name, picker?.el))) return false;
    // The picker is read after the question is answered, so it gives the choice as it stood then.
    // Without a picker the parameter is left out altogether.
    const params = { id, ...(picker && { savedGroupsTo: picker.value() }) };
    const done = await this.ask('workspace.delete', params, (reason) => t('Não deu para excluir: %@', reason));
    if (!done) return false;
    // Comes after the engine has agreed; a refused deletion must leave what is known of the
    // workspace in place.
    this.host.lists.forget(id);
    await this.host.reload();
    return true;
  }

  async restore(id: string): Promise<void> {
    const { host } = this;
    if (!(await this.ask('workspace.restore', { id }, (reason) => t('Não deu para restaurar: %@', reason)))) return;
    await host.reload();
    // The engine's yes can come before the workspace is in the window's list, so this waits for it
    // to appear. When the looks run out, opening is tried all the same.
    for (let look = 1; look < LISTED_LOOKS && !host.workspaces().some((listed) => listed.id === id); look++) {
      await new Promise((done) => setTimeout(done, LISTED_MS));
    }
    await host.open(id);
  }

  open(id: string): void {
    const { host } = this;
    const summary = host.lists.archived.find((workspace) => workspace.id === id);
    // An id that is no longer in the archived list opens nothing.
    if (!summary) return;
    const sheet = new ArchivedSheet(
      {
        async open(workspace) {
          const reply = await host.api.request('workspace.open', { id: workspace });
          // A refusal and a reply without a usable workspace both become null, which the sheet
          // draws as empty.
          return 'err' in reply ? null : (logged('workspace.open', () => parseOpened(reply.ok))?.workspace ?? null);
        },
        history: (workspace, connect) => host.lists.fetch(workspace, connect),
        active: () => host.workspaces(),
        placeName: (target) => host.placeName(target),
        restore: (workspace) => void this.restore(workspace).catch(report),
        deleteForever: (workspace, name) => this.deleteForever(workspace, name),
        stop: (workspace, node) => host.api.request('history.stop', { workspace, node }),
        reopenIn: (workspace, node, into) => void host.reopening.reopen(workspace, [node], into).catch(report),
      },
      summary,
    );
    sheet.open().catch(report);
  }

  menu(id: string): MenuEntry[] {
    const found = this.host.lists.archived.find((workspace) => workspace.id === id);
    if (!found) return [];
    return [
      { label: t('Restaurar'), run: () => void this.restore(id).catch(report) },
      'separator',
      { label: t('Excluir de vez…'), danger: true, run: () => void this.deleteForever(id, found.name).catch(report) },
    ];
  }

  /** Answers whether the engine did it; the person hears why not. */
  private async ask(method: string, params: object, failed: (reason: string) => string): Promise<boolean> {
    const reply = await this.host.api.request(method, params);
    if ('err' in reply) this.host.toast(failed(reply.err.msg), 'error');
    // The reply is told apart by whether it has an 'err' key, so a success with an empty result
    // still counts as done.
    return !('err' in reply);
  }
}
