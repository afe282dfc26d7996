// Workspaces out of the list. They keep everything; only deleting one ends it, and even then its content lies in the
// system's trash.

import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { LOCAL } from '../../shared/target.ts';
import { report } from '../../shared/report.ts';
import type { Node, Workspace } from '../../shared/workspace.ts';
import { trashFolder } from '../agents/account-folders.ts';
import { EngineError } from '../method.ts';
import { readableName } from '../readable-name.ts';
import type { Terminals } from '../terminals/index.ts';
import type { Workspaces } from '../workspaces/index.ts';
import type { ClosedCards } from './closed-cards.ts';
import { hasTerminal, type Farewells } from './farewells.ts';

export interface ArchiveOptions {
  readonly workspaces: Workspaces;
  readonly closed: ClosedCards;
  readonly farewells: Farewells;
  readonly terminals: Pick<Terminals, 'end' | 'places'>;
  /** The engine's folder of data. */
  readonly folder: string;
}

export class Archive {
  private readonly options: ArchiveOptions;

  constructor(options: ArchiveOptions) {
    this.options = options;
  }

  list(): object[] {
    const rows = this.options.workspaces.archived();
    return rows.map(({ at, ...workspace }) => ({ ...workspace, archivedAt: new Date(at).toISOString() }));
  }

  /** `stop` ends the sessions of its cards; otherwise they go on. */
  archive(id: string, stop: boolean): void {
    const { workspaces, farewells } = this.options;
    workspaces.archive(id);
    const isArchived = (): boolean => workspaces.archived().some((row) => row.id === id);
    for (const node of workspaces.find(id)!.nodes) {
      if (stop) farewells.end(id, node, isArchived).catch(report);
      else void farewells.remember(id, node);
    }
  }

  async restore(id: string): Promise<void> {
    const { workspaces, farewells } = this.options;
    await farewells.clear(workspaces.find(id)?.nodes ?? []);
    workspaces.restore(id);
  }

  async delete(id: string): Promise<void> {
    const { workspaces, closed, terminals } = this.options;
    const workspace = workspaces.find(id);
    if (!workspace) throw new EngineError('missing', 'O workspace não existe mais.');
    await this.toTrash(
      workspace,
      closed.of(id).map(({ node }) => node),
    );
    const cards = [...workspaces.find(id)!.nodes, ...closed.all(id).map(({ node }) => node)];
    workspaces.delete(id);
    for (const card of cards.filter(hasTerminal)) terminals.end(card).catch(report);
  }

  /** As a folder that can be read without this program: the notes as texts, the whole in a file of its own. */
  private async toTrash(workspace: Workspace, history: readonly Node[]): Promise<void> {
    const folder = join(this.options.folder, 'deleted', readableName(workspace.name));
    rmSync(folder, { recursive: true, force: true });
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    writeFileSync(join(folder, 'workspace.json'), JSON.stringify({ ...workspace, history }, null, 2));
    const taken = new Set<string>();
    for (const { note, title, id } of [...workspace.nodes, ...history]) {
      if (!note?.text) continue;
      const wanted = readableName(title || note.text.split('\n', 1)[0]!);
      const name = taken.has(wanted.toLowerCase()) ? `${wanted} ${id}` : wanted;
      taken.add(name.toLowerCase());
      writeFileSync(join(folder, `${name}.md`), note.text);
    }
    await trashFolder(await this.options.terminals.places.of(LOCAL), folder);
  }
}
