// What the server palette lists: every machine, and while something is searched for, the terminals of all workspaces.

import { agentIcon } from '../../shared/coding-agents.ts';
import { fuzzyMatch } from '../../shared/fuzzy.ts';
import { machineKey, type Target } from '../../shared/target.ts';
import type { Workspace } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import { terminalIcon } from '../ui/icons.ts';

export interface PaletteMachine {
  readonly target: Target;
  readonly name: string;
  /** As the server book tells it; this computer is always "connected". */
  readonly state: string;
  readonly group: string | null;
  /** Where new terminals open, when the person has chosen it. */
  readonly folder?: string | null;
}

export interface PaletteData {
  readonly machines: readonly PaletteMachine[];
  /** Those that the window has read. */
  readonly workspaces: readonly Workspace[];
  machineName(target: Target): string;
}

/** What a row leads to: a new terminal on a machine, or a terminal that runs already. */
export type Destination =
  | { readonly kind: 'server'; readonly target: Target }
  | { readonly kind: 'running'; readonly node: string; readonly workspace: string };

export type Presence = 'online' | 'connecting' | 'offline';

export interface PaletteRow {
  readonly id: string;
  readonly to: Destination;
  readonly icon: string;
  readonly title: string;
  readonly detail: string | null;
  /** Which graphemes of the title, a blank and the detail were searched for. */
  readonly lit: readonly number[];
  readonly score: number;
  readonly presence: Presence | null;
  /** The group or workspace of a card. */
  readonly place: string | null;
}

export interface PaletteSection {
  readonly title: string;
  readonly rows: readonly PaletteRow[];
}

const PRESENCE: ReadonlyMap<string, Presence> = new Map([
  ['connected', 'online'],
  ['connecting', 'connecting'],
  ['failed', 'offline'],
]);

/** The text that a row shows, and that it is searched by. */
export const rowText = ({ title, detail }: Pick<PaletteRow, 'title' | 'detail'>): string =>
  detail === null ? title : `${title} ${detail}`;

function found(query: string, row: Omit<PaletteRow, 'lit' | 'score'>): PaletteRow[] {
  const match = fuzzyMatch(query, rowText(row));
  return match ? [{ ...row, lit: match.positions, score: match.score }] : [];
}

function serverRows({ machines }: PaletteData, query: string): PaletteRow[] {
  return machines.flatMap(({ target, name, state, group, folder }) =>
    found(query, {
      id: `server:${machineKey(target)}`,
      to: { kind: 'server', target },
      icon: target.kind === 'local' ? 'laptop' : 'server',
      title: name,
      detail: [group, folder && `› ${folder}`].filter(Boolean).join('  ') || null,
      presence: PRESENCE.get(state) ?? null,
      place: null,
    }),
  );
}

function runningRows({ workspaces, machineName }: PaletteData, query: string): PaletteRow[] {
  const seen = new Set<string>(); // a card that was just moved may still stand in its old workspace
  return workspaces.flatMap(({ id: workspace, name, nodes, groups }) =>
    nodes.flatMap(({ id: node, title, group, terminal }) => {
      if (!terminal || seen.has(node)) return [];
      seen.add(node);
      return found(query, {
        id: `running:${node}`,
        to: { kind: 'running', node, workspace },
        icon: terminalIcon(terminal.icon) ?? agentIcon(terminal.agent),
        title: `${title || t('Sem título')} · ${machineName(terminal.target)}`,
        detail: terminal.directory ? `› ${terminal.directory}` : null,
        presence: null,
        place: group ? groups[group] || t('Grupo') : name,
      });
    }),
  );
}

const ranked = (rows: readonly PaletteRow[]) => rows.toSorted((one, other) => other.score - one.score);

export function paletteSections(data: PaletteData, query: string): PaletteSection[] {
  const machines = { title: t('Servidores'), rows: serverRows(data, query) };
  if (query.trim() === '') return [machines];
  return [machines, { title: t('Rodando agora'), rows: runningRows(data, query) }]
    .filter(({ rows }) => rows.length > 0)
    .map(({ title, rows }) => ({ title, rows: ranked(rows) }));
}
