import { sessionMatches, type HistorySessions, type SessionEntry, type SessionStatus } from '../../shared/history.ts';
import { machineKey, sameTarget, type Target } from '../../shared/target.ts';

/** A folder on a machine. */
export interface Project {
  readonly target: Target;
  readonly folder: string;
}

/** What the sheet shows of all conversations. */
export class SessionsState {
  data: HistorySessions = { entries: [], targets: [], scanning: [], older: 0 };
  /** An answer has come at least once. */
  loaded = false;
  query = '';
  status: SessionStatus | 'all' = 'all';
  /** null: all. */
  project: Project | null = null;
  selected: string | null;

  constructor(selected: string | null) {
    this.selected = selected;
  }

  /** Newest first. */
  get all(): SessionEntry[] {
    return this.data.entries.toSorted((one, other) => other.updated - one.updated);
  }

  get shown(): SessionEntry[] {
    const { project, status, query } = this;
    return this.all.filter(
      (entry) =>
        (!project || isIn(entry, project)) &&
        (status === 'all' || entry.status === status) &&
        sessionMatches(entry, query),
    );
  }

  /** The chosen one stays, also when its row is hidden. */
  get entry(): SessionEntry | null {
    return this.data.entries.find(({ id }) => id === this.selected) ?? this.shown[0] ?? null;
  }

  /** The machines with their folders: those of the engine's list first, in its order. */
  get machines(): { target: Target; projects: { project: Project; count: number }[] }[] {
    const entries = this.all;
    const targets = new Map(
      [...this.data.targets, ...entries.map(({ target }) => target)].map((one) => [machineKey(one), one]),
    );
    return [...targets.values()].flatMap((target) => {
      const there = entries.filter((entry) => sameTarget(entry.target, target));
      const folders = [...new Set(there.map(({ folder }) => folder))].sort();
      const projects = folders.map((folder) => ({
        project: { target, folder },
        count: there.filter((entry) => entry.folder === folder).length,
      }));
      return projects.length > 0 ? [{ target, projects }] : [];
    });
  }
}

const isIn = (entry: SessionEntry, { target, folder }: Project): boolean =>
  entry.folder === folder && sameTarget(entry.target, target);
