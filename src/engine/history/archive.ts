// Workspaces out of the list. They keep everything; only deleting one ends it, and even then its content lies in the
// system's trash.

import type { Summary } from '../../shared/answers.ts';
import { LOCAL } from '../../shared/target.ts';
import { report } from '../../shared/report.ts';
import { trashFolder } from '../agents/account-folders.ts';
import { told } from '../method.ts';
import { readableFolder } from '../readable-folder.ts';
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
  /** What leans on a workspace leaves it before it goes for good. `to`: the workspace that the person chose for it. */
  leaving: (workspace: Summary, to: string | null) => void = () => {};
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
    const moves = Object.entries(workspaces.resting(id)).map(([node, frame]) => ({ node, frame }));
    if (moves.length > 0) workspaces.intent(id, workspaces.open(id).rev, { kind: 'moveNodes', moves });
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

  /** `to`: the workspace that takes over its saved groups. */
  async delete(id: string, to: string | null = null): Promise<void> {
    const { workspaces, closed, terminals, folder } = this.options;
    const workspace = workspaces.find(id);
    if (!workspace) throw told('missing', 'O workspace não existe mais.');
    const history = closed.of(id).map(({ node }) => node);
    const { name, nodes } = workspace;
    const record = { ...workspace, history };
    const whole = await readableFolder(folder, {
      ...{ name, file: 'workspace.json', record, nodes: [...nodes, ...history] },
      drawing: (card) => workspaces.drawingFile(card),
    });
    await trashFolder(await terminals.places.of(LOCAL), whole);
    const cards = [...workspaces.find(id)!.nodes, ...closed.all(id).map(({ node }) => node)];
    this.leaving(workspace, to);
    workspaces.delete(id);
    for (const card of cards.filter(hasTerminal)) terminals.end(card).catch(report);
  }
}
